import { html, nothing } from 'lit-html'
import { attributes } from '../../ui/attributes'
import { isAnswered, isDone, type Run, scoreOf } from '../run'

/** A question with answers to choose from; `answer` is the place of the right one. */
export interface Question {
  text: string
  options: string[]
  answer: number
}

/** The attributes by which the controls are known: an answer's carries its place. */
interface Controls {
  answer: string
  back: Record<string, string>
  on: Record<string, string>
}

const LETTERS = 'ABCDEFGHIJ'

/** The answers to the current question, and the way on. */
export function answers(run: Run<Question>, { answer, back, on }: Controls) {
  const { questions, at } = run
  return html`<div class="stack ln-answers">${questions[at]!.options.map(
    (option, index) =>
      html`<button class="btn" type="button" aria-pressed=${run.answers[at] === index} ${attributes({ [answer]: `${index}` })}>
        <b>${LETTERS[index]}.</b> ${option}
      </button>`,
  )}</div>
  <div class="actions">
    <button class="btn" type="button" ?disabled=${at === 0} ${attributes(back)}>Previous</button>
    <button class="btn primary" type="button" ?disabled=${!isAnswered(run)} ${attributes(on)}>${
      at === questions.length - 1 ? 'See result' : 'Next question'
    }</button>
  </div>`
}

export const isRight = ({ answer }: Question, chosen: number) => answer === chosen

export const resultOf = (run: Run<Question>) => `${scoreOf(run, isRight)} / ${run.questions.length}`

/** Each question again, with the right answer. `more` tells what else there is to say of one. */
export const review = <One extends Question>(run: Run<One>, more: (question: One) => unknown) =>
  run.questions.map((question, index) => {
    const chosen = run.answers[index]
    return html`<details class="well">
      <summary>${index + 1}. ${chosen === question.answer ? 'Correct' : 'Review this answer'}</summary>
      <div class="stack">
        <p class="as-written">${question.text}</p>
        <p>Your answer: ${question.options[chosen ?? -1] ?? 'Not answered'}</p>
        <p><b>Correct answer: ${question.options[question.answer]}</b></p>
        ${more(question)}
      </div>
    </details>`
  })

/** The next question, or the result, comes into view below the header. */
export function bringUp(): void {
  const cards = document.querySelectorAll<HTMLElement>('[data-study-focus]')
  const card = [...cards].find(({ offsetParent }) => offsetParent)
  if (!card) return
  card.focus({ preventScroll: true })
  scrollTo({ top: scrollY + card.getBoundingClientRect().top - 120, behavior: 'instant' })
}

/** Whoever tapped far below reads the new screen from its top, and so does the Tab key when its control has gone. */
export function readFromTop(): void {
  document.getElementById('learnTabs')?.scrollIntoView({ block: 'nearest' })
  if (document.activeElement === document.body)
    document.getElementById('learnContent')?.focus({ preventScroll: true })
}

export const progress = (run: Run<unknown>) =>
  isDone(run) ? nothing : `Question ${run.at + 1} of ${run.questions.length}`
