import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { ref } from 'lit-html/directives/ref.js'
import { megabytes } from '../../lib/text'
import { icon } from '../../ui/icon'
import { chooseFile, sendNow } from './composer'
import { textOf, write } from './draft'
import type { Talk } from './record'
import { FILE_TYPES, gist, MOST_BYTES } from './rules'
import { typed } from './talk'

const EMOJIS = '😊 😂 ❤️ 👍 🙏 🎉 👏 🔥 💚 🙌 😮 😢 💪 ✅ 🌍 🏡'.split(' ')

/** The foot of a conversation: what is about to be sent, and the line to write in. */
export function composer(talk: Talk) {
  const { snapshot, sending, emoji, note } = talk
  const isOff = !snapshot?.can_send
  // The message box keeps the focus while a message leaves: a phone's keyboard would go down with it.
  const rests = isOff || Boolean(sending)
  return html`<div class="tc-foot">
    ${strip(talk)}
    <form class="tc-form" novalidate @submit=${submit(talk)}>
      <button
        class="icon-btn"
        type="button"
        data-tc="emoji"
        aria-label="Add emoji"
        aria-expanded=${emoji}
        ?disabled=${rests}
        ><span class="sr">☺</span>${icon('smile')}</button
      >
      ${
        emoji
          ? html`<div class="tc-emojis">${EMOJIS.map(
              (one) =>
                html`<button type="button" data-tc-emoji=${one} aria-label="Insert ${one}" ?disabled=${isOff}>${one}</button>`,
            )}</div>`
          : nothing
      }
      <button
        class="icon-btn"
        type="button"
        data-tc="attach"
        aria-label="Attach photo, video or file"
        ?disabled=${rests}
        ><span class="sr">＋</span>${icon('plus')}</button
      >
      <input
        type="file"
        hidden
        accept=${FILE_TYPES}
        ?disabled=${rests}
        @change=${choose(talk)}
      />
      <textarea
        rows="1"
        maxlength="4000"
        aria-label="Message"
        placeholder="Message"
        .value=${live(textOf(talk))}
        ?disabled=${isOff}
        ?readonly=${Boolean(sending)}
        @input=${input(talk)}
        @keydown=${enter}
        ${ref((box) => grow(box))}
      ></textarea>
      <button
        class="icon-btn ${note?.isRecording ? 'tc-live' : ''}"
        type="button"
        data-tc="record"
        aria-label=${note?.isRecording ? 'Stop recording' : 'Record voice note'}
        ?disabled=${rests}
        >${note?.isRecording ? html`<span class="tc-stop" aria-hidden="true"></span>` : icon('mic')}</button
      >
      <button
        class="icon-btn tc-send"
        type="submit"
        aria-label="Send message"
        ?disabled=${rests}
        @mousedown=${keepFocus}
      >
        <span class="sr">➤</span>${icon('send')}
      </button>
    </form>
    <small>Photos, videos, voice notes and files · up to ${megabytes(MOST_BYTES)} each</small>
  </div>`
}

function strip(talk: Talk) {
  const words = about(talk)
  if (!words) return nothing
  return html`<div class="tc-strip ${talk.note?.isRecording ? 'tc-live' : ''}">
    <span>${words}</span>
    ${
      talk.sending?.percent === undefined
        ? nothing
        : html`<progress max="100" .value=${talk.sending.percent} aria-label="Upload"></progress>`
    }
    <button class="icon-btn" type="button" data-tc="cancel-draft" aria-label="Cancel attachment, reply or recording">
      <span class="sr">×</span>${icon('close')}
    </button>
  </div>`
}

function about({ note, file, edit, reply }: Talk): string {
  if (note?.isRecording) return '● Recording voice note… tap Stop when finished (max 2 minutes).'
  if (note) return 'Waiting for microphone permission…'
  if (file) return `📎 ${file.file.name} · ${megabytes(file.file.size, 1)}`
  if (edit) return '✎ Editing your message'
  return reply ? `↩ ${gist(reply, 100)}` : ''
}

/** The tap would take it from the message box, and the keyboard down between two messages. */
const keepFocus = (event: Event) => event.preventDefault()

const submit = (talk: Talk) => (event: Event) => {
  event.preventDefault()
  void sendNow(talk)
}

const choose =
  (talk: Talk) =>
  ({ target }: Event) => {
    const chooser = target as HTMLInputElement
    const [file] = chooser.files ?? []
    if (file) chooseFile(talk, file)
    // So that the same file can be chosen again.
    chooser.value = ''
  }

const input =
  (talk: Talk) =>
  ({ target }: Event) => {
    const box = target as HTMLTextAreaElement
    write(talk, box.value)
    grow(box)
    if (box.value) typed(talk)
  }

/** On a phone Enter makes a new line, and the button sends. */
function enter(event: KeyboardEvent): void {
  if (event.key !== 'Enter' || event.shiftKey || event.isComposing || innerWidth < 821) return
  event.preventDefault()
  ;(event.target as HTMLTextAreaElement).form!.requestSubmit()
}

const MOST_HIGH = 120

/** The box grows with its text, up to a point. */
function grow(box?: Element): void {
  if (!(box instanceof HTMLTextAreaElement) || !box.offsetHeight) return
  box.style.height = 'auto'
  box.style.height = `${Math.min(box.scrollHeight + 2, MOST_HIGH)}px`
}
