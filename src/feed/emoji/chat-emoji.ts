import { html } from 'lit-html'
import { byId, draw } from '../../ui/draw'
import { expose } from '../../ui/expose'
import { icon } from '../../ui/icon'
import { insert } from './insert'
import { tabThrough } from './keys'

const GROUPS = {
  Smileys:
    '😀 Grinning face, 😃 Happy face, 😊 Smiling face, 😁 Big smile, 😂 Tears of joy, 🤣 Rolling with laughter, 😍 Heart eyes, 🥰 Smiling with hearts, 😎 Cool face, 🤗 Hug, 🤔 Thinking, 😮 Surprised, 😢 Sad face, 😭 Crying, 🙏 Thank you or prayer, 🤝 Handshake',
  Hearts:
    '❤️ Red heart, 💚 Green heart, 💙 Blue heart, 💛 Yellow heart, 💜 Purple heart, 🧡 Orange heart, 🤍 White heart, 💕 Two hearts, 💖 Sparkling heart, 💯 One hundred, 👍 Thumbs up, 👏 Applause',
  Celebrate:
    '🎉 Celebration, 🎊 Confetti, 🥳 Party face, 🎂 Birthday cake, 🎁 Gift, 🏆 Trophy, ⭐ Star, ✨ Sparkles, 🔥 Fire, 💃 Dancing, 🕺 Dancing man, 🙌 Raised hands',
  Community:
    '👋 Wave, 🇳🇬 Nigeria, 🏡 Home, ⛰️ Mountain, 🌍 World, 🌿 Green leaves, ☀️ Sun, 🌧️ Rain, 📣 Announcement, 📸 Camera, 🎶 Music, ⚽ Football',
}
type Group = keyof typeof GROUPS

const NOTE = 'Choose an emoji to add it to your message.'
const FULL = 'Your message is full. Remove some text to add an emoji.'

let group: Group = 'Smileys'
let note = NOTE

const panel = () => byId('chatEmojiPicker')
const toggle = () => byId('chatEmojiToggle')
const box = () => byId<HTMLTextAreaElement>('chat-input')
const isOpen = () => panel()?.hidden === false
const mayWrite = () => byId('chatForm')?.hidden === false && box()?.disabled === false

/** The picker of a community chat room. It closes with each emoji, since a message goes out soon after. */
const TavroChatEmoji = {
  close() {
    if (!isOpen()) return
    panel()!.hidden = true
    toggle()?.setAttribute('aria-expanded', 'false')
  },
}

declare global {
  interface Window {
    TavroChatEmoji?: typeof TavroChatEmoji
  }
}

function open(): void {
  if (!panel() || !mayWrite()) return
  note = NOTE
  show()
  panel()!.hidden = false
  toggle()?.setAttribute('aria-expanded', 'true')
}

function leave(): void {
  TavroChatEmoji.close()
  toggle()?.focus()
}

function choose(emoji: string): void {
  const target = box()
  if (!target || !mayWrite()) return
  target.dataset.ceUsed = '1'
  if (insert(target, emoji)) TavroChatEmoji.close()
  else {
    note = FULL
    show()
  }
}

// A press must not take the focus out of the message.
const stay = (event: Event) => event.preventDefault()

function show(): void {
  const turn = (name: Group) => () => {
    group = name
    note = NOTE
    show()
  }
  const button = (named: string) => {
    const [emoji = '', ...words] = named.split(' ')
    const name = words.join(' ')
    return html`<button type="button" title=${name} aria-label=${name} @click=${() => choose(emoji)}>${emoji}</button>`
  }
  draw(
    panel(),
    html`<div @pointerdown=${stay} @mousedown=${stay}>
      <div class="emoji-head">
        <b>Add an emoji</b>
        <button class="icon-btn" type="button" aria-label="Close emoji picker" @click=${leave}>
          <span class="sr">×</span>${icon('close')}
        </button>
      </div>
      <div class="tabs">${(Object.keys(GROUPS) as Group[]).map(
        (name) =>
          html`<button type="button" aria-pressed=${name === group} @click=${turn(name)}>${name}</button>`,
      )}</div>
      <div class="emoji-grid six">${GROUPS[group].split(', ').map(button)}</div>
      <p class="status" role="status">${note}</p>
    </div>`,
  )
}

/** The room may be drawn long after this runs, so the page is asked at each tap. */
export function listenForChatEmoji(): void {
  document.addEventListener('click', ({ target }) => {
    if (toggle()?.contains(target as Node)) isOpen() ? TavroChatEmoji.close() : open()
    else if (isOpen() && (target as Node).isConnected && !panel()!.contains(target as Node))
      TavroChatEmoji.close()
  })
  document.addEventListener('keydown', (event) => {
    if (isOpen()) tabThrough(event, toggle()!, panel()!, leave)
    if (event.key !== 'Escape' || !isOpen()) return
    event.preventDefault()
    leave()
  })
  document.addEventListener('submit', ({ target }) => {
    if ((target as Element).id === 'chatForm') TavroChatEmoji.close()
  })
  expose('TavroChatEmoji', TavroChatEmoji)
}
