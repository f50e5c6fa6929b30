import { copyText } from '../../ui/share'
import { actOn, prefer, readReported, takeBack } from './data'
import { dropFile } from './draft'
import { chat, type Talk, toggle } from './record'
import { keyOf, type Message, mayEdit } from './rules'
import { readTalk, redrawTalk, tellOf } from './talk'
import { loadThreads } from './threads'

// What a member does with single messages and with the conversation as a whole.

export const showBox = (talk: Talk, box: Talk['box']) => {
  Object.assign(talk, { box, search: '' })
  redrawTalk()
}

export function searchMessages({ target }: Event): void {
  chat.talk!.search = (target as HTMLInputElement).value
  redrawTalk()
}

// ---- Messages

export function openMenu(talk: Talk, message: string): void {
  if (!talk.menus.delete(message)) talk.menus.add(message)
  redrawTalk()
}

type Act = (talk: Talk, message: Message) => unknown

/** By what stands in the message's menu. Answering `false` leaves the menu open. */
const ACTS: Record<string, Act> = {
  async copy(talk, { removed_at, body }) {
    const copied = await copyText(removed_at ? 'Removed message' : body)
    tellOf(talk, copied ? 'Message copied.' : 'The message could not be copied.')
  },
  star: (_, { id }) => toggle('starred', id),
  reply: (talk, message) => void Object.assign(talk, { reply: message, edit: null }),
  edit(talk, message) {
    if (!mayEdit(message)) {
      tellOf(talk, 'Messages can be edited for 15 minutes.')
      return false
    }
    dropFile(talk)
    Object.assign(talk, { edit: { message, text: message.body }, reply: null })
  },
  async remove(_, { id, attachment }) {
    if (!confirm('Remove this message for everyone? A removed-message notice will remain.')) return false
    await actOn(id, 'remove')
    if (attachment) takeBack(attachment.path)
    await readTalk()
  },
  async report(talk, { id }) {
    await actOn(id, 'report')
    tellOf(talk, 'Message reported.')
  },
}

export async function act(talk: Talk, action: string, id: string): Promise<void> {
  const message = talk.snapshot?.messages.find((one) => one.id === id)
  const done = message && (await ACTS[action]?.(talk, message))
  if (done !== false) talk.menus.delete(id)
  redrawTalk()
  if (talk === chat.talk && (action === 'reply' || (action === 'edit' && talk.edit))) focusBox()
}

export const focusBox = () => {
  const box = document.querySelector<HTMLTextAreaElement>('#tavChatApp .tc-form textarea')
  box?.focus()
  box?.setSelectionRange(box.value.length, box.value.length)
}

export async function react(talk: Talk, message: string, emoji: string): Promise<void> {
  await actOn(message, 'react', emoji)
  talk.menus.delete(message)
  await readTalk()
}

// ---- The conversation

export async function change(talk: Talk, what: 'muted' | 'archived'): Promise<void> {
  await prefer(talk.thread, { [what]: !talk.thread[what] })
  await loadThreads()
}

export function pin({ thread }: Talk): void {
  toggle('pins', keyOf(thread))
  redrawTalk()
}

export async function review(talk: Talk): Promise<void> {
  talk.reports = await readReported(talk.thread)
  showBox(talk, 'reports')
}

export async function removeReported(talk: Talk, message: string): Promise<void> {
  if (!confirm('Remove this reported message for everyone?')) return
  await actOn(message, 'remove')
  await readTalk()
  await review(talk)
}
