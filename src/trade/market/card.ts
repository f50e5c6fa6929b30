import { html, nothing } from 'lit-html'
import { cardPhoto } from '../../core/backend/public-files'
import { whatsApp } from '../../core/backend/services'
import { isMine, nameOf } from '../../core/people/people'
import { isSiteAdminMe } from '../../core/people/rights'
import { closeGaps } from '../../lib/text'
import { fmtDate, ms } from '../../lib/time'
import { linkify } from '../../ui/links'
import {
  categoryLabel,
  exportLines,
  isExport,
  type Listing,
  minimumLine,
  priceLine,
  quantityLine,
  STATUS,
  tradeTag,
} from './rules'

export const card = (listing: Listing, isShared: boolean) => html`<article
  class="card stack mk-card ${isShared ? 'mk-shared' : ''}"
  data-market-item=${listing.id}
  tabindex="-1"
>
  ${photos(listing)}
  <div class="row-of">
    <span class="tag ${listing.trade === 'buy' ? 'wait' : 'good'}">${tradeTag(listing)}</span>
    <span class="tag">${categoryLabel(listing.category)}</span>
    ${STATUS[listing.status] ? html`<span class="tag stop">${STATUS[listing.status]}</span>` : nothing}
  </div>
  <h3>${listing.title}</h3>
  <p class="mk-price">${priceLine(listing)}</p>
  <ul class="mk-facts">
    ${fact(quantityLine(listing))}${fact(minimumLine(listing))}
    ${fact(listing.international && 'International enquiries welcome')}
    ${fact(listing.condition && `Condition: ${listing.condition}`)}${fact(`📍 ${listing.location}`)}
  </ul>
  ${
    isExport(listing.category) || traderOf(listing).length > LONGEST_BESIDE
      ? html`${details(listing)}${specifications(listing)}${seller(listing)}`
      : html`<div class="fold-beside">${details(listing)}${seller(listing)}</div>`
  }
  ${buttons(listing)}
</article>`

const details = ({ details }: Listing) => html`<details>
  <summary>Item details</summary>
  <p class="as-written">${details ? linkify(details) : 'Ask the seller for more information.'}</p>
</details>`

const traderOf = ({ business_name, seller_id }: Listing) => business_name || nameOf(seller_id)
/** More letters would reach into the details that open below them. */
const LONGEST_BESIDE = 30

const seller = (listing: Listing) => html`<p class="soft">
  ${traderOf(listing)} · ${fmtDate(ms(listing.created_at), { dateStyle: 'medium' }, 'en-NG')}
</p>`

const fact = (line: string | false) => (line ? html`<li>${line}</li>` : nothing)

const photos = ({ images, title, category }: Listing) =>
  images.length
    ? html`<div>
        <div class="mk-photos" role="group" tabindex="0" aria-label="Listing photos. Scroll left or right">
          ${images.map((path, index) => cardPhoto(path, `${title} · photo ${index + 1}`))}
        </div>
        ${images.length > 1 ? html`<small class="soft">Swipe photos ↔</small>` : nothing}
      </div>`
    : html`<div class="mk-no-photo" aria-hidden="true">${category === 'cocoa' ? '🌱' : '🛍️'}</div>`

function specifications(listing: Listing) {
  const lines = exportLines(listing)
  return html`<details>
    <summary>Trade specifications</summary>
    ${
      lines.length
        ? lines.map(([name, text]) => html`<p class="as-written"><b>${name}:</b> ${closeGaps(text)}</p>`)
        : html`<p>Ask the trader for specifications.</p>`
    }
  </details>`
}

function buttons(listing: Listing) {
  const { id, seller_id, status, title, trade, phone } = listing
  const own = isMine(seller_id)
  const isActive = status === 'active'
  const change = (to: string, label: string) =>
    html`<button class="btn" type="button" data-market-status=${id} data-status=${to}>${label}</button>`
  return html`<div class="row-of mk-acts">
      ${
        isActive
          ? html`<button class="btn" type="button" data-market-share=${id} aria-label="Share ${title}">↗ Share</button>`
          : nothing
      }
      ${
        isActive && !own
          ? html`<button class="btn primary" type="button" data-market-chat=${id}>
              Chat with ${trade === 'buy' ? 'buyer' : 'seller'}
            </button>`
          : nothing
      }
      ${
        own && status !== 'hidden'
          ? html`<button class="btn" type="button" data-market-edit=${id}>Edit</button>
              ${status === 'sold' ? change('active', 'Available again') : change('sold', trade === 'buy' ? 'Found it' : 'Mark sold')}
              <button class="btn" type="button" data-market-remove=${id}>Remove listing</button>`
          : nothing
      }
    </div>
    ${isActive && !own && phone ? otherWays(phone, title) : nothing}
    ${!own && isSiteAdminMe() ? html`<div class="mod">${change('hidden', 'Hide listing (admin)')}</div>` : nothing}`
}

function otherWays(phone: string, title: string) {
  const chat = whatsApp(`Hello, I saw your Tavro listing: ${title}`, phone)
  return html`<details>
    <summary>Other contact options</summary>
    <div class="row-of">
      <a class="btn" href="tel:${phone}">Call trader</a>
      <a class="btn" href=${chat} target="_blank" rel="noopener noreferrer"
        >WhatsApp</a
      >
    </div>
  </details>`
}
