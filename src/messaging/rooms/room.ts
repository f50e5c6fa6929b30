import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { isMine, nameOf, obadge } from '../../core/people/people'
import { canModerate } from '../../core/people/rights'
import { face } from '../../core/people/who'
import { state } from '../../core/state'
import { fmtHere } from '../../lib/time'
import { icon } from '../../ui/icon'
import { linkify } from '../../ui/links'
import { button, membersOf, roomName } from './card'
import { chat } from './record'
import { isLocation, type Line, linesOf, type Message, mayJoin, mayPost, type Room } from './rules'
import { sendByKey, sendMessage, typed } from './send'

/** The open room: who is in it, what was said, and the line to write in. */
export const roomScreen = (room: Room) => html`
  <header id="chatHead" class="tc-head">
    <button class="icon-btn" type="button" data-action="chat-back" aria-label="Back to all groups">
      <span class="sr">←</span>${icon('back')}
    </button>
    <div>
      <b>${roomName(room)}</b>
      <small>${room.kind === 'channel' ? room.blurb || 'Open to all members' : membersOf(room)}</small>
    </div>
    ${
      isLocation(room)
        ? html`<button class="btn small" type="button" data-member-groups-room=${room.slug}>Groups</button>`
        : nothing
    }
    ${room.kind === 'legend' && room.joined ? button('chat-leave', room.id, 'Leave') : nothing}
  </header>
  <div id="chatMsgs" class="tc-msgs" tabindex="0" role="log" aria-label="Messages">${messages(room)}</div>
  <p id="chatNote" class="tc-foot" ?hidden=${chat.mutedUntil <= Date.now()}>
    A moderator has paused your chat messages until ${fmtHere(chat.mutedUntil)}. You can still read along.
  </p>
  <div id="chatJoin" class="tc-foot row-of" ?hidden=${chat.mutedUntil > Date.now() || !mayJoin(room)}>
    <p>Join <b>${room.name}</b> to post here.</p>
    ${button('chat-join', room.id, 'Join room', 'primary')}
  </div>
  <form id="chatForm" class="tc-foot tc-form" novalidate ?hidden=${!mayPost(room, chat.mutedUntil)} @submit=${sendMessage}>
    <div id="chatEmojiPicker" class="emoji" role="region" aria-label="Choose an emoji" hidden></div>
    <button
      id="chatEmojiToggle"
      class="icon-btn"
      type="button"
      aria-label="Add emoji"
      aria-controls="chatEmojiPicker"
      aria-expanded="false"
    >
      <span class="sr">☺</span>${icon('smile')}
    </button>
    <textarea
      id="chat-input"
      rows="1"
      maxlength="1000"
      aria-label="Message"
      placeholder="Write a message"
      @input=${typed}
      @keydown=${sendByKey}
    ></textarea>
    <button id="chatSend" class="icon-btn tc-send" type="submit"><span class="sr">Send</span>${icon('send')}</button>
  </form>`

function messages(room: Room) {
  const loaded = chat.loaded.get(room.slug)
  if (loaded === 'error') return notice('Messages could not load', 'Check your connection and try again.')
  if (loaded !== true) return html`<p class="loading">Loading messages…</p>`
  const lines = linesOf(chat.msgs.get(room.slug) ?? [])
  if (!lines.length) return notice('No messages yet', `Start the conversation in ${room.name}.`)
  return repeat(lines, ({ message }) => message.id, line)
}

const notice = (title: string, line: string) => html`<div class="empty small">
  <h2>${title}</h2>
  <p>${line}</p>
</div>`

function line({ message, day, continues }: Line) {
  const { id, authorId, body, createdAt } = message
  const mine = isMine(authorId)
  return html`${day ? html`<p class="tc-day">${day}</p>` : nothing}
    <article class="tc-msg ${mine ? 'own' : 'cr-other'} ${chat.active === id ? 'cr-active' : ''}">
      ${
        mine || continues
          ? nothing
          : html`${face(authorId, true)}
              <small>${nameOf(authorId)} ${obadge(authorId)}</small>`
      }
      <div class="tc-bubble" data-action="chat-select" data-id=${id}
        >${linkify(body)}<div class="tc-meta"><time>${fmtHere(createdAt, CLOCK)}</time></div></div
      >
      ${tools(message)}${chat.confirm?.id === id ? question(message) : nothing}
    </article>`
}
const CLOCK = { weekday: undefined, day: undefined, month: undefined } as const

function tools({ id, authorId }: Message) {
  const reports = state.isModerator ? (chat.reports.get(id) ?? 0) : 0
  const report = chat.myReports.has(id)
    ? html`<span class="soft">Reported</span>`
    : button('chat-report', id, 'Report')
  return html`${reports ? html`<span class="tag stop">Reported ×${reports}</span>` : nothing}
    <div class="cr-tools">
      ${reports ? button('chat-clear-reports', id, 'Dismiss report') : nothing}
      ${isMine(authorId) ? nothing : report}
      ${state.isModerator && !isMine(authorId) ? button('chat-ask-mute', id, 'Mute') : nothing}
      ${canModerate(authorId) ? button('chat-ask-delete', id, 'Delete') : nothing}
    </div>`
}

function question({ id, authorId }: Message) {
  const pause = (hours: number, label: string) =>
    html`<button class="btn small" type="button" data-action="chat-mute" data-id=${id} data-hours=${hours}>${label}</button>`
  return chat.confirm?.type === 'delete'
    ? html`<div class="notice err">
        <p>Delete this message for everyone?</p>
        <div class="actions">
          <button class="btn small" type="button" data-action="chat-cancel">Keep it</button>
          ${button('chat-delete', id, 'Delete', 'small danger')}
        </div>
      </div>`
    : html`<div class="notice">
        <p>Pause ${nameOf(authorId)}'s chat messages for:</p>
        <div class="actions">
          <button class="btn plain small" type="button" data-action="chat-cancel">Cancel</button>
          ${pause(1, '1 hour')}${pause(24, '1 day')}${pause(168, '1 week')}
        </div>
      </div>`
}
