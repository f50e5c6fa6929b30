import { html } from 'lit-html'
import { TavroCommunity } from '../api'
import { PLACES, type Place, type PlaceName } from '../places'
import { matching } from './find'

// What can be found, each kind with its searched text and the row that shows it.

type Data = typeof TavroCommunity.searchData

export interface Row {
  icon: unknown
  title: string
  line: unknown
  /** Text below, of which the part around the first word is shown. */
  body?: string
  /** What a tap does: the page's own attributes. */
  tap: { action?: string; cat?: string; open?: string; id?: string; member?: string; event?: string }
}

/** One kind of thing that can be found. Only what is shown becomes a row. */
export interface Kind {
  name: string
  /** How many fit the words, and the rows of the first of them. */
  find(words: string[], most?: number): { count: number; rows: Row[] }
}

/** At most so many rows of a kind are shown. */
const MOST = 8

const kind = <Record extends object>(
  name: string,
  records: readonly Record[],
  textOf: (record: Record) => string,
  rowOf: (record: Record) => Row,
): Kind => ({
  name,
  find(words, most = MOST) {
    const found = words.length ? matching(records, textOf, words) : records
    return { count: found.length, rows: found.slice(0, most).map(rowOf) }
  },
})

export interface TownEvent {
  id: string
  kind: string
  title: string
  starts_at: string
  place: string | null
  details: string | null
}

export const day = (time: number) =>
  time ? new Date(time).toLocaleDateString('en-GB', { day: 'numeric', month: 'short', year: 'numeric' }) : ''

const SEARCHED: PlaceName[] = [
  'home',
  'discussion',
  'live',
  'chat',
  'calendar',
  'learn',
  'home-abroad',
  'games',
  'prize-rules',
  'shoutouts',
  'challenges',
]

interface Page {
  search: [sign: string, title: string, line: string, words: string]
  tap: Row['tap']
}

const pageAt = (name: PlaceName): Page => {
  const { search, cat }: Place = PLACES[name]
  return { search: search!, tap: cat && cat !== 'home' ? { cat } : { action: name } }
}

const ME: Page = {
  search: [
    '👤',
    'Me',
    'Your details, profile photo and prizes',
    'me profile photo account details sign in register',
  ],
  tap: { action: 'me' },
}

export const pages = kind(
  'Pages',
  [...SEARCHED.map(pageAt), ME, pageAt('advertise'), pageAt('privacy')],
  ({ search: [, ...texts] }) => texts.join(' '),
  ({ search: [icon, title, line], tap }) => ({ icon, title, line, tap }),
)

export const postRow = (post: Data['threads'][number]): Row => ({
  icon: '📝',
  title: post.title,
  line: `${post.author} · ${post.category} · ${day(post.createdAt)}`,
  body: post.body,
  tap: { open: post.id },
})

const replyRow = (reply: Data['replies'][number]): Row => ({
  icon: '💬',
  title: `${reply.author} replied on “${reply.threadTitle}”`,
  line: day(reply.createdAt),
  body: reply.body,
  tap: { open: reply.threadId },
})

const personRow = (one: Data['people'][number]): Row => ({
  icon: html`<img class="avatar s" src=${one.avatar} alt="" loading="lazy" />`,
  title: one.name,
  line: `${one.area ? `${one.area} · ` : ''}${one.posts} post${one.posts === 1 ? '' : 's'} · tap to see them`,
  tap: { member: one.id },
})

const sessionRow = (session: Data['sessions'][number]): Row => ({
  icon: session.status === 'live' ? '🔴' : '🎥',
  title: session.title,
  line: html`${session.host} · ${
    session.status === 'live'
      ? html`<b>Live now</b>`
      : session.status === 'scheduled'
        ? `Starts ${day(session.startsAt)}`
        : `${session.status} · ${day(session.startsAt)}`
  }`,
  tap: { action: 'live-open', id: session.id },
})

const eventRow = (event: TownEvent): Row => ({
  icon: '📅',
  title: event.title,
  line: `${day(Date.parse(event.starts_at))}${event.place ? ` · ${event.place}` : ''}`,
  tap: { action: 'calendar', event: event.id },
})

const roomRow = (room: Data['rooms'][number]): Row => ({
  icon: '🗨️',
  title: room.name,
  line: room.blurb || 'Chatroom',
  tap: { action: 'chat' },
})

let made: { data: Data; events: TownEvent[] | null; kinds: Kind[] } | null = null

/** Put in order once for each state of the forum, since every key asks for it. */
export function kinds(events: TownEvent[] | null): Kind[] {
  const data = TavroCommunity.searchData
  if (made?.data === data && made.events === events) return made.kinds
  const newestFirst = (a: { createdAt: number }, b: { createdAt: number }) => b.createdAt - a.createdAt
  const latestFirst = (a: { startsAt: number }, b: { startsAt: number }) => b.startsAt - a.startsAt
  const all = [
    pages,
    kind(
      'Posts',
      [...data.threads].sort(newestFirst),
      (post) => `${post.title} ${post.body} ${post.category} ${post.author}`,
      postRow,
    ),
    kind(
      'Replies',
      [...data.replies].sort(newestFirst),
      (reply) => `${reply.body} ${reply.author}`,
      replyRow,
    ),
    kind('Members', data.people, (one) => `${one.name} ${one.area}`, personRow),
    kind(
      'Live classes',
      [...data.sessions].sort(latestFirst),
      (session) => `${session.title} ${session.description} ${session.host}`,
      sessionRow,
    ),
    kind(
      'Festivals & events',
      events ?? [],
      (event) => [event.title, event.place, event.details, event.kind].join(' '),
      eventRow,
    ),
    kind('Chatrooms', data.rooms, (room) => `${room.name} ${room.blurb}`, roomRow),
  ]
  made = { data, events, kinds: all }
  return all
}
