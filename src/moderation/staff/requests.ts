import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { closeGaps } from '../../lib/text'
import { type ListingRow, type LiveRow, work } from './data'
import type { Area } from './desk'
import { listHead } from './list-head'
import { media } from './media'
import { change } from './reason'

const none = html`<p class="soft">No matching items.</p>`

/** Members who ask to host one live session. */
export const live: Area<LiveRow[]> = {
  load: () => work('live', { status: 'held' }),
  draw: (rows) => html`<section class="card stack">
    ${listHead('live')}${repeat(rows, ({ user_id }) => user_id, request)}${rows.length ? nothing : none}
  </section>`,
}

function request({ user_id, display_name, reason, minor, request_id }: LiveRow) {
  const data = { user_id, request_id: request_id ?? '' }
  const mayHost = !minor && request_id !== null && reason.length <= 120
  return html`<article class="st-row">
    <h3>${display_name}</h3>
    <p class="as-written">${reason}</p>
    <p class="soft">
      ${minor ? 'Under 18 · cannot host' : 'Review the topic and adult account. Approval is for one session.'}
    </p>
    <div class="row-of st-acts">
      ${
        mayHost
          ? change('Approve this session', 'live_review', { ...data, approve: true })
          : html`<button class="btn small" type="button" disabled>Approve this session</button>`
      }${change('Decline', 'live_review', { ...data, approve: false })}
    </div>
  </article>`
}

/** What members sell and look for. */
export const marketplace: Area<ListingRow[]> = {
  load: () => work('marketplace', { status: 'held' }),
  draw: (rows) => html`<section class="card stack">
    ${listHead('marketplace')}${repeat(rows, ({ id }) => id, listing)}${rows.length ? nothing : none}
  </section>`,
}

const listing = ({ id, title, status, seller, category, location, details, images }: ListingRow) =>
  html`<article class="st-row">
    <h3>${title} · ${status}</h3>
    <p class="soft">${seller} · ${category} · ${location}</p>
    <p class="as-written">${closeGaps(details)}</p>
    ${media(images)}
    <div class="row-of st-acts">
      ${
        status === 'hidden'
          ? change('Restore listing', 'market_status', { id, status: 'active' })
          : change('Hide listing', 'market_status', { id, status: 'hidden' })
      }
    </div>
  </article>`
