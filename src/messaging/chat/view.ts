import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { added } from '../../core/features/features'
import { profileComplete } from '../../core/people/rights'
import { state } from '../../core/state'
import { icon } from '../../ui/icon'
import { backButton, face } from './head'
import { chat } from './record'
import { type Filter, keyOf, listed, type Thread } from './rules'
import { searchContacts, searchThreads } from './search'
import { conversation } from './talk-view'

/** The chats of a member; others are told what they would find here. */
export function screen() {
  const isMember = profileComplete()
  // On a slow line the place shows before it is known who is here.
  const isKnown = isMember || (state.meLoaded && state.status !== 'loading')
  return html`
    <div class="tc-side">
      <div class="view-head">
        <button class="btn plain back" type="button" data-action="home" aria-label="Home: Back to homepage">← Home</button>
        <h1>Chats</h1>
      </div>
      ${isMember ? side() : isKnown ? guestSide : html`<p class="loading">Loading…</p>`}
    </div>
    <div class="tc-pane">${isMember ? pane() : isKnown ? guestPane : nothing}</div>
    ${advert()}`
}

const pane = () =>
  chat.contacts
    ? contactsScreen(chat.contacts)
    : chat.talk
      ? conversation(chat.talk)
      : chat.hasClosed
        ? again
        : welcome

const guestSide = html`
  <p>Member chats and private groups. Simply stay in touch.</p>
  <small class="tc-note">Only registered members can access conversations.</small>`

const guestPane = html`
  <div class="empty">
    <b>Stay close to your people.</b>
    <p>Send a message, share a photo or leave a voice note. Sign in to talk with your people.</p>
    <button class="btn primary" type="button" data-tc-signin>Sign in to chat</button>
    <small>Private groups stay private. Chats are not end-to-end encrypted.</small>
  </div>`

const welcome = html`
  <div class="empty">
    <b>Your people, one conversation away.</b>
    <p>Choose a conversation on the left, or tap New chat to find a member.</p>
    <small>💬 Tavro Arkelo</small>
  </div>`

const again = html`
  <div class="empty">
    <b>Stay close to your community.</b>
    <p>Choose a chat to continue.</p>
  </div>`

// ---- The list

const FILTERS: [Filter, string][] = [
  ['all', 'All'],
  ['unread', 'Unread'],
  ['group', 'Groups'],
  ['archived', 'Archived'],
]

const side = () => html`
  <div class="tc-tools">
    <button class="btn primary" type="button" data-tc="new">
      <span class="sr">＋</span>${icon('plus')}New chat
    </button>
    <button class="btn" type="button" data-member-groups-all title="Groups & invitations">Groups</button>
    ${
      'TavroCallLog' in window
        ? html`<button class="btn" type="button" data-tav-calllog title="Recent calls">📞 Calls</button>`
        : nothing
    }
  </div>
  <div class="tc-find">
    <div class="search-field">
      ${icon('search')}
      <input
        type="search"
        placeholder="Search chats"
        aria-label="Search chats"
        autocomplete="off"
        .value=${chat.search}
        @input=${searchThreads}
      />
    </div>
    <div class="tabs">${FILTERS.map(
      ([filter, label]) =>
        html`<button type="button" data-tc-filter=${filter} aria-pressed=${filter === chat.filter}>${label}</button>`,
    )}</div>
  </div>
  ${chat.loaded && chat.failure ? failure(chat.failure) : nothing}
  <div class="tc-list">${list()}</div>
  <small class="tc-note"
    >Private groups stay private. Chat requests need acceptance. Tavro chats are not end-to-end encrypted.</small
  >`

function list() {
  if (!chat.loaded)
    return chat.failure ? failure(chat.failure) : html`<p class="loading">Loading your chats…</p>`
  const threads = listed(chat.threads, chat.filter, chat.search, chat.pins)
  return threads.length ? repeat(threads, keyOf, row) : noChats()
}

const failure = (sentence: string) => html`
  <div class="fail" role="alert">
    <span>${sentence}</span>
    <button class="btn" type="button" data-tc="retry">Try again</button>
  </div>`

function row(thread: Thread) {
  const key = keyOf(thread)
  const isOpen = chat.talk !== null && key === keyOf(chat.talk.thread)
  const unread = Math.min(thread.unread, 99)
  return html`<button class="tc-row" type="button" data-tc-open=${key} aria-current=${isOpen ? 'true' : nothing}>
    ${face(thread)}
    <b>${chat.pins.has(key) ? '📌 ' : ''}${thread.name}</b>
    <small>${lineOf(thread)}</small>
    ${unread ? html`<span class="count" aria-label="${unread} unread">${unread}</span>` : nothing}
  </button>`
}

function lineOf({ status, blocked, preview }: Thread): string {
  if (status === 'invited') return '✉ Invitation · tap to review'
  if (status === 'sent') return 'Chat request sent'
  return blocked ? 'Blocked' : preview || 'Start a conversation'
}

const EMPTY: Record<Filter, string> = {
  all: 'Say hello to someone',
  unread: 'You’re all caught up',
  group: 'Your groups will appear here',
  archived: 'No archived chats',
}

const noChats = () => html`
  <div class="empty small">
    <span aria-hidden="true">💬</span>
    <b>${chat.search ? 'No matching chats' : EMPTY[chat.filter]}</b>
    <p>
      ${
        chat.search
          ? 'Try another name.'
          : 'Tap New chat to find a member, or Groups to create a private group.'
      }
    </p>
  </div>`

// ---- Looking for somebody to write to

const contactsScreen = ({ search, found, status }: NonNullable<typeof chat.contacts>) => html`
  <header class="tc-head">
    ${backButton}
    <div><b>New private chat</b></div>
  </header>
  <div class="tc-contacts">
    <input
      type="search"
      placeholder="Find a member by display name"
      aria-label="Find a member by display name"
      autocomplete="off"
      .value=${search}
      @input=${searchContacts}
    />
    <p class="soft">The member must accept your request before you can exchange messages.</p>
    <p class="status" role="status">${status}</p>
    ${
      !found
        ? html`<p class="loading">Loading members…</p>`
        : found.length
          ? html`<div class="tc-list">${repeat(found, ({ id }) => id, contact)}</div>`
          : html`<p>No matching members.</p>`
    }
  </div>`

const contact = ({ id, display_name }: { id: string; display_name: string }) => html`
  <button class="tc-row" type="button" data-tc-contact=${id}>
    ${face({ scope: 'direct', peer_id: id, name: display_name })}
    <b>${display_name}</b>
    <small>Request a private chat</small>
    <span class="glyph" aria-hidden="true"><span class="sr">＋</span>${icon('plus')}</span>
  </button>`

// ---- The town's businesses

function advert() {
  const [first] = added('adverts')
  return html`<aside class="tc-ad" aria-label="Sponsored advert">
    <span class="kicker">SPONSORED</span>
    ${first ?? html`<p>Put your business in front of the Tavro community.</p>`}
    <button class="btn plain small" type="button" data-action="advertise">Advertise here</button>
  </aside>`
}
