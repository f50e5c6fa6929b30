import { html, nothing } from 'lit-html'
import { byId, draw } from '../../ui/draw'
import { expose } from '../../ui/expose'
import { icon } from '../../ui/icon'
import { TavroCommunity } from '../api'
import type { Finder } from '../feature'
import { features } from '../features'
import { findFocus } from '../focus'
import { follow } from '../start'
import { marked, snippet, wordsOf } from './find'
import { day, type Kind, kinds, MOST, pages, postRow, type Row } from './kinds'
import './search.css'

const HINT =
  'Type to search everything on Tavro: posts and replies, members, live classes, festivals and events, chat rooms and pages.'
const MORE = (left: number) => `and ${left} more. Type more words to narrow it down.`

let query = ''
let member: string | null = null
let typing: ReturnType<typeof setTimeout> | undefined
let overlay: HTMLElement | null = null
let before: Element | null = null

const isOpen = () => overlay?.hidden === false

export const TavroSearch = {
  open() {
    if (isOpen()) return
    before = document.activeElement
    overlay ??= makeOverlay()
    overlay.hidden = false
    document.body.classList.add('ss-open')
    member = null
    paint()
    const box = byId<HTMLInputElement>('ssInput')!
    box.value = query
    box.focus()
    box.select()
    void bringFinders()
    // Most of the first key's work, done while the member reaches for it.
    setTimeout(() => kinds().forEach((one) => void one.find(['?'])))
  },
  close() {
    if (!isOpen()) return
    overlay!.hidden = true
    document.body.classList.remove('ss-open')
    if (before instanceof HTMLElement) before.focus({ preventScroll: true })
    findFocus()
  },
}

declare global {
  interface Window {
    TavroSearch?: typeof TavroSearch
  }
}
expose('TavroSearch', TavroSearch)

// What one member looked for is not shown to the next.
addEventListener('tavro-auth-changed', () => {
  TavroSearch.close()
  query = ''
  if (overlay) draw('ssList', nothing)
})

const isTyping = (target: Element) => target.matches('input, textarea, select, [contenteditable]')

document.addEventListener('keydown', (event) => {
  const asked = event.key === '/' ? !isTyping(event.target as Element) : isShortcut(event)
  if (!asked || document.querySelector('dialog[open]')) return
  event.preventDefault()
  TavroSearch.open()
})
const isShortcut = (event: KeyboardEvent) =>
  event.key.toLowerCase() === 'k' && (event.ctrlKey || event.metaKey)

// ---- The layer

function makeOverlay(): HTMLElement {
  const layer = document.createElement('div')
  layer.className = 'ss-overlay'
  layer.hidden = true
  document.body.append(layer)
  draw(
    layer,
    html`<div class="ss-box" role="dialog" aria-modal="true" aria-label="Search Tavro">
      <div class="ss-bar">
        ${icon('search')}
        <input
          id="ssInput"
          type="search"
          enterkeyhint="search"
          autocomplete="off"
          placeholder="Search posts, members, classes, events…"
          aria-label="Search Tavro"
          @input=${type}
        />
        <button class="btn small" type="button" aria-label="Close search" @click=${TavroSearch.close}>Close</button>
      </div>
      <div id="ssList" class="ss-list"></div>
    </div>`,
  )
  layer.addEventListener('keydown', onKey)
  layer.addEventListener('click', onTap)
  return layer
}

function type(event: Event): void {
  query = (event.target as HTMLInputElement).value
  member = null
  clearTimeout(typing)
  typing = setTimeout(paint, 120)
}

const rowsShown = () => [...overlay!.querySelectorAll<HTMLElement>('.ss-row')]

function onKey(event: KeyboardEvent): void {
  if (event.key === 'Escape') return TavroSearch.close()
  if (event.key === 'Tab') return keepInside(event)
  // Whoever types fast means what stands in the box, not what was found a moment ago.
  if (typing) paint()
  const rows = rowsShown()
  const here = rows.indexOf(document.activeElement as HTMLElement)
  if (event.key === 'Enter' && (event.target as Element).id === 'ssInput') {
    event.preventDefault()
    rows[0]?.click()
  }
  if (!rows.length || (event.key !== 'ArrowDown' && event.key !== 'ArrowUp')) return
  event.preventDefault()
  if (event.key === 'ArrowDown') rows[Math.min(here + 1, rows.length - 1)]!.focus()
  else if (here <= 0) byId('ssInput')?.focus()
  else rows[here - 1]!.focus()
}

