import { explain } from '../../core/backend/call'
import { SECOND } from '../../lib/time'
import { goOnLater } from '../../ui/player'
import { addressOf } from './data'
import { chat, type Opened, type Talk } from './record'
import type { Attachment } from './rules'
import { redrawTalk, tellOf } from './talk'

// Attachments lie in a private bucket. Each look at one gets an address that is good for a minute.

const attachmentOf = (talk: Talk, message: string) =>
  talk.snapshot?.messages.find(({ id }) => id === message)?.attachment

const isMedia = (mime: string) => /^(image|audio|video)\//.test(mime)

export async function openFile(message: string): Promise<void> {
  const talk = chat.talk!
  const attachment = attachmentOf(talk, message)
  if (!attachment) return
  const opened = await open(attachment)
  if (chat.talk !== talk) return URL.revokeObjectURL(opened.url)
  talk.opened.set(message, opened)
  redrawTalk()
}

async function open({ path, mime, name }: Attachment, toSave = !isMedia(mime)): Promise<Opened> {
  const address = await addressOf(path, toSave ? name : undefined)
  if (toSave) return { type: '', url: address, at: Date.now() }
  // A picture stays on screen for longer than its address works, and opens large with a tap.
  const url = mime.startsWith('image/') ? URL.createObjectURL(await (await fetch(address)).blob()) : address
  return { type: mime, url, at: Date.now() }
}

/** The address ran out before the member pressed play or wound on: the player goes on from there with a new one. */
export async function playOn(talk: Talk, message: string, player: HTMLMediaElement): Promise<void> {
  const attachment = attachmentOf(talk, message)
  const opened = talk.opened.get(message)
  if (!attachment || !opened) return
  const isUnknown = Date.now() - opened.at < 5 * SECOND
  // Another app on it may, once the file is saved.
  if (isUnknown) tellOf(talk, 'This device cannot play the file.')
  try {
    talk.opened.set(message, await open(attachment, isUnknown))
  } catch (error) {
    return tellOf(talk, explain(error))
  }
  if (isUnknown) return redrawTalk()
  goOnLater(player)
  redrawTalk()
  // Addresses of the same second are alike, and the player would not notice.
  player.load()
}

/** A link that was shown for too long gets a new address first. It always saves and never opens as a page. */
export async function save(talk: Talk, message: string, event: Event): Promise<void> {
  const attachment = attachmentOf(talk, message)
  if (!attachment || Date.now() - talk.opened.get(message)!.at < 50 * SECOND) return
  const link = event.currentTarget as HTMLElement
  event.preventDefault()
  try {
    talk.opened.set(message, await open(attachment, true))
    redrawTalk()
    link.click()
  } catch (error) {
    tellOf(talk, explain(error))
  }
}
