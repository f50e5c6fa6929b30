import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { nameOf } from '../../core/people/people'
import { isMeKnown, profileComplete } from '../../core/people/rights'
import { count } from '../../lib/text'
import { icon } from '../../ui/icon'
import { watchListEnd } from '../../ui/list-end'
import { settle } from '../../ui/settle'
import type { Listed } from './data'
import { classIcon } from './icons'
import { CLASSES_AT_ONCE, refresh, room, standing } from './record'
import { about, type Class, type ListId, price, teaches } from './rules'
import { mayReview, reviewsClasses } from './standing'
import { loading } from './waiting'

/** The first screen: to visitors a welcome, to members their classes. */
export const home = () => (!isMeKnown() ? loading('classroom') : profileComplete() ? memberHome() : welcome)

const welcome = html`<section class="panel dc-welcome">
  <p class="kicker">YOUR SPACE TO LEARN</p>
  <h1>A classroom, wherever you are.</h1>
  <p>Join a class. Learn a lesson. Ask your teacher.</p>
  <div><button class="btn primary" type="button" data-dc="signin">Sign in to see classes</button></div>
  <ul class="dc-points">
    <li>${classIcon('book')}Lessons &amp; notes</li>
    <li>${classIcon('homework')}Homework &amp; feedback</li>
    <li>${classIcon('quizzes')}Quizzes &amp; progress</li>
  </ul>
</section>`

const LISTS: Record<ListId, { label: string; line: string; none: [title: string, line: string] }> = {
  mine: {
    label: 'My classes',
    line: 'Pick up where you left off.',
    none: ['Your learning starts here', 'Join a class to keep its lessons and homework here.'],
  },
  browse: {
    label: 'Find a class',
    line: 'Choose a class and see what you will learn.',
    none: ['New classes will appear here', 'Check back soon for classes from Tavro teachers.'],
  },
  teach: {
    label: 'Teaching',
    line: 'Prepare lessons and help your students.',
    none: ['Ready to teach?', 'Create your first class, then add a lesson.'],
  },
  review: {
    label: 'Approvals',
    line: 'Review new classes before students can join.',
    none: ['All caught up', 'There are no classes waiting for approval.'],
  },
}

const searchSoon = settle(() => void refresh(), 150)
function searchFor({ target }: Event): void {
  room.search = (target as HTMLInputElement).value
  room.mostClasses = CLASSES_AT_ONCE
  searchSoon()
}

/** Twice as many each time: whoever reads to the end of a long list asks seldom. */
const watchEnd = watchListEnd(() => {
  room.mostClasses *= 2
  void refresh()
})

const EMPTY: Listed = { total: 0, found: 0, classes: [] }

function memberHome() {
  const { isHost, lists } = room
  if (!lists) return loading('classroom')
  const offered: ListId[] = ['mine', 'browse']
  if (isHost || lists.teach) offered.push('teach')
  if (reviewsClasses()) offered.push('review')
  if (!offered.includes(room.list)) room.list = 'mine'
  const { list, search } = room
  const { label, line } = LISTS[list]
  const { total, found, classes } = lists[list] ?? EMPTY
  return html`
    <div class="view-head">
      <p class="kicker">TAVRO LEARN · DIGITAL CLASSROOM</p>
      <h1>Learn something. Grow together.</h1>
      <p>Your lessons, homework and class conversations, in one place.</p>
      ${
        isHost
          ? html`<div><button class="btn primary" type="button" data-dc="new-class">+ Create a class</button></div>`
          : nothing
      }
    </div>
    <div class="tabs" role="group" aria-label="Choose classes">
      ${offered.map(
        (id) => html`<button type="button" data-dc="filter" data-filter=${id} aria-pressed=${id === list}
          >${LISTS[id].label} <span class="dc-number">${lists[id]?.total ?? 0}</span></button
        >`,
      )}
    </div>
    <div class="dc-list-head">
      <div>
        <h2>${label}</h2>
        <p class="soft">${line}</p>
      </div>
      <div class="search-field">
        <label class="sr" for="dcSearch">Search classes</label>${classIcon('search')}
        <input
          id="dcSearch"
          type="search"
          autocomplete="off"
          placeholder="Search title, subject or teacher"
          .value=${search}
          @input=${searchFor}
        />
      </div>
    </div>
    <div class="dc-grid">${repeat(classes, ({ id }) => id, list === 'review' ? reviewCard : classCard)}</div>
    ${found > classes.length ? html`<p class="loading" ${ref(watchEnd)}>Loading more…</p>` : nothing}
    ${found ? nothing : none(list, total > 0)}
    <p id="dcSearchStatus" class="sr" role="status">${search.trim() ? count(found, 'matching class', 'matching classes') : ''}</p>
    <details class="card">
      <summary>How does the classroom work?</summary>
      <ol>
        <li>Find a class and join it.</li>
        <li>Open Lessons to read or watch.</li>
        <li>Submit homework, try quizzes and check your progress.</li>
      </ol>
      <p>Live lessons open in Tavro Live. Your microphone and camera are controlled there.</p>
      ${isHost ? nothing : html`<p>Want to teach? Request host approval in Tavro Live first.</p>`}
    </details>`
}

function none(list: ListId, isSearched: boolean) {
  const [title, line] = isSearched
    ? ['No matching classes', 'Try another title, subject or teacher.']
    : LISTS[list].none
  return html`<div id="dcNoClasses" class="empty">
    <b>${title}</b>
    <p>${line}</p>
    ${
      list === 'mine'
        ? html`<button class="btn" type="button" data-dc="filter" data-filter="browse">Find a class</button>`
        : nothing
    }
  </div>`
}

/** A class outlives the account of its teacher. */
export const teacherOf = ({ teacher_id }: Class) => (teacher_id ? nameOf(teacher_id) : 'Member')

function tagOf(one: Class): [look: string, words: string] {
  if (!one.approved) return ['wait', 'Waiting for approval']
  if (teaches(standing(), one)) return ['good', 'You teach']
  if (room.joined.has(one.id)) return ['good', 'Joined']
  return ['', `${one.price_kobo > 0 ? price(one) : 'Open'} · tap to join`]
}

function classCard(one: Class) {
  const [look, words] = tagOf(one)
  return html`<button class="card dc-card" type="button" data-dc="class" data-id=${one.id}>
    <span class="dc-cover">${classIcon(one.cover)}</span>
    <b class="title">${one.title}</b>
    <span class="soft">${about(one, teacherOf(one))}</span>
    ${one.description ? html`<span class="dc-lines">${one.description}</span>` : nothing}
    <span class="row-of"><span class="tag ${look}">${words}</span></span>${icon('next')}
  </button>`
}

const reviewCard = (one: Class) => html`<article class="card dc-card">
  <span class="dc-cover">${classIcon(one.cover)}</span>
  <h3>${one.title}</h3>
  <p class="soft">${about(one, `by ${teacherOf(one)}`)}</p>
  ${one.description ? html`<p>${one.description}</p>` : nothing}
  ${one.price_kobo > 0 ? html`<p>Fee to join: <b>${price(one)}</b></p>` : nothing}
  ${mayReview(one) ? reviewButtons(one) : html`<p class="soft">${WAITS}</p>`}
</article>`

export const WAITS = 'Waiting for a moderator to approve this class.'

export const reviewButtons = ({ id }: Class) => html`<div class="row-of">
  <button class="btn small safe" type="button" data-dc="approve-class" data-id=${id}>Approve</button>
  <button class="btn small danger" type="button" data-dc="decline-class" data-id=${id}>Decline</button>
</div>`
