import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { storeRow } from '../../core/backend/store-row'
import { field, optionsOf } from '../../ui/field'
import { linkify } from '../../ui/links'
import { way } from '../../ui/way'
import { added } from './data'
import { discussion } from './discussion'
import { openForm } from './form'
import { reviewButtons, teacherOf, WAITS } from './home'
import { homeworkList } from './homework'
import { classIcon } from './icons'
import { lessonList } from './lessons'
import { gradebook, progress } from './progress'
import { quizList } from './quizzes'
import { refresh, room, type Shown, standing, teachesHere } from './record'
import { about, type Class, isIn, LONGEST, price, SECTIONS, type SectionId, shortDate } from './rules'
import { schedule } from './schedule'
import { mayReview } from './standing'
import { loading } from './waiting'

interface Section {
  name: string
  line: string
  draw(shown: Shown): unknown
}

/** What it is called differs for students and their teacher. */
const section = (id: SectionId, teaches: boolean): Section =>
  ({
    lessons: { name: 'Lessons', line: 'Notes, videos and PDFs', draw: lessonList },
    homework: { name: 'Homework', line: 'Tasks to turn in', draw: homeworkList },
    quizzes: { name: 'Quizzes', line: 'Quick tests, marked for you', draw: quizList },
    discussion: { name: 'Discussion', line: 'Ask and share with the class', draw: discussion },
    schedule: { name: 'Schedule', line: 'Live lessons and dates', draw: schedule },
    progress: teaches
      ? { name: 'Gradebook', line: 'Marks for every student', draw: gradebook }
      : { name: 'My progress', line: 'How you are doing', draw: progress },
  })[id]

const COUNTED: Partial<Record<SectionId, string>> = {
  lessons: 'materials',
  homework: 'assignments',
  quizzes: 'quizzes',
  discussion: 'posts',
  schedule: 'events',
}

export function classScreen() {
  const { route, shown } = room
  if (shown?.id !== route.id) return loading(room.isOpening ? 'classroom' : 'class')
  if (!shown.row) return html`<p class="card">This class is no longer available.</p>`
  const isMember = isIn(standing(), shown.row)
  if (!isMember) return html`${head(shown.row)}${banner(shown.row)}${joinCard(shown.row)}`
  return html`<div class="dc-class">
    ${sectionNav()}
    <div class="stack">${route.section ? openSection(shown, route.section) : overview(shown, shown.row)}</div>
  </div>`
}

function openSection(shown: Shown, id: SectionId) {
  const { name, line, draw } = section(id, teachesHere())
  return html`<div class="view-head">
      <p class="kicker">${shown.row!.title}</p>
      <h1>${name}</h1>
      <p>${line}</p>
    </div>
    <div class="stack" data-section=${id}>${draw(shown)}</div>`
}

// ---- The overview

function overview(shown: Shown, row: Class) {
  const teaches = teachesHere()
  const sign = classIcon('classroom')
  return html`${head(row)}${banner(row)}
    <button class="way" type="button" data-dc="go-live">${
      teaches
        ? way(sign, 'Start a live lesson', 'Opens Tavro Live to share your screen.')
        : way(sign, 'Join a live lesson', 'Opens Tavro Live when a lesson is on.')
    }</button>
    <div class="dc-tiles">${SECTIONS.map((id) => tile(id, teaches, shown.counts))}</div>
    ${notices(shown, teaches)}`
}

function head(row: Class) {
  const button = teachesHere()
    ? html`<button class="btn small" type="button" data-dc="edit-class">Edit</button>`
    : room.joined.has(row.id)
      ? html`<button class="btn small" type="button" data-dc="leave">Leave</button>`
      : nothing
  return html`<div class="dc-head">
    <span class="dc-cover">${classIcon(row.cover)}</span>
    <div>
      <h1>${row.title}</h1>
      <p class="soft">${about(row, teacherOf(row))}</p>
    </div>
    ${button}${row.description ? html`<p class="as-written">${row.description}</p>` : nothing}
  </div>`
}

