import { html } from 'lit-html'
import { count } from '../../lib/text'
import { fmtDate, ms } from '../../lib/time'
import { allPages } from '../backend/backend'
import { CAT } from '../backend/vocabulary'
import type { Entry, FoundRow, Place } from '../features/feature'
import { collected } from '../features/features'
import { siteContent } from '../page/wording'
import { holdPeople, nameOf, person, profileOf } from '../people/people'
import { dailyLocked } from '../people/rights'
import { state } from '../state'
import { matching, snippet } from './find'

// What the core itself finds: pages here, and what members wrote in the database.

export interface Row extends Omit<FoundRow, 'address'> {
  /** What a tap does: the page's own attributes. */
  tap: { action?: string; cat?: string; open?: string; member?: string; address?: string }
}

export interface Found {
  /** How many there are; null until they are counted. */
  count: number | null
  rows: Row[]
}

/** At most so many rows of a kind are shown. */
export const MOST = 8

const day = (time: string) => fmtDate(ms(time), undefined, 'en-GB')

/** The places and panels that say how they are searched for. */
const searched = [...collected<Entry>('places'), ...collected<Entry>('entries')]
  .flatMap(([action, { facts }]) => {
    const { search, cat } = facts as Place
    // Posts and games are categories of one view; the front page is more than its category.
    return search ? [{ tap: cat && action !== 'home' ? { cat } : { action }, search }] : []
  })
  .sort((a, b) => (a.search[4] ?? 1000) - (b.search[4] ?? 1000))

export function findPages(words: string[]): Found {
  const found = matching(searched, ({ search: [, title, line, more] }) => `${title} ${line} ${more}`, words)
  const rows = found.map(({ tap, search: [icon, title, line] }) => ({ icon, title, line, tap }))
  const all = [...rows, ...(words.length ? townPages(words) : [])]
  return { count: all.length, rows: all.slice(0, MOST) }
}

/** What the town's editors have published: where the nurse is at night, for example. */
const townPages = (words: string[]): Row[] =>
  matching(siteContent().pages, ({ title, body }) => `${title} ${body}`, words).map(
    ({ id, title, body }) => ({
      icon: '📄',
      title,
      line: snippet(body, words),
      tap: { address: `#page-${id}` },
    }),
  )

// ---- In the database

interface Item {
  id: string
  /** Who wrote it, or who is it. */
  member_id: string
  created_at: string
  post_id: string
  title: string
  category: string
  body: string
  /** How many posts a member has published. */
  posts: number
}

const categoryOf = ({ category }: { category: string }) => CAT[category]?.name ?? 'Daily Update'

/** What members wrote, in the order in which it is shown. */
export const WRITTEN: { kind: string; name: string; rowOf: (item: Item) => Row }[] = [
  {
    kind: 'post',
    name: 'Posts',
    rowOf: (post) => ({
      icon: '📝',
      title: post.title,
      line: `${nameOf(post.member_id)} · ${categoryOf(post)} · ${day(post.created_at)}`,
      body: post.body,
      tap: { open: post.id },
    }),
  },
  {
    kind: 'comment',
    name: 'Replies',
    rowOf: (comment) => ({
      icon: '💬',
      title: `${nameOf(comment.member_id)} replied on “${comment.title}”`,
      line: day(comment.created_at),
      body: comment.body,
      tap: { open: comment.post_id },
    }),
  },
  {
    kind: 'member',
    name: 'Members',
    rowOf: ({ id, posts }) => ({
      icon: html`<img class="avatar s" src=${person(id).avatarUrl} alt="" loading="lazy" />`,
      title: nameOf(id),
      line: `${profileOf(id)?.area ? `${profileOf(id)!.area} · ` : ''}${count(posts, 'post')} · tap to see them`,
      tap: { member: id },
    }),
  },
]

/** Posts, comments and members that hold all the words; null without an answer. */
export async function findWritten(words: string[]): Promise<{ name: string; found: Found }[] | null> {
  const { data, error } = await state.sb!.rpc('tav_search', { p_words: words })
  if (error) return null
  const answer = data as unknown as Record<string, { count: number | null; rows: Item[] }> & {
    people: { id: string }[]
  }
  holdPeople(answer.people)
  return WRITTEN.map(({ kind, name, rowOf }) => {
    const { count, rows } = answer[kind]!
    return { name, found: { count, rows: rows.map(rowOf) } }
  })
}

/** How many posts, comments and members hold all the words, by the name of their kind; null without an answer. */
export async function countWritten(words: string[]): Promise<Map<string, number> | null> {
  const { data } = await state.sb!.rpc('tav_search_counts', { p_words: words })
  const counts = data as Record<string, number> | null
  return counts && new Map(WRITTEN.map(({ kind, name }) => [name, counts[kind]!]))
}

/** Everything that a member has published, newest first. */
export async function postsBy(id: string): Promise<Row[] | null> {
  const { data } = await allPages((from, to) => {
    const posts = state
      .sb!.from('threads')
      .select('id, title, category, created_at')
      .eq('author_id', id)
      .order('created_at', { ascending: false })
      .order('id')
      .range(from, to)
    return dailyLocked() ? posts.neq('category', 'discussion') : posts
  })
  return (
    data?.map((post) => ({
      icon: '📝',
      title: post.title,
      line: `${categoryOf(post)} · ${day(post.created_at)}`,
      tap: { open: post.id },
    })) ?? null
  )
}
