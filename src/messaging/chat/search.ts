import { explain } from '../../core/backend/call'
import { renderPlace } from '../../core/page/frame'
import { latestAnswer } from '../../ui/latest'
import { findContacts, requestChat } from './data'
import { chat } from './record'
import { leaveTalk, openTalk, showAddress } from './talk'
import { loadThreads } from './threads'

// Looking through one's own chats, and for members to write to.

const typedIn = (event: Event) => (event.target as HTMLInputElement).value

export function searchThreads(event: Event): void {
  chat.search = typedIn(event)
  renderPlace()
}

export function startContacts(): void {
  leaveTalk()
  chat.contacts = { search: '', found: null, status: '' }
  showAddress()
  renderPlace()
  void find()
}

let pause: ReturnType<typeof setTimeout> | undefined

export function searchContacts(event: Event): void {
  chat.contacts!.search = typedIn(event)
  clearTimeout(pause)
  pause = setTimeout(find, 250)
}

const newest = latestAnswer(() => chat.contacts)

async function find(): Promise<void> {
  const { contacts } = chat
  if (!contacts) return
  try {
    await newest(findContacts(contacts.search), (found) => Object.assign(contacts, { found, status: '' }))
  } catch (error) {
    contacts.status = explain(error)
  }
  renderPlace()
}

/** Opens the chat with this member; a new one waits until the other side has accepted. */
export async function startChat(peer: string): Promise<string> {
  const id = await requestChat(peer)
  await loadThreads()
  const thread = chat.threads.find((one) => one.id === id)
  if (thread) await openTalk(thread)
  return id
}
