import { explain, Refusal } from '../../core/backend/call'
import { askAgain } from '../../core/news/told'
import { renderPlace, renderViews } from '../../core/page/frame'
import { isMine } from '../../core/people/people'
import { state } from '../../core/state'
import { SECOND } from '../../lib/time'
import { merged } from '../../ui/merged'
import { isAtEnd, toEnd } from '../../ui/scroll'
import { toast } from '../../ui/toast'
import { answerRequest, markSeen, readMessages } from './data'
import { dropFile, settleUnsure } from './draft'
import { chat, letGo, newTalk, type Talk } from './record'
import { keyOf, type Message, type Snapshot, type Thread, withNews } from './rules'
import { loadThreads, noteRead } from './threads'

// The open conversation. What begins here holds on to its own record: an answer that comes when another one is open, or
// another member is here, finds that its record is no longer `chat.talk`.

export async function openTalk(thread: Thread): Promise<void> {
  leaveTalk()
  const talk: Talk = newTalk(
    thread,
    merged(() => read(talk)),
  )
  Object.assign(chat, { talk, contacts: null })
  showAddress()
  renderPlace()
  focusOn('.tc-back')
  await talk.read()
}

/** Back to the list. What stands in the message box stays there for the next time. */
export function closeTalk(): void {
  const { talk } = chat
  leaveTalk()
  Object.assign(chat, { contacts: null, hasClosed: true })
  showAddress()
  renderPlace()
  if (talk) focusOn(`[data-tc-open="${keyOf(talk.thread)}"]`)
}

/** On a phone the list and the conversation take each other's place, and the focus goes with them. */
const focusOn = (control: string) =>
  document.querySelector<HTMLElement>(`#tavChatApp ${control}`)?.focus({ preventScroll: true })

/** Lets go of all that was begun in it. */
export function leaveTalk(): void {
  const { talk } = chat
  chat.talk = null
  if (!talk) return
  if (!talk.sending) dropFile(talk)
  letGo(talk)
}

export const addressOf = ({ scope, id }: Pick<Thread, 'scope' | 'id'>) => `${scope}-${id}`

/** The address names the open conversation, so that a reload comes back to it. */
export function showAddress(): void {
  if (state.view !== 'chat') return
  state.open = chat.talk && addressOf(chat.talk.thread)
  renderViews()
}

/** The list has changed: the open conversation may have another standing, or be gone. */
export function followThread(): void {
  const { talk } = chat
  if (!talk) return
  const thread = chat.threads.find((one) => keyOf(one) === keyOf(talk.thread))
  if (!thread) return closeTalk()
  const isAnswered = thread.status !== talk.thread.status
  talk.thread = thread
  // Whoever has just joined may read what is there.
  if (isAnswered) void talk.read()
}

// ---- Messages

/** Reads what has come since the last time. Whoever asks while it runs gets one more pass. */
export const readTalk = async () => chat.talk?.read()

async function read(talk: Talk): Promise<undefined> {
  // Nobody reads a group before they have joined it.
  if (talk.thread.scope === 'group' && talk.thread.status === 'invited') return
  try {
    const news = await readMessages(talk.thread, talk.snapshot?.mark)
    if (chat.talk !== talk) return
    take(talk, news)
    await tellSeen(talk)
  } catch (error) {
    if (chat.talk === talk) lose(talk, error)
  }
}

/** Above older messages stands the name that their writer has now. */
export function rename(member: string, name: string): void {
  const { snapshot } = chat.talk ?? {}
  const isOld = ({ author_id, display_name }: Message) => author_id === member && display_name !== name
  if (!snapshot?.messages.some(isOld)) return
  snapshot.mark = undefined
  void readTalk()
}

function take(talk: Talk, news: Snapshot): void {
  const isFirst = !talk.snapshot
  talk.snapshot = { ...news, messages: withNews(talk.snapshot?.messages ?? [], news.messages) }
  talk.failure = ''
  settleUnsure(talk)
  if (!news.can_send) talk.note?.stop(false)
  redrawTalk(isFirst)
  // Who stops typing says nothing more.
  if (news.receipts.some(({ typing }) => typing))
    setTimeout(() => chat.talk === talk && readTalk(), 7 * SECOND)
}

/** A broken line takes nothing away. A refusal does: the member may have been taken out of the group. */
function lose(talk: Talk, error: unknown): void {
  talk.failure = explain(error)
  if (error instanceof Refusal) {
    talk.snapshot = null
    talk.note?.stop(false)
  }
  askAgain('talk')
  renderPlace()
}

/** Names what there is to see: the latest message of the others, and that a request was accepted. */
const newsIn = ({ snapshot }: Talk) =>
  `${snapshot?.can_send} ${snapshot?.messages.findLast(({ author_id }) => !isMine(author_id))?.id}`

const seen = new WeakMap<Talk, string>()

async function tellSeen(talk: Talk): Promise<void> {
  const news = newsIn(talk)
  if (document.hidden || state.view !== 'chat' || seen.get(talk) === news) return
  noteRead(keyOf(talk.thread))
  await markSeen(talk.thread, isTyping())
  seen.set(talk, news)
}

/** Draws the conversation, and stays with the newest message if the member was there. */
export function redrawTalk(end = false): void {
  const list = () => document.querySelector<HTMLElement>('#tavChatApp .tc-msgs')
  const follow = end || isAtEnd(list())
  renderPlace()
  if (follow) toEnd(list())
}

/** Tells of something that is over, or failed: in the conversation, or where the member is by now. */
export function tellOf(talk: Talk, words: string): void {
  if (chat.talk !== talk) return toast(`${talk.thread.name}: ${words}`, 6 * SECOND)
  talk.status = words
  setTimeout(() => {
    if (talk.status !== words) return
    talk.status = ''
    redrawTalk()
  }, 8 * SECOND)
  redrawTalk()
}

// ---- Typing

let typedAt = 0
const isTyping = () => Date.now() - typedAt < 3 * SECOND

/** Tells the others, at most every three seconds. */
export function typed({ thread }: Talk): void {
  if (isTyping()) return
  typedAt = Date.now()
  markSeen(thread, true).catch(() => {})
}

// ---- Requests

export async function answer(action: 'accept' | 'decline' | 'block' | 'unblock'): Promise<void> {
  const talk = chat.talk!
  await answerRequest(talk.thread.id, action)
  talk.box = null
  await loadThreads()
  await readTalk()
}
