import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { COLOUR_NAMES } from '../../core/backend/vocabulary'
import { isMine, nameOf } from '../../core/people/people'
import { isSiteAdminMe } from '../../core/people/rights'
import { count } from '../../lib/text'
import { DAY, fmtDate, when } from '../../lib/time'
import { icon } from '../../ui/icon'
import { chat } from './record'
import { isLocation, mayJoin, type Room } from './rules'

export const colourClass = ({ colour }: Room) => `g-${colour in COLOUR_NAMES ? colour : 'navy'}`
export const roomName = (room: Room) => (room.kind === 'channel' ? `# ${room.name}` : room.name)
export const membersOf = (room: Room) => count(room.members, 'member')

export const cards = (rooms: Room[]) =>
  html`<div class="cr-rooms">${repeat(
    rooms,
    (room) => room.id,
    (room) => card(room),
  )}</div>`

/** Location rooms are many, so their cards are small: name, members and tools. */
const card = (room: Room) => html`<article class="card cr-card ${colourClass(room)}">
  <button class="cr-open" type="button" data-action="chat-open" data-slug=${room.slug} ?disabled=${room.archived}>
    <b>${isLocation(room) ? icon('place') : nothing}${roomName(room)}</b>
    <small>
      ${room.kind === 'channel' ? 'Open to all members' : membersOf(room)}${room.lastAt ? ` · ${timeOf(room.lastAt)}` : ''}
    </small>
    ${isLocation(room) ? nothing : latest(room)}
  </button>
  ${room.kind === 'legend' ? tools(room) : nothing}
  ${chat.confirm?.type === 'retire' && chat.confirm.id === room.id ? retireQuestion(room) : nothing}
</article>`

/** From the second day on the date. */
const timeOf = (at: number) =>
  Date.now() - at < DAY ? when(at) : fmtDate(at, { day: 'numeric', month: 'short' })

const latest = (room: Room) => html`${room.blurb ? html`<span>${room.blurb}</span>` : nothing}
  <span>
    ${
      room.lastAt
        ? html`<b>${isMine(room.lastAuthor) ? 'You' : nameOf(room.lastAuthor)}</b>: ${room.lastBody}`
        : 'No messages yet. Say hello!'
    }
  </span>`

export const button = (action: string, id: string, label: string, style = 'small') =>
  html`<button class="btn ${style}" type="button" data-action=${action} data-id=${id}>${label}</button>`

const tools = (room: Room) => html`<div class="row-of">
  ${
    isLocation(room) && !room.archived
      ? html`<button class="btn small" type="button" data-member-groups-room=${room.slug}>Groups</button>`
      : nothing
  }
  ${room.archived ? html`<span class="tag stop">Retired</span>` : nothing}
  ${room.placeholder ? html`<span class="tag">Placeholder</span>` : nothing}
  ${room.joined && !room.archived ? html`<span class="tag good">✓ Joined</span>` : nothing}
  ${mayJoin(room) ? button('chat-join', room.id, 'Join') : nothing}
  ${
    isSiteAdminMe()
      ? room.archived
        ? button('chat-unretire', room.id, 'Bring back')
        : button('chat-ask-retire', room.id, 'Retire')
      : nothing
  }
</div>`

const retireQuestion = (room: Room) => html`<div class="notice err">
  <p>
    <b>Retire “${room.name}”?</b> It will be hidden from members and nobody can post in it. Its messages are kept, and you
    can bring it back. The name can never be used for a new group.
  </p>
  <div class="actions">
    <button class="btn small" type="button" data-action="chat-cancel">Keep it</button>
    ${button('chat-retire', room.id, 'Retire', 'small danger')}
  </div>
</div>`
