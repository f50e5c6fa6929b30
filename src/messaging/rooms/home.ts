import { html, nothing } from 'lit-html'
import type { Feature } from '../../core/features/feature'
import { added } from '../../core/features/features'
import { render } from '../../core/page/frame'
import { hasProfile, isSiteAdminMe } from '../../core/people/rights'
import { state } from '../../core/state'
import { byId } from '../../ui/draw'
import { during } from '../../ui/during'
import { toast } from '../../ui/toast'
import { adminTools, setRetired } from './admin'
import { cards } from './card'
import { join, leave } from './data'
import { ask, chat } from './record'

/** The rooms as cards, and what site admins do with them. */
export const home = () => html`<div class="stack">
  <div class="view-head">
    <h1>Chatroom</h1>
    <p>
      Location rooms welcome registered members. Member-created groups are private: only joined group members can view
      their contents.
    </p>
  </div>
  ${added('notice-settings', 'tavPushChat')}
  <div id="chatHomeBody" class="stack">${body()}</div>
  <p class="soft">
    Be respectful. Moderators can remove messages and pause members who break the house rules. Use <b>Report</b> on any
    message that worries you.
  </p>
</div>`

function body() {
  if (!hasProfile()) return gate()
  if (chat.groupsLoaded === false && !chat.groups.length)
    return html`<p class="loading">Loading the chat…</p>`
  if (typeof chat.groupsLoaded === 'string') {
    return notice('The chat groups could not load', chat.groupsLoaded)
  }
  const open = chat.groups.filter((room) => !room.archived)
  const channels = open.filter((room) => room.kind === 'channel')
  const places = open.filter((room) => room.kind === 'legend')
  return html`
    <section class="card stack">
      <h2>Your circles, within your community</h2>
      <p>Create a group in your location room, invite members and chat together.</p>
      <div><button class="btn" type="button" data-member-groups-all>My groups &amp; invitations</button></div>
    </section>
    ${channels.length ? html`<h2>Channels</h2>${cards(channels)}` : nothing}
    ${
      places.length
        ? html`<section class="card">
              <p class="kicker">TAVRO · OUR COMMUNITIES</p>
              <h2>Your area. Your people.</h2>
              <p>
                Choose your location, join its room and start a conversation. Every registered member can read and join
                these rooms.
              </p>
            </section>
            <h2>Location rooms</h2>
            ${cards(places)}
            <p class="soft">
              Join a room to send messages. Be respectful, protect personal information and keep the conversation
              welcoming.
            </p>`
        : nothing
    }
    ${open.length ? nothing : notice('No chat channels', 'There are no active channels or groups.')}
    ${isSiteAdminMe() ? adminTools() : nothing}`
}

const notice = (title: string, line: string) => html`<div class="empty">
  <h2>${title}</h2>
  <p>${line}</p>
</div>`

const gate = () => html`<div class="empty">
  <h2>Chat is for registered members</h2>
  <p>${state.session ? 'Register' : 'Sign in and register'} to read and join the conversation.</p>
  <button class="btn primary" type="button" data-action=${state.session ? 'me' : 'sign-in'}>
    ${state.session ? 'Register' : 'Sign in'}
  </button>
</div>`

export const homeTaps: Feature['taps'] = {
  'chat-join': joinRoom,
  'chat-leave': leaveRoom,
  'chat-ask-retire': (id) => ask('retire', id),
  'chat-cancel': () => ask(),
  'chat-retire': (id) => setRetired(id, true),
  'chat-unretire': (id) => setRetired(id, false),
}

const byRoomId = (id: string) => chat.groups.find((room) => room.id === id)

async function joinRoom(id: string, control: HTMLElement): Promise<void> {
  const room = byRoomId(id)
  if (!room) return
  const { error } = await during(control, join(id))
  const wasIn = error?.code === '23505'
  if (error && !wasIn) return toast('You could not join this group. Try again.')
  room.joined = true
  if (!wasIn) room.members += 1
  render()
  if (chat.room === room.slug) byId('chat-input')?.focus({ preventScroll: true })
  else toast(`You joined ${room.name}.`)
}

async function leaveRoom(id: string, control: HTMLElement): Promise<void> {
  const room = byRoomId(id)
  if (!room) return
  const { error } = await during(control, leave(id))
  if (error) return toast('You could not leave this group. Try again.')
  Object.assign(room, { joined: false, members: Math.max(0, room.members - 1) })
  render()
  toast(`You left ${room.name}. You can still read it.`)
}
