import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { isMine } from '../../core/people/people'
import { fold, megabytes } from '../../lib/text'
import { dayName, fmtDate, ms } from '../../lib/time'
import { icon } from '../../ui/icon'
import { isAtEnd, toEnd } from '../../ui/scroll'
import { composer } from './composer-view'
import { box } from './controls-view'
import { playOn, save } from './files'
import { backButton, face } from './head'
import { chat, type Opened, type Talk } from './record'
import { counted, gist, isRead, type Message } from './rules'

/** The open conversation: who is in it, what waits for an answer, the messages, and the line to write in. */
export const conversation = (talk: Talk) => html`
  ${head(talk)}
  <div class="tc-box">${box(talk)}</div>
  <p class="status" role="status">${statusOf(talk)}</p>
  <div class="tc-msgs" role="log" aria-label="Messages" tabindex="0">${messages(talk)}</div>
  ${composer(talk)}`

function statusOf({ status, failure, sending, file }: Talk): string {
  // On a phone the list, which says the last of these itself, lies behind the conversation.
  if (!sending) return status || failure || chat.failure
  if (!file) return 'Sending…'
  return `Uploading attachment…${sending.percent === undefined ? '' : ` ${sending.percent}%`}`
}

// ---- Head

function head(talk: Talk) {
  const { thread, snapshot } = talk
  const { scope, name, peer_id } = thread
  const isTyping = snapshot?.receipts.some(({ typing }) => typing)
  const profile = `View ${name} profile`
  return html`<header class="tc-head">
    ${backButton}
    ${
      peer_id
        ? html`<button class="tc-face" type="button" data-member-profile=${peer_id} aria-label=${profile}>
            ${face(thread)}
          </button>`
        : html`<span class="tc-face">${face(thread)}</span>`
    }
    <div>
      ${
        peer_id
          ? html`<button class="name" type="button" data-member-profile=${peer_id} aria-label=${profile}>${name}</button>`
          : html`<b>${name}</b>`
      }
      <small>${
        isTyping
          ? 'Someone is typing…'
          : scope === 'group'
            ? 'Private group · joined members only'
            : thread.status === 'joined'
              ? 'Private member chat'
              : 'Chat request'
      }</small>
    </div>
    ${calls(talk)}
    <button class="icon-btn" type="button" data-tc="search-messages" aria-label="Search messages">
      <span class="sr">⌕</span>${icon('search')}
    </button>
    <button class="icon-btn" type="button" data-tc="details" aria-label="Chat details and controls">
      <span class="sr">⋮</span>${icon('more')}
    </button>
  </header>`
}

function calls({ thread, snapshot }: Talk) {
  const { scope, id, name, status, blocked, slug } = thread
  if (scope === 'group') {
    return slug && 'TavroRoomVoice' in window
      ? html`<button
          class="icon-btn"
          type="button"
          data-tav-roomcall=${slug}
          data-tav-roomcall-name=${name}
          aria-label="Voice call in ${name}"
          >${icon('phone')}</button
        >`
      : nothing
  }
  // Whom the other side has blocked would only open a camera in vain.
  const isClosed = status !== 'joined' || blocked || snapshot?.can_send === false
  if (isClosed || !('TavroPrivateCalls' in window)) return nothing
  return html`<button
      class="icon-btn"
      type="button"
      data-tav-call-thread=${id}
      data-tav-call-name=${name}
      data-tav-call-audio
      aria-label="Voice call ${name}"
      >${icon('phone')}</button
    >
    <button
      class="icon-btn"
      type="button"
      data-tav-call-thread=${id}
      data-tav-call-name=${name}
      aria-label="Video call ${name}"
      >${icon('video')}</button
    >`
}

// ---- Messages

function messages(talk: Talk) {
  const { snapshot, thread } = talk
  if (!snapshot) {
    if (thread.scope === 'group' && thread.status === 'invited')
      return html`<p class="tc-line">Group messages become available after you accept.</p>`
    return talk.failure
      ? html`<p class="tc-line">This conversation could not be opened. Your access may have changed.</p>`
      : html`<p class="loading">Loading messages…</p>`
  }
  const shown = snapshot.messages.filter(isShown(talk))
  if (shown.length)
    return repeat(
      shown,
      ({ id }) => id,
      (one, at) => html`${newDay(one, shown[at - 1])}${message(talk, one)}`,
    )
  // Above an open request stands what happens next.
  if (thread.status !== 'joined') return nothing
  return html`<p class="tc-line">${
    talk.search
      ? 'No matching messages in the recent conversation.'
      : talk.box === 'starred'
        ? 'No starred messages here.'
        : 'No messages yet. Say hello!'
  }</p>`
}

/** Beside the messages stands the clock alone. */
function newDay(one: Message, before?: Message) {
  const day = dayOf(one)
  return before && dayOf(before) === day ? nothing : html`<p class="tc-day">${day}</p>`
}

const dayOf = ({ created_at }: Message) => dayName(ms(created_at), undefined, 'en-GB')

function isShown({ box, search }: Talk) {
  if (box === 'starred') return ({ id }: Message) => chat.starred.has(id)
  const wanted = box === 'search' ? fold(search) : ''
  return ({ body }: Message) => fold(body).includes(wanted)
}

