import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { explain } from '../../core/backend/call'
import { draftOf, keepDraft } from '../../core/forms/drafts'
import { nameOf } from '../../core/people/people'
import type { Dialog } from '../../ui/dialog'
import { linkify } from '../../ui/links'
import { bringUp } from '../../ui/motion'
import { endToast, toast } from '../../ui/toast'
import { changeAnswer, readAnswer, readAnswers } from './data'
import { openList } from './form'
import { room, view } from './record'
import { type Answer, type Homework, isLink, LONGEST, markOf } from './rules'

/** What a teacher has typed beside an answer; kept until it is saved. */
interface Typed {
  grade: string
  feedback: string
}
const place = ({ id }: Answer) => `class mark ${id}`
const typedFor = (answer: Answer): Typed => ({
  grade: String(answer.grade ?? ''),
  feedback: answer.feedback ?? '',
  ...draftOf<Typed>(place(answer)),
})

interface Marking {
  homework: Homework
  dialog: Dialog
  answers: Answer[]
  hasMore: boolean
  /** The answer whose mark is on its way, and what was refused. */
  busy: string | null
  problem: { id: string; words: string } | null
}

let now: Marking | null = null

const loading = html`<p class="loading">Loading answers…</p>`

/** All answers to a homework, to be marked one after the other. */
export async function openMarking(id: string): Promise<void> {
  const homework = room.shown?.homework?.find((one) => one.id === id)
  if (!homework) return
  const dialog = openList(`Homework: ${homework.title}`, loading, () => {
    now = null
  })
  now = { homework, dialog, answers: [], hasMore: false, busy: null, problem: null }
  await readMore(now)
}

async function readMore(marking: Marking): Promise<void> {
  try {
    const { answers, hasMore } = await readAnswers(marking.homework.id, marking.answers.length)
    const known = new Set(marking.answers.map((one) => one.id))
    marking.answers.push(...answers.filter((one) => !known.has(one.id)))
    marking.hasMore = hasMore
    redraw(marking)
  } catch (error) {
    const again = () => {
      marking.dialog.draw(loading)
      void readMore(marking)
    }
    marking.dialog.draw(html`<div class="fail" role="alert">
      <span>${explain(error, 'The answers could not be loaded.')}</span>
      <button class="btn" type="button" @click=${again}>Try again</button>
    </div>`)
  }
}

/** Names that come late draw it once more. */
export const redrawMarking = () => {
  if (now?.answers.length) redraw(now)
}

function redraw(marking: Marking): void {
  const { answers, hasMore, dialog } = marking
  dialog.draw(html`
    ${repeat(
      answers,
      ({ id }) => id,
      (one) => toMark(marking, one),
    )}
    ${answers.length ? nothing : html`<p>No one has turned in this homework yet.</p>`}
    ${
      hasMore
        ? html`<button class="btn" type="button" @click=${() => readMore(marking)}>Show more answers</button>`
        : nothing
    }`)
}

function toMark(marking: Marking, answer: Answer) {
  const { points } = marking.homework
  const { grade, feedback } = typedFor(answer)
  const take = ({ target }: Event) => {
    const { name, value } = target as HTMLInputElement
    keepDraft(place(answer), { ...typedFor(answer), [name]: value })
  }
  const save = (event: Event) => {
    event.preventDefault()
    void saveMark(marking, answer)
  }
  const problem = marking.problem?.id === answer.id ? marking.problem.words : ''
  return html`<form class="dc-row stack" id="dc-mark-${answer.id}" novalidate @input=${take} @submit=${save}>
    <div class="dc-title">
      <h3>${nameOf(answer.student_id)}</h3>
      ${
        answer.grade === null
          ? html`<span class="tag wait">To mark</span>`
          : html`<span class="tag good">${answer.grade}/${points}</span>`
      }
    </div>
    ${answer.body ? html`<p class="as-written">${linkify(answer.body)}</p>` : nothing}
    ${
      answer.url && isLink(answer.url)
        ? html`<p><a href=${answer.url} target="_blank" rel="noopener noreferrer">🔗 Open their link</a></p>`
        : nothing
    }
    <div class="dc-marking">
      <div class="field">
        <label for="dc-grade-${answer.id}">Mark (out of ${points})</label>
        <input
          id="dc-grade-${answer.id}"
          name="grade"
          type="number"
          inputmode="decimal"
          step="any"
          min="0"
          max=${points}
          .value=${live(grade)}
        />
      </div>
      <div class="field">
        <label for="dc-feedback-${answer.id}">Feedback</label>
        <input
          id="dc-feedback-${answer.id}"
          name="feedback"
          maxlength=${LONGEST.answer.feedback}
          autocomplete="off"
          placeholder="Well done / see me"
          .value=${live(feedback)}
        />
      </div>
      <button class="btn" type="submit" ?disabled=${marking.busy === answer.id}>Save mark</button>
    </div>
    <p class="err-line" role="alert">${problem}</p>
  </form>`
}

async function saveMark(marking: Marking, answer: Answer): Promise<void> {
  const { grade, feedback } = typedFor(answer)
  if (marking.busy) return
  if (!grade.trim()) return toast('Enter a mark first.')
  marking.busy = answer.id
  marking.problem = null
  endToast()
  redraw(marking)
  const saved = await changeAnswer(answer, {
    grade: markOf(grade, marking.homework.points),
    feedback: feedback.trim() || null,
  }).catch((error: unknown) => explain(error, 'Please try again.'))
  marking.busy = null
  if (typeof saved === 'string') {
    toast('Could not save the mark.')
    marking.problem = { id: answer.id, words: saved }
  } else if (saved) {
    keepDraft(place(answer), null)
    replace(marking, saved)
    toast('Mark saved.')
  } else await showChanged(marking, answer)
  redraw(marking)
  if (saved && typeof saved !== 'string') await goOn(marking, saved)
}

function replace(marking: Marking, answer: Answer): void {
  const before = marking.answers.find((one) => one.id === answer.id)
  marking.answers = marking.answers.map((one) => (one.id === answer.id ? answer : one))
  // The list behind counts along.
  const tally = room.shown?.tallies?.homework[answer.assignment_id]
  if (tally && before?.grade === null && answer.grade !== null) tally[1]++
  view.draw()
}

/** The mark was for an answer that is no longer there: the teacher reads the new one first. */
async function showChanged(marking: Marking, answer: Answer): Promise<void> {
  const anew = await readAnswer(answer.id).catch(() => undefined)
  if (anew) replace(marking, anew)
  const words = anew
    ? 'This answer has changed since you opened it. Read the new one, then save the mark.'
    : 'Could not save the mark.'
  marking.problem = { id: answer.id, words }
}

/** Brings the next answer without a mark into view. */
async function goOn(marking: Marking, { id }: Answer): Promise<void> {
  const next = () => {
    const at = marking.answers.findIndex((one) => one.id === id)
    return marking.answers.slice(at + 1).find(({ grade }) => grade === null)
  }
  if (!next() && marking.hasMore) await readMore(marking)
  const form = next() && document.getElementById(`dc-mark-${next()!.id}`)
  if (!form) return
  form.querySelector<HTMLElement>('[name="grade"]')?.focus({ preventScroll: true })
  bringUp(form, 'start')
}
