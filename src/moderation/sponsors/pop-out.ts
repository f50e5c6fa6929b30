import { html, render } from 'lit-html'
import { isCovered } from '../../core/page/focus'
import { state } from '../../core/state'
import { SECOND } from '../../lib/time'
import { icon } from '../../ui/icon'
import { keep, recallJson } from '../../ui/storage'
import { type Sponsor, safeLink } from './rules'
import { sponsorCard } from './view'

const KEY = 'tavro-sponsor-popout-v1'
const FEED = new Set(['home', 'all', 'discussion'])

/** How often the card has come in this browser session, and when it may come next. */
let memory = { count: 0, next: 0 }
const kept = recallJson(KEY, 'tab') as typeof memory | null
if (Number.isFinite(kept?.count) && Number.isFinite(kept?.next)) memory = kept!

let banner: Sponsor | undefined
let card: HTMLElement | null = null
let shown: Sponsor | undefined
let timers: number[] = []
const loadedAt = Date.now()

/**
 * On wide screens a card repeats the sponsor, once in a browser session, for who has scrolled down the posts for a while.
 * Called at every drawing with the sponsor of the page.
 */
export function popOut(sponsor: Sponsor | undefined): void {
  banner = sponsor
  if (card && !isWelcome()) hide()
  if (listening || memory.count || !sponsor) return
  listening = true
  addEventListener('scroll', lookSoon, { passive: true })
}
let listening = false

/** On the home page any sponsor, over a list of posts one that leads somewhere. */
const source = () => (state.cat === 'home' || safeLink(banner?.link_url ?? '') ? banner : undefined)

function isWelcome(): boolean {
  const writing = document.activeElement?.matches('input, textarea, select, [contenteditable]')
  return (
    innerWidth > 820 &&
    !document.hidden &&
    state.view === 'list' &&
    FEED.has(state.cat) &&
    (state.cat === 'home' || state.sort !== 'archive') &&
    source() !== undefined &&
    (!card || source()!.id === shown?.id) &&
    !writing &&
    !isCovered() &&
    !document.fullscreenElement
  )
}

// ---- How far the member has read

let offset = scrollY
let distance = 0
let looking = false

function lookSoon(): void {
  if (looking) return
  looking = true
  requestAnimationFrame(() => {
    looking = false
    look()
  })
}

function look(): void {
  const change = scrollY - offset
  offset = scrollY
  if (!isWelcome()) {
    distance = 0
    return hide()
  }
  if (card) return
  distance += Math.min(Math.max(change, 0), 2 * innerHeight)
  const now = Date.now()
  const hasRead = distance >= Math.max(700, 1.2 * innerHeight)
  if (hasRead && !memory.count && now >= memory.next && now - loadedAt >= 8 * SECOND) show()
}

function show(): void {
  shown = source()!
  card = document.createElement('aside')
  card.className = 'sp-pop scroll-sponsor'
  card.ariaLabel = 'Sponsored advert'
  render(
    html`<div class="sp-head">
        <span class="kicker">SPONSORED</span>
        <button class="icon-btn" type="button" aria-label="Close sponsored advert" @click=${hide}>
          <span class="sr">×</span>${icon('close')}
        </button>
      </div>
      ${sponsorCard(shown)}`,
    card,
  )
  document.body.append(card)
  memory = { count: memory.count + 1, next: Date.now() + 60 * SECOND }
  keep(KEY, JSON.stringify(memory), 'tab')
  // What covers the page, or another sponsor, ends it too.
  timers = [
    setTimeout(hide, 10 * SECOND),
    setInterval(() => isWelcome() || hide(), SECOND),
  ] as unknown as number[]
  addEventListener('keydown', hideByKey)
  document.addEventListener('visibilitychange', hide)
}

const hideByKey = ({ key }: KeyboardEvent) => key === 'Escape' && hide()

function hide(): void {
  if (!card) return
  card.remove()
  card = null
  for (const timer of timers) clearInterval(timer)
  removeEventListener('keydown', hideByKey)
  document.removeEventListener('visibilitychange', hide)
  // It comes once.
  removeEventListener('scroll', lookSoon)
}
