import { takeBack } from './data'
import { chat, type Talk } from './record'
import { keyOf, typeOf } from './rules'

// What stands in the message box and waits to be sent. An edit has a text of its own: the draft waits until it is over.

export const textOf = (talk: Talk) => talk.edit?.text ?? chat.drafts.get(keyOf(talk.thread)) ?? ''

export function write(talk: Talk, text: string): void {
  if (talk.edit) talk.edit.text = text
  else chat.drafts.set(keyOf(talk.thread), text)
}

/** Takes the chosen file away, also from where it may lie already. One that a message uses stays there. */
export function dropFile(talk: Talk): void {
  if (talk.file?.slot) takeBack(talk.file.slot.path)
  putFile(talk, null)
}

export function putFile(talk: Talk, file: File | null): void {
  talk.file = file && { file, type: typeOf(file) }
  talk.kept.clear()
  if (file) talk.kept.put(file)
}

/** The message has arrived: the box is free for the next one, unless that has been begun already. */
export function sent(talk: Talk, text: string): void {
  if (talk.edit) talk.edit = null
  else {
    dropText(keyOf(talk.thread), text)
    putFile(talk, null)
    talk.reply = null
  }
}

/** On a slow line the member may have gone, come back and written something else meanwhile. */
function dropText(key: string, text: string): void {
  if (chat.drafts.get(key)?.trim() === text) chat.drafts.delete(key)
}

/** A message whose answer was lost on the way, and which stands among the others, is not sent again. */
export function settleUnsure(talk: Talk): void {
  const key = keyOf(talk.thread)
  const letter = chat.unsure.get(key)
  if (!letter || !talk.snapshot?.messages.some(({ id }) => id === letter.id)) return
  chat.unsure.delete(key)
  putFile(talk, null)
  Object.assign(talk, { reply: null, status: '' })
  dropText(key, letter.text)
}
