import { html } from 'lit-html'
import { explain } from '../../core/backend/call'
import { storeBy } from '../../core/backend/store-row'
import { draftOf, keepDraft } from '../../core/forms/drafts'
import { state } from '../../core/state'
import { endToast, toast } from '../../ui/toast'
import { refresh, room, view } from './record'
import { praise } from './rules'

/** A quiz that is being taken. It outlives a redraw and a reload until the member leaves it. */
interface Taken {
  classId: string
  id: string
  title: string
  questions: { q: string; options: string[] }[]
  /** The place of the chosen answer by question, -1 for none. */
  chosen: number[]
  /** Names the attempt: one whose answer got lost is not written down twice. */
  attempt: string
  result?: Result
  /** Left by the way back, which may have been a slip: what was chosen is there when it is opened again. */
  isLeft?: true
}
interface Result {
  score: number
  total: number
  answers: number[]
  results: boolean[]
}

const PLACE = 'class quiz'

export function quizUnderWay(): Taken | undefined {
  const taken = draftOf<Taken>(PLACE)
  const { id, section } = room.route
  return taken?.classId === id && section === 'quizzes' && !taken.isLeft ? taken : undefined
}

export async function takeQuiz(id: string): Promise<void> {
  const { route } = room
  const { data, error } = await state.sb!.rpc('dc_quiz_take', { p_quiz: id })
  const quiz = data as unknown as Pick<Taken, 'title' | 'questions'> | null
  if (error || !quiz) return toast(explain(error, 'Could not open the quiz.'))
  // Who has gone on meanwhile would find it open later.
  if (room.route !== route || !room.isOpen) return
  const questions = quiz.questions ?? []
  const left = draftOf<Taken>(PLACE)
  const chosen = left?.isLeft && left.id === id ? left.chosen : questions.map(() => -1)
  keepDraft(PLACE, {
    classId: route.id,
    id,
    title: quiz.title,
    questions,
    chosen,
    attempt: crypto.randomUUID(),
  })
  view.drawFrom()
}

export function leaveQuiz(_: string, control: HTMLElement): void {
  const taken = quizUnderWay()
  const isCancelled = control.closest('form') !== null
  keepDraft(PLACE, taken && !taken.result && !isCancelled ? { ...taken, isLeft: true } : null)
  view.drawFrom()
  void refresh()
}

/** Whoever closes the room has read how the quiz went. */
export function putResultAway(): void {
  if (draftOf<Taken>(PLACE)?.result) keepDraft(PLACE, null)
}

export function quizScreen() {
  const taken = quizUnderWay()!
  return html`<div class="stack read">
    <div class="view-head"><h1>${taken.title}</h1></div>
    ${taken.result ? outcome(taken, taken.result) : questions(taken)}
  </div>`
}

function questions(taken: Taken) {
  const choose = ({ target }: Event) => {
    const { name, value } = target as HTMLInputElement
    const now = quizUnderWay()!
    const chosen = now.chosen.map((before, n) => (n === Number(name) ? Number(value) : before))
    // Other answers are another attempt.
    keepDraft(PLACE, { ...now, chosen, attempt: crypto.randomUUID() })
  }
  return html`<form id="dcQuizForm" class="stack" @change=${choose} @submit=${submit}>
    ${taken.questions.map(
      ({ q, options }, n) => html`<fieldset class="card">
        <legend class="title">${n + 1}. ${q}</legend>
        ${options.map(
          (option, place) => html`<label class="tick">
            <input type="radio" name=${n} value=${place} .checked=${taken.chosen[n] === place} /><span>${option}</span>
          </label>`,
        )}
      </fieldset>`,
    )}
    <div class="actions">
      <button class="btn" type="button" data-dc="back-class">Cancel</button>
      <button class="btn primary" type="submit" ?disabled=${isSending}>${isSending ? 'Marking…' : 'Submit answers'}</button>
    </div>
  </form>`
}

let isSending = false

async function submit(event: Event): Promise<void> {
  event.preventDefault()
  const taken = quizUnderWay()
  if (!taken || isSending) return
  isSending = true
  endToast()
  view.draw()
  const { row, refused } = await storeBy<Result>(taken.attempt, () =>
    state.sb!.rpc('dc_quiz_submit', { p_quiz: taken.id, p_answers: taken.chosen, p_id: taken.attempt }),
  )
  isSending = false
  if (!row) toast(explain(refused, 'Could not submit. Please try again.'))
  else if (draftOf<Taken>(PLACE)?.id === taken.id) keepDraft(PLACE, { ...taken, result: row })
  if (row) view.drawFrom()
  else view.draw()
}

const outcome = ({ questions, chosen }: Taken, { score, total, answers, results }: Result) => html`
  <div class="panel dc-outcome" role="status">
    <b>${score} / ${total}</b>
    <p>${praise(score, total)}</p>
  </div>
  ${questions.map(
    ({ q, options }, n) => html`<section class="card stack">
      <h2 class="title">${n + 1}. ${q}</h2>
      <ul class="dc-answers">
        ${options.map((option, place) => {
          if (place === answers[n]) return html`<li class="good">✓ ${option}</li>`
          return place === chosen[n] && !results[n]
            ? html`<li class="wrong">✗ ${option}</li>`
            : html`<li>${option}</li>`
        })}
      </ul>
    </section>`,
  )}
  <div class="actions"><button class="btn primary" type="button" data-dc="back-class">Back to class</button></div>`
