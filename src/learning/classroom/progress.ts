import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import type { Shown } from './record'
import { type Gradebook, overall, progressOf } from './rules'
import { loading } from './waiting'

/** How a student stands. */
export function progress({ homework, quizzes, answers, attempts }: Shown) {
  if (!homework || !quizzes || !answers || !attempts) return loading('progress')
  const figures = progressOf(homework, quizzes, answers, attempts)
  const figure = (label: string, value: string) =>
    html`<div class="card"><dt>${label}</dt><dd>${value}</dd></div>`
  const wait = (words: string) => html`<span class="tag">${words}</span>`
  return html`
    <dl class="dc-figures">
      ${figure('Homework turned in', figures.turnedIn)}${figure('Homework average', figures.homework)}
      ${figure('Quizzes taken', figures.taken)}${figure('Quiz average', figures.quizzes)}
    </dl>
    <section class="card stack">
      <h2>Your homework</h2>
      <ul class="dc-lines-of">
        ${homework.map(({ id, title, points }) => {
          const answer = answers.get(id)
          const isMarked = answer && answer.grade !== null
          return html`<li>
            ${title}<span class="push"
              >${isMarked ? html`<b>${answer.grade}/${points}</b>` : wait(answer ? 'Turned in' : 'Not done')}</span
            >
          </li>`
        })}
      </ul>
      ${homework.length ? nothing : html`<p class="soft">No homework yet.</p>`}
    </section>
    <section class="card stack">
      <h2>Your quizzes</h2>
      <ul class="dc-lines-of">
        ${quizzes.map(({ id, title }) => {
          const last = attempts.get(id)
          return html`<li>
            ${title}<span class="push">${last ? html`<b>${last.score}/${last.total}</b>` : wait('Not taken')}</span>
          </li>`
        })}
      </ul>
      ${quizzes.length ? nothing : html`<p class="soft">No quizzes yet.</p>`}
    </section>`
}

/** Every student's marks. */
export function gradebook({ book }: Shown) {
  if (!book) return loading('gradebook')
  if (!book.students.length)
    return html`<p class="card soft">No students have joined yet, so there is nothing to mark.</p>`
  return html`
    <p class="soft">HW = homework mark · Qz = quiz score · • turned in, not yet marked · – not done</p>
    ${guard([book], () => table(book))}`
}

/** The names stay in view as one piece over their column: three hundred cells that stay by themselves are slow to scroll. */
const table = ({ homework, quizzes, students }: Gradebook) => html`
  <div class="dc-book" role="region" aria-label="Gradebook" tabindex="0">
    <table>
      <thead>
        <tr>
          <th scope="col">Student</th>
          ${homework.map(({ title }) => html`<th scope="col" title=${title}>HW</th>`)}
          ${quizzes.map(({ title }) => html`<th scope="col" title=${title}>Qz</th>`)}
          <th scope="col">Overall</th>
        </tr>
      </thead>
      <tbody>
        ${students.map(
          (student) => html`<tr>
            <th scope="row">${student.name}</th>
            ${student.marks.map((mark) => html`<td>${mark ?? '–'}</td>`)}
            ${student.scores.map((score) => html`<td>${score ? score.join('/') : '–'}</td>`)}
            <td><b>${overall(student, homework)}</b></td>
          </tr>`,
        )}
      </tbody>
    </table>
    <div class="dc-names" aria-hidden="true"><b>Student</b>${students.map(({ name }) => html`<b>${name}</b>`)}</div>
  </div>`
