import { html, nothing } from 'lit-html'
import { openDialog } from '../ui/dialog'
import { byId, draw } from '../ui/draw'
import { icon } from '../ui/icon'
import { parts } from './parts'
import { PLACES, type Place } from './places'
import { isSiteAdminMe } from './rights'
import { state } from './state'

/** The site's one navigation: the header's menu, and the same again in the left column on wide screens. */
export function drawMenus(): void {
  document.body.classList.toggle('member-navigation-ready', Boolean(state.session))
  draw('mobileCategoryPanel', menu('mobile-menu-item'))
  draw('desktopCategories', state.session ? html`<h2>Categories</h2>${menu('desktop-nav-item')}` : nothing)
}

interface Item {
  action: string
  label: string
  /** Opens a category of the list view instead of an action's place. */
  cat?: string
  shown?: () => boolean
}

const member = () => Boolean(state.session)
const moderator = () => state.isOwner

const MENU: Item[] = [
  { action: 'home', label: 'Home' },
  { action: 'live', label: 'Tavro Live' },
  { action: 'chat', label: 'Chatroom' },
  { action: 'family', label: 'Vedor Family' },
  { action: 'vantu', label: 'Arkelo Creators' },
  { action: 'heritage', label: 'Arkelo History & Heroes' },
  { action: 'viveverove', label: 'Arkelo Viveverove' },
  { action: 'dj', label: 'Tavro DJ Booth', shown: moderator },
  { action: 'learn', label: 'Learn' },
  { action: 'professional', label: 'Arkelo Professional Network', shown: moderator },
  { action: 'market', label: 'Buy&Sell' },
  { action: 'privacy', label: 'Privacy & Community Rules' },
  { action: 'games', label: 'Games', cat: 'events', shown: member },
  { action: 'search', label: 'Search', shown: member },
  { action: 'me', label: 'Me', shown: member },
  { action: 'feedback', label: 'Feedback', shown: member },
  { action: 'sign-out', label: 'Sign out', shown: member },
]

interface Tool extends Item {
  count?: () => string | number | undefined
}

const staffDuties = () => Boolean(state.staff.owner_account || state.adminRow || state.staff.assigned)

const TOOLS: Tool[] = [
  { action: 'staff', label: 'Staff workspace', shown: staffDuties },
  { action: 'prizes', label: 'Prizes', shown: isSiteAdminMe },
  {
    action: 'review',
    label: 'Reports & review',
    shown: moderator,
    count: () => parts.reviewCount?.() || undefined,
  },
  { action: 'activity', label: 'Activity', shown: moderator },
  { action: 'members', label: 'Members', shown: moderator, count: () => state.people.size },
  { action: 'sponsors', label: 'Sponsors', shown: moderator, count: sponsorCount },
]

function sponsorCount(): string | number | undefined {
  const { waiting = 0, live = undefined } = parts.sponsorCounts?.() ?? {}
  return waiting ? `${waiting} new` : live
}

function menu(className: string) {
  const tools = state.session ? TOOLS.filter((tool) => tool.shown?.()) : []
  return html`${MENU.filter((item) => item.shown?.() ?? true).map((item) => menuItem(item, className))}${
    state.session
      ? nothing
      : html`<button class=${className} type="button" data-visitor-login>${icon('sign-in')}Sign in / Join Tavro</button>`
  }${
    tools.length
      ? html`<details class="tools">
          <summary>Moderator tools</summary>
          ${tools.map((tool) => toolItem(tool, className))}
        </details>`
      : nothing
  }`
}

const isHere = ({ action, cat = 'home' }: Item) =>
  action === 'home' || cat !== 'home' ? state.view === 'list' && state.cat === cat : state.view === action

function menuItem(item: Item, className: string) {
  const { action, label, cat } = item
  const preview = !state.session && action !== 'home' && action !== 'privacy'
  return html`<button
    class=${className}
    type="button"
    data-action=${preview || cat ? nothing : action}
    data-cat=${cat ?? nothing}
    data-visitor-category=${preview ? action : nothing}
    data-feedback-open=${action === 'feedback' ? '' : nothing}
    aria-label=${preview ? `${label} — preview` : nothing}
    aria-current=${isHere(item) ? 'page' : nothing}
    >${icon(action)}${label}</button
  >`
}

function toolItem(tool: Tool, className: string) {
  const { action, label, count } = tool
  const name = action === 'staff' && state.staff.owner_account ? 'Owner control centre' : label
  return html`<button class=${className} type="button" data-action=${action} aria-current=${isHere(tool) ? 'page' : nothing}
    >${icon(action)}${name}<span class="push soft">${count?.() ?? ''}</span></button
  >`
}

// ---- Opening, closing, and what a visitor is told

const toggle = () => document.querySelector<HTMLElement>('.mobile-menu-toggle')

export function openMenu(open: boolean): void {
  const panel = byId('mobileCategoryPanel')
  if (!open && panel?.contains(document.activeElement)) toggle()?.focus()
  if (panel) panel.hidden = !open
  toggle()?.setAttribute('aria-expanded', String(open))
}

const menuIsOpen = () => toggle()?.getAttribute('aria-expanded') === 'true'

export function startMenu(): void {
  // In the capture phase, so that the menu also closes on taps that another feature keeps to itself.
  addEventListener(
    'click',
    (event) => {
      const target = event.target as Element
      if (target.closest('.mobile-menu-toggle')) openMenu(!menuIsOpen())
      else if (menuIsOpen() && (target.closest('.mobile-menu-item') || !target.closest('.mobile-menu')))
        openMenu(false)
    },
    true,
  )
  addEventListener('click', (event) => {
    const tapped = (event.target as Element).closest<HTMLElement>(
      '[data-visitor-category], [data-visitor-login]',
    )
    if (!tapped) return
    if (tapped.dataset.visitorCategory) preview(tapped.dataset.visitorCategory)
    else parts.openSignIn?.()
  })
  document.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || !menuIsOpen()) return
    openMenu(false)
  })
  matchMedia('(max-width: 820px)').addEventListener('change', () => openMenu(false))
  addEventListener('tavro-auth-changed', () => openMenu(false))
}

function preview(action: string): void {
  const place = (PLACES as Record<string, Place>)[action]
  if (!place?.preview) return
  const [title, description, hint] = place.preview
  const join = () => {
    dialog.close()
    parts.openSignIn?.()
  }
  const dialog = openDialog(
    { title, className: 'visitor-category-preview' },
    html`<p>${description}</p>
      <p class="soft">${hint}</p>
      <div class="actions">
        <button class="btn" type="button" @click=${() => dialog.close()}>Keep browsing</button>
        <button class="btn primary" type="button" @click=${join}>Sign in / Join to continue</button>
      </div>`,
  )
}
