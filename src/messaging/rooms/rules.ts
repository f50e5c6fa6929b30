import { dayName, MINUTE } from '../../lib/time'

/** A room of the town: a channel for everybody, or a location room that members join to write in it. */
export interface Room {
  id: string
  slug: string
  name: string
  kind: 'channel' | 'legend'
  colour: string
  blurb: string
  /** Stands in until the real room is added. */
  placeholder: boolean
  archived: boolean
  members: number
  joined: boolean
  lastBody: string
  lastAuthor: string
  /** 0 in a room where nobody has written. */
  lastAt: number
}

export interface Message {
  id: string
  /** The room's slug. */
  room: string
  body: string
  authorId: string
  createdAt: number
}

/** Drawn with a pin, and with a way to the members' groups of that place. */
export const isLocation = (room: { slug: string }) => room.slug.startsWith('area-')

export const mayJoin = (room: Room) => room.kind === 'legend' && !room.archived && !room.joined

/** Whoever a moderator has paused reads along until `mutedUntil`. */
export const mayPost = (room: Room, mutedUntil: number, now = Date.now()) =>
  mutedUntil <= now && !room.archived && (room.kind === 'channel' || room.joined)

/** So many messages of a room are kept, the newest. */
const MOST = 300

/** Two lists of a room as one, oldest first: what came by itself and what was asked for may hold the same messages. */
export function joinMessages(known: Message[], added: Message[]): Message[] {
  const all = new Map([...known, ...added].map((message) => [message.id, message]))
  return [...all.values()].sort((a, b) => a.createdAt - b.createdAt).slice(-MOST)
}

export interface Line {
  message: Message
  /** Set where a day begins. */
  day: string | null
  /** The same member wrote the message before, a moment ago: name and picture need not stand there again. */
  continues: boolean
}

export function linesOf(messages: Message[], now = Date.now()): Line[] {
  let before: Message | null = null
  return messages.map((message) => {
    const day = dayName(message.createdAt, now)
    const newDay = !before || dayName(before.createdAt, now) !== day
    const continues =
      !newDay && before!.authorId === message.authorId && message.createdAt - before!.createdAt < 5 * MINUTE
    before = message
    return { message, day: newDay ? day : null, continues }
  })
}