/** The page behind is covered: the Tab key stays in the layer. */
function keepInside(event: KeyboardEvent): void {
  const stops = [...overlay!.querySelectorAll<HTMLElement>('input, button')]
  const last = event.shiftKey ? stops[0] : stops[stops.length - 1]
  if (document.activeElement !== last) return
  event.preventDefault()
  ;(event.shiftKey ? stops[stops.length - 1] : stops[0])?.focus()
}

function onTap(event: Event): void {
  const target = event.target as Element
  if (target === overlay) return TavroSearch.close()
  const row = target.closest<HTMLElement>('[data-ss-member], [data-ss-address], [data-action], [data-open]')
  if (!row) return
  // A picture opens the member's profile; the row beside it lists the posts.
  if (row.dataset.ssMember !== undefined) {
    if (target.closest('img')) return
    member = row.dataset.ssMember
    return paint()
  }
  if (row.dataset.ssAddress) follow(row.dataset.ssAddress)
  // The page's own listener acts on the same tap, as it travels on.
  setTimeout(TavroSearch.close)
}

function backToResults(): void {
  member = null
  paint()
  byId('ssInput')?.focus()
}

// ---- Results

function paint(): void {
  clearTimeout(typing)
  typing = undefined
  if (!isOpen()) return
  const words = wordsOf(query)
  draw('ssList', member ? postsOf(member) : words.length ? results(words) : goTo())
}

const goTo = () => html`<p class="soft">${HINT}</p>
  ${section('Go to', pages.find([]), [])}`

function results(words: string[]) {
  const own = kinds().map((one) => ({ name: one.name, found: one.find(words) }))
  const sections = [...own, ...foundElsewhere(words)]
  const filled = sections.filter(({ found }) => found.count)
  return filled.length
    ? filled.map(({ name, found }) => section(name, found, words))
    : html`<p>Nothing found for “${query}”. Try a different word.</p>`
}

const section = (name: string, { count, rows }: ReturnType<Kind['find']>, words: string[]) => html`<section>
  <h2>${name} <span class="soft">${count}</span></h2>
  ${rows.map((row) => resultRow(row, words))}
  ${count > rows.length ? html`<p class="soft">${MORE(count - rows.length)}</p>` : nothing}
</section>`

const resultRow = ({ icon, title, line, body, tap }: Row, words: string[]) => html`<button
  class="ss-row"
  type="button"
  data-action=${tap.action ?? nothing}
  data-open=${tap.open ?? nothing}
  data-ss-member=${tap.member ?? nothing}
  data-ss-address=${tap.address ?? nothing}
>
  <span class="ss-icon" aria-hidden="true">${icon}</span>
  <span>
    <b>${highlight(title, words)}</b>
    <small>${line}${body?.trim() ? html`<br />${highlight(snippet(body, words), words)}` : nothing}</small>
  </span>
</button>`

const highlight = (text: string, words: string[]) =>
  marked(text, words).map((piece) => (piece.hit ? html`<mark>${piece.text}</mark>` : piece.text))

function postsOf(id: string) {
  const { threads, people } = TavroCommunity.searchData
  const name = people.find((one) => one.id === id)?.name ?? 'this member'
  const rows = threads
    .filter((post) => post.authorId === id)
    .map((post) => ({ ...postRow(post), line: `${post.category} · ${day(post.createdAt)}`, body: undefined }))
  return html`<button class="btn plain" type="button" @click=${backToResults}>← Back to results</button>
    ${section(`Posts by ${name}`, { count: rows.length, rows }, [])}
    ${rows.length ? nothing : html`<p>No posts yet.</p>`}`
}

// ---- What the features find

let finders: Finder[] | null = null
/** Their answers for the words that stand in the box now. */
let answers: { words: string; found: { name: string; found: ReturnType<Kind['find']> }[] } = {
  words: '',
  found: [],
}

/** They come when the search first opens; without them the rest is still found. */
async function bringFinders(): Promise<void> {
  if (finders) return
  finders = []
  const loads = features.flatMap(({ about }) => about.finds ?? [])
  const arrived = await Promise.allSettled(loads.map((load) => load()))
  finders = arrived.flatMap((one) => (one.status === 'fulfilled' ? one.value.default : []))
  if (finders.length) paint()
}

function foundElsewhere(words: string[]) {
  const asked = words.join(' ')
  if (finders?.length && answers.words !== asked) {
    answers = { words: asked, found: [] }
    for (const { name, find } of finders) {
      void Promise.resolve(find(words, MOST)).then(({ count, rows }) => {
        if (answers.words !== asked || !count) return
        answers.found.push({ name, found: { count, rows: rows.map((row) => ({ ...row, tap: row })) } })
        paint()
      })
    }
  }
  return answers.words === asked ? answers.found : []
}