function message(talk: Talk, one: Message) {
  const answered = one.reply_id && talk.snapshot!.messages.find(({ id }) => id === one.reply_id)
  const opened = talk.opened.get(one.id)
  const read = isRead(one, talk.snapshot!.receipts)
  const hasMenu = talk.menus.has(one.id)
  const isStarred = chat.starred.has(one.id)
  return guard([one, answered, opened, read, hasMenu, isStarred], () => {
    const own = isMine(one.author_id)
    const name = one.display_name || 'Member'
    const quote =
      one.reply_id && !one.removed_at
        ? html`<span class="tc-quote">↩ ${gist(answered || undefined, 120)}</span>`
        : nothing
    const words = one.removed_at ? 'This message was removed' : one.body
    const meta = html`<div class="tc-meta">
      ${isStarred ? '★ ' : ''}${one.edited_at ? 'edited · ' : ''}${timeOf(one)}
      ${own && !one.removed_at ? receipt(read) : nothing}
      <button type="button" data-tc-menu=${one.id} aria-expanded=${hasMenu} aria-label="Message actions">
        <span class="sr">⌄</span>${icon('down')}
      </button>
    </div>`
    return html`<article class="tc-msg ${own ? 'own' : ''}" data-id=${one.id} aria-label="${name}, ${momentOf(one)}">
      ${own ? nothing : html`<small>${name}</small>`}
      <div class="tc-bubble">${quote}${words}${attachment(talk, one, opened)}${meta}</div>
      ${one.removed_at ? nothing : reactions(one)}${hasMenu ? menu(one, own, isStarred) : nothing}
    </article>`
  })
}

const receipt = (read: boolean) =>
  read
    ? html`<span class="tc-read" title="Read by another participant">✓✓</span>`
    : html`<span title="Sent">✓</span>`

const reactions = ({ id, reactions }: Message) =>
  reactions.length
    ? html`<div class="tc-reacts">${counted(reactions).map(
        ([emoji, count]) =>
          html`<button class="tc-react" type="button" data-tc-react=${id} data-emoji=${emoji}>${emoji} ${count}</button>`,
      )}</div>`
    : nothing

const timeOf = ({ created_at }: Message) =>
  fmtDate(ms(created_at), { hour: '2-digit', minute: '2-digit' }, 'en-GB')
const momentOf = (one: Message) => `${fmtDate(ms(one.created_at), undefined, 'en-GB')} ${timeOf(one)}`

// ---- Attachments

function attachment(talk: Talk, { id, attachment: file }: Message, opened?: Opened) {
  if (!file) return nothing
  if (!opened) {
    return html`<button class="tc-file" type="button" data-tc-file=${id}
      >📎 ${file.name} · ${megabytes(file.size, 1)}<small>Tap to open securely</small></button
    >`
  }
  const { type, url } = opened
  const player = ({ target }: Event) => playOn(talk, id, target as HTMLMediaElement)
  if (type.startsWith('image/')) {
    return html`<a class="tc-picture" href=${url} target="_blank" rel="noopener noreferrer"
      ><img src=${url} alt=${file.name} @load=${pictureCame}
    /></a>`
  }
  if (type.startsWith('audio/')) {
    return html`<audio src=${url} controls preload="metadata" aria-label=${file.name} @error=${player}></audio>`
  }
  if (type.startsWith('video/')) {
    return html`<video
      src=${url}
      controls
      playsinline
      preload="metadata"
      aria-label=${file.name}
      @error=${player}
    ></video>`
  }
  return html`<a class="btn" href=${url} download=${file.name} target="_blank" rel="noopener noreferrer" @click=${(
    event: Event,
  ) => save(talk, id, event)}>Download ${file.name}</a>`
}

/** Whoever reads the newest messages sees all of the picture. */
function pictureCame({ target }: Event): void {
  const list = (target as Element).closest<HTMLElement>('.tc-msgs')
  if (isAtEnd(list, 100 + (target as HTMLElement).offsetHeight)) toEnd(list)
}

// ---- What can be done with a message

const REACTIONS = ['👍', '❤️', '😂', '😮', '🙏', '🎉']

function menu({ id, removed_at }: Message, own: boolean, isStarred: boolean) {
  const item = (action: string, label: string) =>
    html`<button class="btn small" type="button" data-tc-msg=${action} data-id=${id}>${label}</button>`
  return html`<div class="tc-menu">
    ${
      removed_at
        ? nothing
        : html`${item('reply', 'Reply')}${REACTIONS.map(
            (emoji) =>
              html`<button
                class="tc-react"
                type="button"
                data-tc-react=${id}
                data-emoji=${emoji}
                aria-label="React with ${emoji}"
                >${emoji}</button
              >`,
          )}`
    }
    ${item('copy', 'Copy')}${item('star', isStarred ? 'Unstar' : 'Star')}
    ${own && !removed_at ? html`${item('edit', 'Edit')}${item('remove', 'Remove for everyone')}` : nothing}
    ${own ? nothing : item('report', 'Report')}
  </div>`
}
