import { html, nothing } from 'lit-html'
import { byId, draw, show } from '../ui/draw'
import { drawAdverts } from './adverts'
import { findFocus } from './focus'
import { drawMenus } from './menu'
import { parts, SYNCED } from './parts'
import { addressNow, isOpenToVisitors, isOwnAddress, PLACES, type PlaceName, placeNow } from './places'
import { state } from './state'
import { CAT, NOT_SET_UP } from './vocabulary'

/** Redraws everything from `state`. Every renderer decides from the view whether it has something to show. */
export function render(): void {
  renderCats()
  renderIntro()
  renderViews()
  for (const part of RENDERERS) parts[part]?.()
  window.TavroBirthdays?.render()
  for (const name of SYNCED) synced(name)?.sync?.()
  parts.renderBento?.()
  if (state.view === 'rules' || state.view === 'privacy') {
    void import('./privacy').then(({ drawPrivacy }) => drawPrivacy())
  }
  drawAdverts()
  showEmptyPlace()
  if (state.status !== 'loading' || state.view !== 'list') seen()
}

let seen: () => void
/** Resolves when the member sees something to read, or a reason why not. A page in the background paints nothing. */
export const firstSight = new Promise<void>((done) => {
  seen = () => (document.hidden ? done() : requestAnimationFrame(() => setTimeout(done)))
})

const RENDERERS = [
  'renderList',
  'renderThread',
  'renderMembers',
  'renderChat',
  'renderSponsors',
  'renderAdvertise',
  'renderActivity',
  'renderReview',
  'renderLive',
  'renderChallenge',
  'renderPrizes',
  'renderSitePage',
  'renderRegister',
  'renderInstall',
  'renderNotice',
] as const

const synced = (name: string) => (window as unknown as Record<string, { sync?(): void } | undefined>)[name]

/** Shows the one section of the current view, after the visitor gate, and keeps the address in step. */
export function renderViews(): void {
  gate()
  const { section } = placeNow()
  for (const id of SECTIONS) show(id, id === section)
  // The new view may place the focus itself.
  if (document.activeElement?.closest('[hidden]')) setTimeout(findFocus)
  document.body.classList.toggle('view-chat', state.view === 'chat')
  writeAddress()
  synced('TavroViveverove')?.sync?.()
}

const SECTIONS = new Set(Object.values(PLACES).map((place) => place.section))

/** A visitor sees the public places; anything else waits for the saved session, or leads to sign-in. */
function gate(): void {
  if (state.session || isOpenToVisitors()) return
  if (!state.authResolved) {
    state.pendingMemberRoute = { view: state.view, cat: state.cat, open: state.open }
  } else if (!signInQueued) {
    // Several drawings in one turn open the panel once.
    signInQueued = true
    queueMicrotask(() => {
      signInQueued = false
      parts.openSignIn?.()
    })
  }
  Object.assign(state, { view: 'list', cat: 'home', open: null })
}
let signInQueued = false

function writeAddress(): void {
  const current = location.hash
  const wanted = addressNow(current)
  if (current === wanted || (!wanted && !isOwnAddress(current))) return
  history.replaceState(history.state, '', location.pathname + location.search + wanted)
}

/** Redraws the navigation: what the member may see, the mark of the current place, the counts of the tools. */
export const renderCats = drawMenus

export function renderIntro(): void {
  const category = state.cat === 'all' ? ALL_POSTS : CAT[state.cat]
  show('calHomeSlot', state.cat === 'home' && state.status !== 'unconfigured')
  if (!show('intro', Boolean(category))) return
  draw(
    'intro',
    html`<h1>${category!.name}</h1>
      <p>${category!.blurb}</p>
      ${
        state.cat === 'discussion'
          ? html`<div><button class="btn primary" type="button" data-action="compose">Post your story</button></div>`
          : nothing
      }`,
  )
}
const ALL_POSTS = {
  name: 'All posts',
  blurb: 'Every post from the community, with the newest activity first.',
}

/** Goes to a place: nothing open, everything redrawn, from the top. */
export function go(name: PlaceName): void {
  const { view, cat }: { view: typeof state.view; cat?: string } = PLACES[name]
  Object.assign(state, { view, open: null, confirm: null, ...(cat ? { cat } : {}) })
  render()
  scrollTo({ top: 0 })
}

// A feature that this town has not got, or whose code is still on its way, must not leave a blank page; nor must a
// site without a backend.
function showEmptyPlace(): void {
  const section = byId(placeNow().section)
  const withoutBackend = state.status === 'unconfigured' && state.view === 'list'
  const isEmpty = section?.childElementCount === 0 && section.id !== 'privacyView'
  if (!show('soonView', withoutBackend || isEmpty)) return
  draw('soonView', withoutBackend ? siteSetUp : allLoaded ? placeSetUp() : loading)
}
const loading = html`<p class="card loading">Loading…</p>`
const siteSetUp = html`<div class="empty">
  <h1>Tavro Arkelo</h1>
  <p>${NOT_SET_UP}</p>
</div>`
const placeSetUp = () => html`<div class="empty">
  <h1>${placeTitle()}</h1>
  <p>This part of Tavro is being set up. Please check back soon.</p>
  <button class="btn" type="button" data-action="home">Back to home</button>
</div>`
const placeTitle = () => {
  const { preview, search } = placeNow()
  return preview?.[0] ?? search?.[1] ?? 'Coming soon'
}

let allLoaded = false
/** Every feature's code has arrived: from now on an empty section is a missing feature. */
export function featuresLoaded(): void {
  allLoaded = true
  arrived()
  render()
}
let arrived: () => void
/** Resolves then: before it, a feature's slot may still be empty. */
export const everythingHere = new Promise<void>((done) => {
  arrived = done
})
