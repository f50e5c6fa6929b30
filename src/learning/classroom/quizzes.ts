import { html, nothing } from 'lit-html'
import { explain } from '../../core/backend/call'
import { storeRow } from '../../core/backend/store-row'
import { nameOf } from '../../core/people/people'
import { count } from '../../lib/text'
import { field } from '../../ui/field'
import { toast } from '../../ui/toast'
import { added, readAttempts } from './data'
import { openForm, openList } from './form'
import { refresh, room, type Shown, teachesHere } from './record'
import { LONGEST, MOST_QUESTIONS, type Quiz, questionsOf, typedQuestions } from './rules'
import { addButton, cards } from './section-list'
import { loading } from './waiting'

export function quizList(shown: Shown) {
  const { quizzes } = shown
  const teaches = teachesHere()
  if (!quizzes || !(teaches ? shown.tallies : shown.attempts)) return loading('quizzes')
  const one = teaches ? ofTeacher(shown) : ofStudent(shown)
  return html`
    ${addButton('new-quiz', '+ Make a quiz')}
    ${cards(quizzes, one, teaches ? 'No quizzes yet. Make one with instant marking.' : 'No quizzes yet. Your teacher will add some here.')}`
}

const ofTeacher =
  ({ tallies }: Shown) =>
  ({ id, title }: Quiz) => {
    const [attempts, average] = tallies!.quizzes[id] ?? [0, 0]
    return html`<article class="card stack">
      <div class="dc-title">
        <h2>${title}</h2>
        <button class="btn small danger" type="button" data-dc="del-quiz" data-id=${id}>Delete</button>
      </div>
      <p class="soft">${count(attempts, 'attempt')}${attempts ? ` · average ${average}%` : ''}</p>
      <div><button class="btn" type="button" data-dc="quiz-results" data-id=${id}>See results</button></div>
    </article>`
  }

const ofStudent =
  ({ attempts }: Shown) =>
  ({ id, title }: Quiz) => {
    const last = attempts!.get(id)
    return html`<article class="card stack">
      <div class="dc-title">
        <h2>${title}</h2>
        ${last ? html`<span class="tag good">${last.score}/${last.total}</span>` : nothing}
      </div>
      <div>
        <button class="btn ${last ? '' : 'primary'}" type="button" data-dc="take-quiz" data-id=${id}>
          ${last ? 'Try again' : 'Start quiz'}
        </button>
      </div>
    </article>`
  }

// ---- Making one

export function makeQuiz(): void {
  const id = room.route.id!
  openForm<Record<string, string>>({
    title: 'Make a quiz',
    send: 'Save quiz',
    place: `quiz ${id}`,
    start: { title: '', blocks: '1' },
    body({ values, wrong, put }) {
      const blocks = Number(values.blocks)
      return html`<div class="stack" @keydown=${goOn}>
        ${field({
          name: 'title',
          id: 'dc-title',
          label: 'Quiz title',
          value: values.title,
          most: LONGEST.quiz.title,
          placeholder: 'e.g. Fractions quick quiz',
          wrong: wrong('title'),
        })}
        ${Array.from({ length: blocks }, (_, n) => question(n, values, wrong))}
        <div>
          <button
            class="btn"
            type="button"
            ?disabled=${blocks >= MOST_QUESTIONS}
            @click=${() => put({ blocks: String(Math.min(MOST_QUESTIONS, blocks + 1)) })}
          >+ Add another question</button>
        </div>
      </div>`
    },
    problem({ title, ...fields }) {
      if (!title?.trim()) return { field: 'title', message: 'Please give the quiz a title.' }
      const questions = questionsOf(typedQuestions(fields))
      return Array.isArray(questions) ? null : questions
    },
    async store({ title, ...fields }, row) {
      const questions = questionsOf(typedQuestions(fields)) as never
      const quiz = { id: row, class_id: id, title: title!.trim(), questions }
      // Nobody reads the questions here: they hold the right answers.
      await added('Could not save.', storeRow('dc_quizzes', quiz, 'id'))
      toast('Quiz saved.')
      void refresh()
    },
  })
}

/** Nobody changes a quiz that is saved, so the Enter key leads to the next field instead of saving it half made. */
function goOn(event: KeyboardEvent): void {
  const field = event.target as HTMLInputElement
  if (event.key !== 'Enter' || field.type !== 'text') return
  event.preventDefault()
  const fields = [...field.form!.querySelectorAll('input')].filter(({ type }) => type === 'text')
  fields[fields.indexOf(field) + 1]?.focus()
}

const question = (
  n: number,
  values: Record<string, string>,
  wrong: (name: string) => boolean,
) => html`<fieldset class="well stack">
  <legend class="sr">Question ${n + 1}</legend>
  ${field({
    name: `q${n}`,
    id: `dc-q${n}`,
    label: `Question ${n + 1}`,
    value: values[`q${n}`],
    most: 300,
    placeholder: 'Type the question',
    wrong: wrong(`q${n}`),
  })}
  ${[0, 1, 2, 3].map((option) => {
    const name = `q${n}-${option}`
    return html`<div class="dc-option">
      <input
        type="radio"
        name="right${n}"
        value=${option}
        aria-label="Answer ${option + 1} is correct"
        .checked=${Number(values[`right${n}`] ?? 0) === option}
      />
      <input
        name=${name}
        maxlength="200"
        autocomplete="off"
        aria-label="Answer ${option + 1}"
        aria-invalid=${wrong(name) ? 'true' : nothing}
        placeholder="Answer ${option + 1}${option > 1 ? ' (optional)' : ''}"
        .value=${values[name] ?? ''}
      />
    </div>`
  })}
  <small>Choose the dot next to the correct answer.</small>
</fieldset>`

// ---- Results

export async function showResults(id: string): Promise<void> {
  const quiz = room.shown?.quizzes?.find((one) => one.id === id)
  if (!quiz) return
  const dialog = openList(`Results: ${quiz.title}`, html`<p class="loading">Loading results…</p>`, () => {
    results = null
  })
  const attempts = await readAttempts(id).catch((error: unknown) =>
    explain(error, 'The results could not be loaded.'),
  )
  if (typeof attempts === 'string') return dialog.draw(html`<p class="fail" role="alert">${attempts}</p>`)
  const share = ({ score, total }: (typeof attempts)[number]) => (total ? score / total : 0)
  attempts.sort((a, b) => share(b) - share(a))
  if (!dialog.element.open) return
  results = () => dialog.draw(drawResults(attempts))
  results()
}

let results: (() => void) | null = null
/** Names that come late draw them once more. */
export const redrawResults = () => results?.()

const drawResults = (attempts: Awaited<ReturnType<typeof readAttempts>>) =>
  attempts.length
    ? html`<ul class="dc-lines-of">
        ${attempts.map(
          ({ student_id, score, total }) =>
            html`<li>${nameOf(student_id)}<b class="push">${score}/${total}</b></li>`,
        )}
      </ul>`
    : html`<p>No one has taken this quiz yet.</p>`
