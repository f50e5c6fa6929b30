import type { Dialog } from '../../ui/dialog'
import { chatDrafts } from '../drafts'
import type { Candidate, Card, Group } from './data'

export type Screen = 'list' | 'new' | 'chat' | 'manage' | 'invite' | 'members'

/** What a member is asked before it happens, and whom or what it concerns. */
export interface Question {
  type: 'leave' | 'close' | 'remove' | 'message'
  target: string
}

/** Members to invite, and the search that finds them. */
interface Picker {
  search: string
  /** Null until the answer has come. */
  found: Candidate[] | null
  /** By id, in the order in which they were chosen. */
  chosen: Map<string, string>
}

/** The open dialog, with what was begun in it. */
export interface Sheet {
  dialog: Dialog
  draw: () => void
  /** The community room whose groups are listed; null for all. */
  room: string | null
  screen: Screen
  cards: Card[] | null
  group: string | null
  snapshot: Group | null
  status: string
  /** Why the newest state does not come. */
  failure: string
  /** A change is on its way: another one waits for its end. */
  busy: boolean
  question: Question | null
  picker: Picker
  /** The next group that is made here, and the last message: named by the page, so that a lost answer makes no second. */
  nextId: string
  letter: { id: string; text: string } | null
}

/** The message box shares its text with that of the chats: a closed dialog takes nothing away. */
export const textOf = ({ group }: Pick<Sheet, 'group'>) => chatDrafts.get(`group:${group}`) ?? ''
export const write = ({ group }: Pick<Sheet, 'group'>, text: string) => chatDrafts.set(`group:${group}`, text)

export const dialog: { sheet: Sheet | null } = { sheet: null }

export const newPicker = (): Picker => ({ search: '', found: null, chosen: new Map() })

export const newSheet = (room: string | null): Omit<Sheet, 'dialog' | 'draw'> => ({
  room,
  screen: 'list',
  cards: null,
  group: null,
  snapshot: null,
  status: '',
  failure: '',
  busy: false,
  question: null,
  picker: newPicker(),
  nextId: crypto.randomUUID(),
  letter: null,
})
