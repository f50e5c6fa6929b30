import { explain } from '../../core/backend/call'
import { askAgain, whenTold } from '../../core/news/told'
import { renderPlace } from '../../core/page/frame'
import { drawMenus } from '../../core/page/menu'
import { uid } from '../../core/people/people'
import { profileComplete } from '../../core/people/rights'
import { state } from '../../core/state'
import { merged } from '../../ui/merged'
import { TavroNotify } from '../notify'
import { readThreads } from './data'
import { chat } from './record'
import { keyOf, newsOf, type Thread } from './rules'

// The member's conversations, kept current on every page of the site.

let ending: (() => void) | null = null

/** Begins as soon as the member has a complete profile; called again and again. */
export function followThreads(): void {
  if (!ending && profileComplete()) ending = whenTold('chat', loadThreads, 9000)
}

export function stopFollowing(): void {
  ending?.()
  ending = null
}

/** Whoever asks while it runs gets one more pass: what they have just done is in the list when this ends. */
export const loadThreads = merged(async () => {
  const me = uid()
  try {
    const threads = await readThreads()
    if (me === uid()) take(threads)
  } catch (error) {
    if (me !== uid()) return
    chat.failure = explain(error)
    askAgain('chat')
    renderPlace()
  }
})

function take(threads: Thread[]): void {
  const before = chat.threads
  const reading = state.view === 'chat' && chat.talk ? keyOf(chat.talk.thread) : null
  // What waited before the page opened is in the list; only news get a card.
  if (chat.loaded) for (const alert of newsOf(before, threads, reading)) TavroNotify.show(alert)
  const waiting = new Set(
    threads.filter(({ unread, status }) => unread || status === 'invited').map((thread) => keyOf(thread)),
  )
  // Read or answered, here or on another device: a card about it would only lie over the conversation.
  for (const key of before.map(keyOf)) if (!waiting.has(key)) TavroNotify.hide(`tc-${key}`)
  // What is before the member's eyes is as good as read.
  for (const thread of threads) if (keyOf(thread) === reading && !document.hidden) thread.unread = 0
  Object.assign(chat, { threads, loaded: true, failure: '' })
  if (JSON.stringify(before) !== JSON.stringify(threads)) dispatchEvent(new Event('tavro-chat-changed'))
  drawMenus()
  renderPlace()
}
