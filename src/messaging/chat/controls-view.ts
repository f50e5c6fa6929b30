import { html, nothing } from 'lit-html'
import { isMine } from '../../core/people/people'
import { isSiteAdminMe } from '../../core/people/rights'
import { searchMessages } from './controls'
import { chat, type Talk } from './record'
import { keyOf, type Thread } from './rules'

/**
 * Above the messages stands one thing at a time. What the member has opened comes first: the way to reopen a group or
 * to unblock somebody leads through the controls. Closing them brings the notice back.
 */
export function box(talk: Talk) {
  if (talk.box === 'controls') return controls(talk.thread)
  if (talk.box === 'reports') return reports(talk)
  if (talk.box === 'search') return search(talk)
  return talk.box === 'starred' ? starred : requestNotice(talk)
}

// ---- What waits for an answer

const button = (action: string, label: string, look = '') =>
  html`<button class="btn small ${look}" type="button" data-tc=${action}>${label}</button>`

function requestNotice({ thread, snapshot }: Talk) {
  const { scope, status, blocked } = thread
  if (scope === 'direct' && status === 'invited') {
    return html`<div class="notice">
      <p><b>New private chat request</b><br />Accept to exchange messages and attachments. You can decline or block instead.</p>
      <div class="actions">${button('block', 'Block')}${button('decline', 'Decline')}${button('accept', 'Accept', 'primary')}</div>
    </div>`
  }
  if (scope === 'group' && status === 'invited') {
    return html`<div class="notice">
      <span>You have a private group invitation. Review it before joining.</span>
      <button class="btn small primary" type="button" data-member-groups-all>Review invitations</button>
    </div>`
  }
  if (status !== 'joined') {
    return html`<div class="notice">${
      status === 'sent' ? 'Your request is waiting for acceptance.' : 'This chat request was declined.'
    }</div>`
  }
  if (blocked) {
    return html`<div class="notice"><span>You blocked this member.</span>${button('unblock', 'Unblock')}</div>`
  }
  if (snapshot && !snapshot.can_send)
    return html`<div class="notice">Sending is not available in this conversation.</div>`
  return nothing
}

// ---- Looking through the messages

const search = ({ search }: Talk) => html`
  <input
    type="search"
    aria-label="Search recent messages"
    placeholder="Search recent 150 messages"
    autocomplete="off"
    .value=${search}
    @input=${searchMessages}
  />`

const starred = html`<div class="notice">
  <span>Starred messages in the recent conversation.</span>${button('show-all', 'Show all')}
</div>`

// ---- Chat controls

function controls(thread: Thread) {
  const { scope, muted, archived, blocked, owner_id } = thread
  const isGroup = scope === 'group'
  const isPinned = chat.pins.has(keyOf(thread))
  return html`<div class="tc-panel">
    <b>Chat controls</b>
    <p>
      ${
        isGroup ? 'Only joined members can read this group.' : 'Only the two participants can read this chat.'
      }
      Tavro chats are not end-to-end encrypted.
    </p>
    <div class="row-of">
      ${button('pin', `${isPinned ? 'Unpin' : 'Pin'} chat on this device`)}
      ${button('starred', 'Starred messages')}
      ${button('mute', `${muted ? 'Unmute' : 'Mute'} notifications`)}
      ${button('archive', `${archived ? 'Unarchive' : 'Archive'} chat`)}
      ${
        isGroup
          ? button('manage-group', 'Members & group settings')
          : button(blocked ? 'unblock' : 'block', `${blocked ? 'Unblock' : 'Block'} member`)
      }
      ${isSiteAdminMe() || isMine(owner_id) ? button('reports', 'Review reports') : nothing}
      ${button('dismiss-details', 'Close controls')}
    </div>
  </div>`
}

const reports = ({ reports }: Talk) => html`<div class="tc-panel">
  <b>Reported messages</b>
  ${
    reports.length
      ? reports.map(
          ({ id, display_name, body, reports }) => html`<div class="tc-reported">
            <span>${display_name}: ${body} · ${reports} reports</span>
            <button class="btn small danger" type="button" data-tc-moderate-remove=${id}>Remove message</button>
          </div>`,
        )
      : html`<p>No reported messages here.</p>`
  }
  <div>${button('dismiss-details', 'Close')}</div>
</div>`
