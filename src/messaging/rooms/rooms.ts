import { nothing } from 'lit-html'
import type { Feature } from '../../core/features/feature'
import { go } from '../../core/page/frame'
import { hasProfile } from '../../core/people/rights'
import { state } from '../../core/state'
import { byId, draw, show } from '../../ui/draw'
import { expose } from '../../ui/expose'
import { isAtEnd, toEnd } from '../../ui/scroll'
import { settle } from '../../ui/settle'
import { renderChatAlert, unreadRoom } from './alerts'
import { colourClass } from './card'
import { toMessage } from './data'
import { home, homeTaps } from './home'
import { addMsg, dropMsg, loadChatMeta, loadRoom } from './messages'
import { chat, groupOf, loadGroups } from './record'
import { roomScreen } from './room'
import { isLocation, mayPost } from './rules'
import { writeInBox } from './send'
import { messageTaps } from './tools'
import '../../ui/talk.css'
import '../viewport'
import './rooms.css'

const refreshSoon = settle(() => void refresh(), 300)

/** The community's rooms: a home with a card for each, and the one that is open. */
export default {
  everywhere: renderChat,
  refresh,
  close() {
    const wasSeen = Boolean(byId('chatRoom')?.getClientRects().length)
    leaveRoom()
    return wasSeen
  },
  signedOut() {
    isDue = true
    draw('chatHome', nothing)
    draw('chatRoom', nothing)
  },
  news: {
    chat_messages({ eventType, new: row, old }) {
      if (eventType === 'INSERT') addMsg(toMessage(row))
      else {
        dropMsg(old.id)
        refreshSoon()
      }
      renderChat()
    },
    chat_groups: refreshSoon,
    chat_group_members: refreshSoon,
    chat_reports: refreshSoon,
    chat_mutes: refreshSoon,
  },
  newsBegin: () => chat.room && refresh(),
  taps: {
    ...homeTaps,
    ...messageTaps,
    'chat-open': (_, control) => openRoom(control.dataset.slug!),
    'chat-back': backFromRoom,
    'data-chat-alert': openChatRoomFromAlert,
  },
  links: { '#chat-': followRoomLink },
} satisfies Feature

function renderChat(): void {
  const room = hasProfile() ? groupOf(chat.room) : undefined
  document.body.classList.toggle('chat-open', state.view === 'chat' && Boolean(room))
  // It would be open again when the message box comes back.
  if (state.view !== 'chat' || !room || !mayPost(room, chat.mutedUntil)) window.TavroChatEmoji?.close()
  if (state.view !== 'chat') return
  const [homePart, roomPart] = [part('chatHome'), part('chatRoom')]
  if (hasProfile() && isDue && (isInSight() || chat.groupsLoaded === false)) void refresh()
  show(homePart, !room)
  show(roomPart, Boolean(room))
  if (!room) return draw(homePart, home())
  const follows = isAtEnd(byId('chatMsgs'), 80)
  roomPart.className = `chat ${colourClass(room)}${isLocation(room) ? ' location-chat' : ''}`
  draw(roomPart, roomScreen(room))
  if (follows) toEnd(byId('chatMsgs'))
}

/** The rooms have two parts of the chat's place. They lie behind the chats from the first moment, and never flash up. */
function part(id: string): HTMLElement {
  const known = byId(id)
  if (known) return known
  const view = byId('chatView')!
  view.classList.add('tav-chat-mounted')
  const added = Object.assign(document.createElement('div'), { id })
  view.append(added)
  return added
}

const isInSight = () => state.view === 'chat' && !byId('chatView')?.classList.contains('tav-chat-mounted')

/** What the place shows is to be read when the member sees it. */
let isDue = true

async function refresh(): Promise<void> {
  isDue = !isInSight()
  if (!isDue) await Promise.all([loadGroups(), loadChatMeta(), chat.room && loadRoom(chat.room)])
  // Their names are there for others, who ask for `chatContext`.
  else if (state.view === 'chat' && chat.groupsLoaded === false) await loadGroups()
  else return
  renderChat()
}

// ---- Opening and closing a room

export async function openRoom(slug: string): Promise<void> {
  if (!groupOf(slug)) return
  Object.assign(chat, { room: slug, confirm: null, active: null })
  if (chat.unread.delete(slug)) renderChatAlert()
  if (!isInSight()) return renderChat()
  // The Back button of phone and browser closes the room.
  if (history.state?.tavChat !== slug) history.pushState({ ...history.state, tavChat: slug }, '')
  const read = loadRoom(slug)
  renderChat()
  writeInBox()
  if (matchMedia('(min-width: 821px)').matches) byId('chat-input')?.focus({ preventScroll: true })
  await read
  renderChat()
  toEnd(byId('chatMsgs'))
}

function closeRoom(): void {
  leaveRoom()
  refreshSoon()
  renderChat()
}

function leaveRoom(): void {
  Object.assign(chat, { room: null, confirm: null, active: null })
}

function backFromRoom(): void {
  if (history.state?.tavChat === chat.room) history.back()
  else closeRoom()
}

window.addEventListener('popstate', ({ state: entry }) => {
  const there = entry?.tavChat
  if (state.view !== 'chat' || !chat.room || there === chat.room) return
  if (groupOf(there)) void openRoom(there)
  else closeRoom()
})

/** From a card, the floating button, a notice or a link: to that room, or to where something new is. */
async function openChatRoomFromAlert(slug = ''): Promise<void> {
  const wanted = slug || unreadRoom()
  go('chat')
  if (chat.groupsLoaded !== true) await loadGroups()
  if (wanted && state.view === 'chat') await openRoom(wanted)
}

function followRoomLink(slug: string): void {
  history.replaceState(history.state, '', location.pathname + location.search)
  // The member's own details come before everybody's profiles.
  if (state.myMember || hasProfile()) void openChatRoomFromAlert(slug)
}

// ---- For others

export const TavroChatRooms = { render: async () => renderChat() }

declare global {
  interface Window {
    TavroChatRooms?: typeof TavroChatRooms
  }
}

expose('TavroChatRooms', TavroChatRooms)
