import { html } from 'lit-html'
import { TavroCommunity } from '../api'
import type { Entry, FoundRow } from '../feature'
import { collected } from '../features'
import { matching } from './find'

// What can be found, each kind with its searched text and the row that shows it.

type Data = typeof TavroCommunity.searchData

export interface Row extends Omit<FoundRow, 'address'> {
  /** What a tap does: the page's own attributes. */
  tap: { action?: string; open?: string; member?: string; address?: string }
}

/** One kind of thing that can be found. Only what is shown becomes a row. */
export interface Kind {
  name: string
  /** How many fit the words, and the rows of the first of them. */
  find(words: string[], most?: number): { count: number; rows: Row[] }
}

/** At most so many rows of a kind are shown. */
export const MOST = 8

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

export const day = (time: number) =>
  time ? new Date(time).toLocaleDateString('en-GB', { day: 'numeric', month: 'short', year: 'numeric' }) : ''

/** The places and panels that say how they are searched for. */
const searched = [...collected<Entry>('places'), ...collected<Entry>('entries')]
  .flatMap(([action, { facts }]) => (facts.search ? [{ action, search: facts.search }] : []))
  .sort((a, b) => (a.search[4] ?? 1000) - (b.search[4] ?? 1000))

export const pages = kind(
  'Pages',
  searched,
  ({ search: [, title, line, words] }) => `${title} ${line} ${words}`,
  ({ search: [icon, title, line], action }) => ({ icon, title, line, tap: { action } }),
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

let made: { data: Data; kinds: Kind[] } | null = null

/** Put in order once for each state of the forum, since every key asks for it. */
export function kinds(): Kind[] {
  const data = TavroCommunity.searchData
  if (made?.data === data) return made.kinds
  const newestFirst = (a: { createdAt: number }, b: { createdAt: number }) => b.createdAt - a.createdAt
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
  ]
  made = { data, kinds: all }
  return all
}
