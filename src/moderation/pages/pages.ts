import { html, nothing } from 'lit-html'
import type { Feature } from '../../core/features/feature'
import { go, redrawAdditions } from '../../core/page/frame'
import { holdSiteContent, type SiteContent, type SitePage, siteContent } from '../../core/page/wording'
import { state } from '../../core/state'
import { MINUTE } from '../../lib/time'
import { byId, draw } from '../../ui/draw'
import { expose } from '../../ui/expose'
import { icon } from '../../ui/icon'
import { merged } from '../../ui/merged'

/** What the town's editors have published: their words and a notice on the home page, and pages of their own. */
export default {
  draw: { 'site-page': drawPage },
  everywhere: drawTagline,
  refresh,
  news: { tav_site_edition: refresh },
  adds: {
    'home-top': [0, notice],
    menu: (className) =>
      siteContent()
        .pages.filter(({ in_menu }) => in_menu)
        .map((page) => menuLine(page, className)),
  },
  taps: { 'data-site-page': (id) => go('site-page', id) },
  events: { 'tavro-site-published': refresh },
  community: {
    get sitePageId() {
      return (state.view === 'site-page' && state.open) || ''
    },
  },
} satisfies Feature

/** Until the first reading has come a missing page may still be there. */
let reading: 'first' | 'done' | 'failed' = 'first'

expose('TavroAdminControl', {
  get settings() {
    return siteContent().settings
  },
  /** Reads what is published when a minute has passed, and tells a member about limits where a page has a box for it. */
  sync() {
    if (Date.now() - readAt > MINUTE) refresh()
    const box = byId('myAccountLimits')
    if (box && !box.firstElementChild) void window.TavroAdminControl?.renderMyLimits?.(box)
  },
})

let readAt = 0
const read = merged(async () => {
  readAt = Date.now()
  const { data, error } = await state.sb!.rpc('tav_site_public_content', { p_known: siteContent().mark })
  const before = reading
  // What is known stays when it could not be read.
  reading = !error || before === 'done' ? 'done' : 'failed'
  const isNew = data !== null && holdSiteContent(data as unknown as SiteContent)
  if (isNew || reading !== before) redrawAdditions()
  return true
})

function refresh(): void {
  if (state.sb) void read()
}

// The change feed tells of every edition. Where a network lets none through, the page asks.
setInterval(() => {
  if (!document.hidden && navigator.onLine && !state.sb?.realtime.isConnected()) refresh()
}, MINUTE)

const TAGLINE = 'Uniting Arkelo to meet, share, and rise.'

function drawTagline(): void {
  const line = document.querySelector('.brand-text small')
  const text = siteContent().settings.tagline || TAGLINE
  if (line && line.textContent !== text) line.textContent = text
}

function notice() {
  const { notice_enabled, notice_title, notice_body } = siteContent().settings
  if (!notice_enabled) return
  return html`<section id="ownerCommunityNotice" class="card stack">
    <h2>${notice_title || 'Community notice'}</h2>
    <p class="as-written">${notice_body}</p>
  </section>`
}

const menuLine = ({ id, title }: SitePage, className: string) => html`<button
  class=${className}
  type="button"
  data-site-page=${id}
  data-action="site-page-${id}"
  aria-current=${state.view === 'site-page' && state.open === id ? 'page' : nothing}
  >${icon('rules')}${title}</button
>`

function drawPage(section: HTMLElement): void {
  const page = siteContent().pages.find(({ id }) => id === state.open)
  draw(
    section,
    html`<div class="stack">
      <div class="view-head">
        <button class="btn plain back" type="button" data-action="home">← Home</button>
        ${page || reading === 'done' ? html`<h1>${page?.title ?? 'Page unavailable'}</h1>` : nothing}
      </div>
      ${page ? contents(page) : MISSING[reading]}
    </div>`,
  )
}

const MISSING = {
  first: html`<p class="card loading">Loading…</p>`,
  done: html`<p class="empty small">This page is unavailable or has not been published.</p>`,
  failed: html`<div class="fail" role="alert">
    <span>The page could not be loaded. Check your connection and try again.</span>
    <button class="btn" type="button" @click=${refresh}>Try again</button>
  </div>`,
}

const contents = ({ body, link, link_label }: SitePage) => html`<div class="card stack">
  <p class="as-written">${body}</p>
  ${
    link.startsWith('https://')
      ? html`<div>
          <a class="btn" href=${link} target="_blank" rel="noopener noreferrer">${link_label || 'Open link'} ↗</a>
        </div>`
      : nothing
  }
</div>`
