import { explain, Refusal } from '../../core/backend/call'
import { clipWithoutNotes } from '../../lib/private-clip'
import { megabytes } from '../../lib/text'
import { shrink } from '../../ui/pictures'
import { whenTalkBegins } from '../../ui/playing'
import { actOn, askForSlot, type Letter, send, store, takeBack } from './data'
import { dropFile, putFile, sent, textOf } from './draft'
import { type Chosen, chat, type Talk } from './record'
import { keyOf, MOST_BYTES } from './rules'
import { readTalk, redrawTalk, tellOf } from './talk'
import { canRecord, startNote } from './voice'

// What the member writes, chooses and records, and how it leaves.

const NOT_SENT = 'Your message was not sent. Please try again.'

export async function sendNow(talk: Talk): Promise<void> {
  const text = textOf(talk).trim()
  const isEmpty = !text && (talk.edit || !talk.file)
  if (talk.sending || talk.note || isEmpty) return
  const stop = new AbortController()
  Object.assign(talk, { sending: { stop }, status: '' })
  redrawTalk()
  try {
    if (talk.edit) await actOn(talk.edit.message.id, 'edit', text)
    else await sendLetter(talk, text)
    sent(talk, text)
  } catch (error) {
    const isLeft = chat.talk !== talk
    talk.status = stop.signal.aborted ? '' : explain(error, isLeft ? NOT_SENT : undefined)
    // A refused file is of no use any more. On a broken line it waits for the next try.
    if (error instanceof Refusal && talk.file?.slot) {
      takeBack(talk.file.slot.path)
      talk.file = { file: talk.file.file, type: talk.file.type }
    }
  }
  const isSent = !talk.status && !stop.signal.aborted
  talk.sending = null
  if (chat.talk !== talk) {
    if (talk.status) tellOf(talk, talk.file ? `${talk.status} The file has to be chosen again.` : talk.status)
    return dropFile(talk)
  }
  // Whoever sent in vain learns it now, not after the next answer of a slow line.
  if (!isSent) redrawTalk()
  await readTalk()
  redrawTalk(!talk.status)
}

async function sendLetter(talk: Talk, text: string): Promise<void> {
  const key = keyOf(talk.thread)
  const before = chat.unsure.get(key)
  if (before) {
    // The last one got no answer. If it has arrived after all, only another text is another message.
    await readTalk()
    if (!chat.unsure.has(key) && before.text === text) return
  }
  const file = talk.file ? await upload(talk, talk.file) : undefined
  const again = before?.text === text && before.file === file
  const letter: Letter = { id: again ? before.id : crypto.randomUUID(), text, file, reply: talk.reply?.id }
  chat.unsure.set(key, letter)
  try {
    await send(talk.thread, letter)
    chat.unsure.delete(key)
  } catch (error) {
    if (error instanceof Refusal) chat.unsure.delete(key)
    throw error
  }
}

// ---- Files

export function chooseFile(talk: Talk, file: File): void {
  if (file.size > MOST_BYTES) return tellOf(talk, `Choose a file no larger than ${megabytes(MOST_BYTES)}.`)
  dropFile(talk)
  putFile(talk, file)
  Object.assign(talk, { edit: null, status: '' })
  redrawTalk()
}

/** Gives the file's id. What the last try has begun goes on from there. */
async function upload(talk: Talk, chosen: Chosen): Promise<string> {
  chosen.clean ??= await withoutPlace(chosen)
  const { clean, file } = chosen
  const type = clean.type || chosen.type
  chosen.slot ??= await askForSlot(talk.thread, file.name, type, clean.size)
  if (!chosen.stored) {
    const sending = talk.sending!
    const onProgress = (share: number) => {
      const percent = Math.round(share * 100)
      if (percent === sending.percent) return
      sending.percent = percent
      redrawTalk()
    }
    await store(chosen.slot, clean, type, { onProgress, signal: sending.stop.signal })
    chosen.stored = true
  }
  return chosen.slot.id
}

/** What a phone writes beside a picture tells where the member lives. */
async function withoutPlace({ file, type }: Chosen): Promise<Blob> {
  if (/^(audio|video)\//.test(type)) return clipWithoutNotes(file)
  if (!type.startsWith('image/') || type === 'image/gif') return file
  return shrink(file).catch((error) => {
    throw new Refusal(error.message)
  })
}

// ---- Voice notes

export function recordNote(talk: Talk): void {
  if (talk.note) {
    if (talk.note.isRecording) talk.note.stop(true)
    return
  }
  if (!canRecord()) {
    return tellOf(talk, 'Voice recording is unavailable here. Use Attach to choose an audio recording.')
  }
  talk.status = ''
  talk.note = startNote({
    changed: redrawTalk,
    ended(file, reason) {
      talk.note = null
      if (chat.talk !== talk) return
      if (file) chooseFile(talk, file)
      else if (reason) tellOf(talk, reason)
      else redrawTalk()
    },
  })
  redrawTalk()
}

// Nobody is recorded unasked: what was said before the phone rang is kept.
whenTalkBegins(() => chat.talk?.note?.stop(true))

/** Gives up what stands in the strip above the message box. While a file travels, only that ends. */
export function cancel(talk: Talk): void {
  if (talk.sending) return talk.sending.stop.abort(new Error('Stopped by the member'))
  talk.note?.stop(false)
  dropFile(talk)
  Object.assign(talk, { reply: null, edit: null })
  redrawTalk()
}
