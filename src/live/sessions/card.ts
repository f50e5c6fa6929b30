import { html } from 'lit-html'
import { nameOf, vbadge } from '../../core/people/people'
import { fmtDate, fmtHere } from '../../lib/time'
import type { LiveSession } from '../rules'

const STANDS: Record<LiveSession['status'], string> = {
  live: 'Live now',
  scheduled: '',
  ended: 'Recording',
  cancelled: 'Cancelled',
}

/** A session in a list: when it is, what about, and with whom. A tap opens its page. */
export const sessionCard = ({ id, title, hostId, status, startsAt }: LiveSession) => html`
  <button class="lv-card ${status}" type="button" data-action="live-open" data-id=${id}>
    <span class="lv-date">${
      status === 'live'
        ? html`<b>●</b>Live`
        : html`<b>${new Date(startsAt).getDate()}</b>${fmtDate(startsAt, { month: 'short' })}`
    }</span>
    <span>
      <b>${title}</b>
      <small>With ${nameOf(hostId)}${vbadge(hostId)} · ${STANDS[status] || fmtHere(startsAt)}</small>
    </span>
  </button>`
