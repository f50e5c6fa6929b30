import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { dailyLockCard, dailyLocked } from '../core/rights'
import { state, type Thread } from '../core/state'
import { CAT } from '../core/vocabulary'
import { MINUTE } from '../lib/time'
import { byId, show } from '../ui/draw'
import { icon } from '../ui/icon'
import { postRow } from './card'
import { drawPosts } from './draw-posts'
import { listedPosts } from './rules'
import { feedSession } from './under-way'

const SORTS = [
  ['latest', 'Latest'],
  ['top', 'Popular'],
  ['unanswered', 'Need comments'],
  ['archive', 'Archive'],
] as const

const FIRST_ROWS = 30

/** The post list: sort tabs, search, and every post of the chosen category. */
export function renderList(): void {
  feedSession()
  const list = byId('threadList')
  if (!list) return
  if (!show(list, state.cat !== 'home')) {
    drawPosts(list, nothing)
  } else if (state.view === 'list') {
    drawPosts(list, html`${toolbar()}${state.status === 'loading' ? loading : posts()}`)
    watchEnd(list)
  }
}

const loading = html`<div class="card loading" role="status">Loading posts…<br />Connecting to the forum.</div>`

const toolbar = () => html`
  <div id="postToolbar" class="post-toolbar">
    <div class="tabs" role="tablist" aria-label="Which posts">${SORTS.map(
      ([sort, label]) => html`
        <button type="button" role="tab" data-sort=${sort} aria-selected=${state.sort === sort}>${label}</button>`,
    )}</div>
    <label class="post-search">
      ${icon('search')}<span class="sr">Search posts</span>
      <input id="search" type="search" placeholder="Search posts" autocomplete="off" .value=${live(searchText())} @input=${typed} />
    </label>
  </div>`

function posts() {
  const found = visibleThreads()
  const isArchive = state.sort === 'archive'
  const locked = dailyLocked() && (state.cat === 'discussion' || state.cat === 'all')
  return html`
    <p id="archiveNotice" class="soft">${
      isArchive
        ? 'Daily Update archive · Posts move here 30 days after publication. All photos, videos and comments are preserved.'
        : 'Daily Updates stay in the current feed for 30 days, then move automatically to Archive.'
    }</p>
    <section class="feed edge" aria-label="Posts">
      ${locked ? dailyLockCard() : nothing}${found.length || locked ? nothing : noPosts()}${repeat(
        found.slice(0, shelf.drawn),
        (post) => post.id,
        postRow,
      )}
    </section>
    ${found.length > shelf.drawn ? html`<p class="loading" data-more-posts>Loading posts…</p>` : nothing}`
}

function noPosts() {
  if (state.sort === 'archive' && !state.q) {
    return html`<div class="card empty">
      <h3>No archived updates yet</h3>
      <p>Daily Updates appear here once they are 30 days old. All photos, videos and comments are kept.</p>
      <button class="btn" type="button" data-sort="latest">Back to latest</button>
    </div>`
  }
  const category = CAT[state.cat]
  return html`<div class="card empty">
    <h3>Nothing here yet</h3>
    <p>No posts match${category ? ` in ${category.name}` : ''}${state.q ? ` for “${state.q}”` : ''}.</p>
    <button class="btn primary" type="button" data-action="compose">Post your story</button>
  </div>`
}

/** The posts of the list for the current category, sort and search. */
export function visibleThreads(): Thread[] {
  const { threads, cat, sort, q } = state
  const locked = dailyLocked()
  const name = `${cat} ${sort} ${q}`
  // The newest posts show before the comments have come.
  const isEarly = shelf.replies === UNREAD && state.replies !== UNREAD
  if (shelf.name !== name || isEarly) shelf = openShelf(name)
  const from = [threads, shelf, locked, Math.floor(Date.now() / MINUTE)]
  if (from.some((value, index) => value !== madeFrom[index])) {
    madeFrom = from
    made = listedPosts(threads, { cat, sort, q, locked, ...shelf })
  }
  return made
}
let madeFrom: unknown[] = []
let made: Thread[] = []

/**
 * The list that the member has come to, with the likes and comments of that moment: a post that is liked among the
 * popular ones, or answered among those without a comment, must not leave from under the finger.
 */
const openShelf = (name: string) => ({
  name,
  drawn: FIRST_ROWS,
  likes: state.likeCounts,
  replies: state.replies,
  answered: new Set(state.replies.map((reply) => reply.threadId)),
})
const UNREAD = state.replies
let shelf = openShelf('')

// ---- The search box keeps what is being typed; the search itself follows shortly after

let text = ''
let searched = ''
let pause: ReturnType<typeof setTimeout> | undefined

/** Going home ends a search, so the box is emptied with it. */
function searchText(): string {
  if (state.q !== searched) text = searched = state.q
  return text
}

function typed(event: Event): void {
  text = (event.target as HTMLInputElement).value
  clearTimeout(pause)
  pause = setTimeout(() => {
    state.q = searched = text.trim()
    renderList()
  }, 150)
}

// ---- A long list is drawn as far as the member has scrolled

let end: IntersectionObserver | undefined

function watchEnd(list: HTMLElement): void {
  end?.disconnect()
  const more = list.querySelector('[data-more-posts]')
  if (!more) return
  end = new IntersectionObserver(
    (sightings) => {
      if (!sightings.some((one) => one.isIntersecting)) return
      shelf.drawn += FIRST_ROWS
      renderList()
    },
    { rootMargin: '1500px 0px' },
  )
  end.observe(more)
}
