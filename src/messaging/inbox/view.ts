import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { added } from '../../core/features/features'
import { fmtDate } from '../../lib/time'
import { attributes } from '../../ui/attributes'
import { icon } from '../../ui/icon'
import { bringUp } from '../../ui/motion'
import type { Notice } from './data'

interface Panel {
  isMember: boolean
  /** Null until they have come. */
  notices: Notice[] | null
  error: string
  close(): void
  reload(): void
  readAll(): void
  /** A notice was tapped; the place that it leads to opens by itself. */
  follow(notice: Notice): void
}

export const panelView = (panel: Panel) => html`<div class="nt-head">
    <h2>Notifications</h2>
    <button class="icon-btn" type="button" aria-label="Close notifications" @click=${panel.close}>${icon('close')}</button>
  </div>
  ${
    panel.isMember && !panel.error && panel.notices?.some((notice) => notice.unread && !notice.lead.waits)
      ? html`<button class="btn plain small nt-all" type="button" @click=${panel.readAll}>Mark all as read</button>`
      : nothing
  }
  ${content(panel)}
  <details class="nt-settings" @toggle=${showWhole}>
    <summary>Notification settings${icon('down')}</summary>
    <div id="tavNotificationSettings">${added('notice-settings')}</div>
  </details>`

/** They open at the end of the list, below what the panel shows. */
const showWhole = ({ target }: Event) => {
  const settings = target as HTMLDetailsElement
  if (settings.open) bringUp(settings, 'nearest')
}

function content({ isMember, notices, error, reload, follow }: Panel) {
  if (!isMember) {
    return html`<p>Sign in to see your live, chat and reply notifications.</p>
      <button class="btn primary" type="button" data-action="me">Sign in</button>`
  }
  if (error) {
    return html`<div class="fail" role="alert">
      <span>${error}</span>
      <button class="btn" type="button" data-activity-refresh @click=${reload}>Try again</button>
    </div>`
  }
  if (!notices) return html`<p class="loading">Loading your notifications…</p>`
  if (!notices.length) {
    return html`<p class="soft">
      No notifications yet. Alerts appear here for live sessions, new chat messages, accepted chat requests, replies,
      prize updates and moderator video approvals.
    </p>`
  }
  return html`<ul class="nt-list">
    ${repeat(
      notices,
      ({ id }) => id,
      (notice) => html`<li>${notice.lead.answers ? request(notice) : entry(notice, follow)}</li>`,
    )}
  </ul>`
}

const time = (at: number) =>
  fmtDate(at, { day: 'numeric', month: 'short', hour: '2-digit', minute: '2-digit' }, 'en-NG')

function entry(notice: Notice, follow: Panel['follow']) {
  const { icon: sign, hint, address, marks = {}, waits } = notice.lead
  const state = waits ? 'Approval pending' : notice.unread ? 'Unread' : ''
  return html`<a
    class="nt-row ${notice.unread ? 'unread' : ''}"
    href=${address!}
    data-activity-id=${notice.id}
    ${attributes(marks)}
    @click=${() => follow(notice)}
  >
    ${icon(sign)}
    <span>
      <b>${notice.title}</b>
      <small>${hint} · ${time(notice.at)}</small>
      ${state ? html`<small class="nt-state">${state}</small>` : nothing}
    </span>
  </a>`
}

const request = ({ title, lead }: Notice) => html`<div class="nt-row unread">
  ${icon(lead.icon)}
  <span>
    <b>${title}</b>
    <small>${lead.hint}</small>
    <span class="row-of"
      >${lead.answers!.map(({ label, marks }) => html`<button class="btn small" type="button" ${attributes(marks)}>${label}</button>`)}</span
    >
  </span>
</div>`