function banner(row: Class) {
  if (row.approved) return nothing
  if (mayReview(row))
    return html`<div class="notice"><p>⏳ This class is waiting for approval.</p>${reviewButtons(row)}</div>`
  return teachesHere()
    ? html`<div class="notice">
        <p>
          <b>⏳ ${WAITS}</b><br />Students will see it once it is approved. You can add
          lessons, homework and quizzes now.
        </p>
      </div>`
    : nothing
}

const joinCard = (row: Class) => html`<section class="panel">
  <h2>Join to open this class</h2>
  <p>Once you join, you can read the lessons, do the homework and take the quizzes.</p>
  ${
    row.price_kobo > 0
      ? html`<p>This class has a fee of <b>${price(row)}</b>. Pay once to join for good.</p>
          <div><button class="btn primary" type="button" data-dc="pay-join">Pay ${price(row)} to join</button></div>`
      : html`<div><button class="btn primary" type="button" data-dc="join">Join this class</button></div>`
  }
</section>`

function tile(id: SectionId, teaches: boolean, counts: Shown['counts']) {
  const { name, line } = section(id, teaches)
  const number = counts?.[COUNTED[id] ?? '']
  return html`<button class="card dc-tile" type="button" data-dc="section" data-section=${id}>
    ${classIcon(id === 'lessons' ? 'book' : id)}<b>${name}</b><span class="soft">${line}</span>
    ${number ? html`<span class="count">${number}</span>` : nothing}
  </button>`
}

// ---- From one section to another

function sectionNav() {
  const now = room.route.section
  const name = (id: SectionId) => section(id, teachesHere()).name
  const button = (id: SectionId | '', label: string, sign: string) => html`<button
    type="button"
    data-dc=${id ? 'section' : 'class-home'}
    data-section=${id || nothing}
    aria-current=${id === now ? 'page' : nothing}
    >${classIcon(sign)}${label}</button
  >`
  return html`<nav class="dc-nav" aria-label="Class sections">
    <div class="field">
      <label for="dcSectionSelect">Go to</label>
      <select id="dcSectionSelect">
        ${optionsOf([['', 'Class overview'], ...SECTIONS.map((id) => [id, name(id)] as const)], now)}
      </select>
    </div>
    <div class="dc-nav-buttons">
      ${button('', 'Class overview', 'classroom')}
      ${SECTIONS.map((id) => button(id, name(id), id === 'lessons' ? 'book' : id))}
    </div>
  </nav>`
}

// ---- Notices

function notices({ notices = [] }: Shown, teaches: boolean) {
  if (!notices.length && !teaches) return nothing
  return html`<section class="card stack">
    <div class="row-of">
      <h2>📣 Announcements</h2>
      ${
        teaches
          ? html`<button class="btn small push" type="button" data-dc="new-announcement">+ Post</button>`
          : nothing
      }
    </div>
    ${repeat(
      notices.slice(0, teaches ? 3 : 2),
      ({ id }) => id,
      (one) => html`<article class="dc-row">
        <p class="as-written">${linkify(one.body)}</p>
        <p class="row-of">
          <small>${shortDate(one.created_at)}</small>
          ${teaches ? html`<button class="btn plain small push" type="button" data-dc="del-announcement" data-id=${one.id}>Remove</button>` : nothing}
        </p>
      </article>`,
    )}
    ${notices.length ? nothing : html`<p class="soft">No announcements yet.</p>`}
  </section>`
}

export function writeNotice(): void {
  const id = room.route.id!
  openForm({
    title: 'Post an announcement',
    send: 'Post',
    place: `notice ${id}`,
    start: { body: '' },
    body: ({ values, wrong }) =>
      field({
        name: 'body',
        id: 'dc-notice',
        label: 'Message',
        value: values.body,
        lines: 4,
        most: LONGEST.notice.body,
        placeholder: 'Tell the class something — a reminder, a change of plan, well done…',
        wrong: wrong('body'),
      }),
    problem: ({ body }) => (body.trim() ? null : { field: 'body', message: 'Please type the announcement.' }),
    async store({ body }, row) {
      const notice = { id: row, class_id: id, body: body.trim() }
      await added('Could not post.', storeRow('dc_announcements', notice))
      void refresh()
    },
  })
}
