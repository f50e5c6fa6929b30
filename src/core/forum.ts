import { merged } from '../ui/merged'
import { allPages } from './backend'
import { render, renderPlace } from './frame'
import { loadMembers } from './me'
import { repliesTo, uid } from './people'
import { toPerson, toReply, toThread } from './rows'
import { type Client, type Reply, state, type Thread } from './state'

/**
 * Reads posts, comments, likes and profiles anew. A call made while a load runs makes that load run once more,
 * and every caller waits for its end.
 */
export const loadAll = merged(readForum, render)

async function readForum(): Promise<boolean> {
  const { sb } = state
  if (!sb) return false
  if (!navigator.onLine) return failed()
  if (state.status === 'loading') await firstLook(sb).catch(() => {})

  const me = uid()
  const before = { ...state }
  const [threads, replies, people, counts, mine] = await Promise.all([
    loadThreadPages(),
    allPages((from, to) => sb.from('replies').select('*').order('created_at').order('id').range(from, to)),
    allPages((from, to) => sb.from('profiles').select('*').order('id').range(from, to)),
    sb.rpc('tav_like_counts'),
    ownLikes(sb, me),
  ])
  // Somebody else is here by now, who has asked for a reading of their own.
  if (me !== uid()) return true
  if (threads.error || replies.error || people.error || counts.error || mine.error) return failed()

  const profiles = new Map(people.data.map((row) => [row.id, toPerson(row)]))
  const likes = new Map(Object.entries(counts.data as Record<string, number>))
  state.threads = listed(threads.data.map(toThread), before.threads, state.threads, newestFirst)
  state.replies = listed(replies.data.map(toReply), before.replies, state.replies, oldestFirst)
  state.people = withChanges(profiles, before.people, state.people)
  state.likeCounts = withChanges(likes, before.likeCounts, state.likeCounts)
  state.myLikes = new Set(
    withChanges(ids(mine.data.map((row) => row.thread_id)), ids(before.myLikes), ids(state.myLikes)).keys(),
  )
  state.canNestReplies = !replies.data[0] || 'parent_id' in replies.data[0]

  await Promise.all([loadReposts(), state.view === 'members' ? loadMembers() : undefined])
  state.status = 'ready'
  return true
}

function failed(): false {
  state.status = 'error'
  return false
}

/**
 * What was read, with what has changed on the page since the reading began: its rows may have left the database
 * before the member wrote, liked or deleted.
 */
function withChanges<Value>(
  read: Map<string, Value>,
  before: Map<string, Value>,
  now: Map<string, Value>,
): Map<string, Value> {
  if (before === now) return read
  for (const id of new Set([...before.keys(), ...now.keys()])) {
    if (before.get(id) === now.get(id)) continue
    if (now.has(id)) read.set(id, now.get(id)!)
    else read.delete(id)
  }
  return read
}
/** The same for posts and comments, each once: one published between two pages moves another into both. */
function listed<Row extends { id: string }>(
  read: Row[],
  before: Row[],
  now: Row[],
  order: (a: Row, b: Row) => number,
): Row[] {
  if (before === now) return [...byId(read).values()]
  return [...withChanges(byId(read), byId(before), byId(now)).values()].sort(order)
}
const byId = <Row extends { id: string }>(rows: Row[]) => new Map(rows.map((row) => [row.id, row]))
const ids = (list: Iterable<string>) => new Map([...list].map((id) => [id, true]))

/** All posts that the member may read, newest first. */
export const loadThreadPages = () =>
  allPages(
    (from, to) =>
      state
        .sb!.from('threads')
        .select('*')
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to),
    500,
  )

const ownLikes = (sb: Client, me: string | null) =>
  me
    ? allPages((from, to) =>
        sb.from('likes').select('thread_id').eq('user_id', me).order('thread_id').range(from, to),
      )
    : Promise.resolve({ data: [] as { thread_id: string }[], error: null })

/**
 * The newest posts with their authors and likes, so that a slow line has something to read while the rest of the
 * forum travels. Comments come with the rest: under a lively post they weigh more than everything else together.
 */
async function firstLook(sb: Client): Promise<void> {
  const newest = sb.from('threads').select('*').order('created_at', { ascending: false }).order('id')
  const [recent, pinned] = await Promise.all([
    newest.limit(12),
    sb.from('threads').select('*').eq('pinned', true).limit(6),
  ])
  if (recent.error || pinned.error) return
  const rows = new Map([...recent.data, ...pinned.data].map((row) => [row.id, row]))
  const threads = [...rows.values()].map(toThread).sort(newestFirst)
  const ids = threads.map((thread) => thread.id)
  const me = uid()
  const shown = new Set([me, ...threads.map((one) => one.authorId)])
  const [people, counts, mine] = await Promise.all([
    sb
      .from('profiles')
      .select('*')
      .in(
        'id',
        [...shown].filter((id) => id !== null),
      ),
    sb.rpc('tav_like_counts', { p_posts: ids }),
    me ? sb.from('likes').select('thread_id').eq('user_id', me).in('thread_id', ids) : null,
  ])
  if (state.status !== 'loading' || people.error || me !== uid()) return

  state.threads = threads
  state.people = new Map(people.data.map((row) => [row.id, toPerson(row)]))
  state.likeCounts = new Map(Object.entries((counts.data ?? {}) as Record<string, number>))
  state.myLikes = new Set((mine?.data ?? []).map((row) => row.thread_id))
  state.canNestReplies = true
  state.status = 'ready'
  render()
}

/** The newest reposts of everybody, and which posts the member has reposted. */
export async function loadReposts(): Promise<void> {
  const { sb } = state
  if (!sb) return
  const me = uid()
  if (me !== (state.repostOwner || null)) {
    state.repostOwner = me ?? ''
    state.myReposts = new Set()
  }
  const [all, mine] = await Promise.all([
    sb
      .from('tav_post_reposts')
      .select('id, user_id, thread_id, created_at')
      .order('created_at', { ascending: false })
      .limit(100),
    me
      ? allPages((from, to) =>
          sb
            .from('tav_post_reposts')
            .select('thread_id')
            .eq('user_id', me)
            .order('thread_id')
            .range(from, to),
        )
      : null,
  ])
  if (me !== uid()) return
  if (!all.error) state.reposts = all.data
  if (mine && !mine.error) state.myReposts = new Set(mine.data.map((row) => row.thread_id))
}

const newestFirst = (a: Thread, b: Thread) => b.createdAt - a.createdAt || (a.id < b.id ? -1 : 1)
const oldestFirst = (a: Reply, b: Reply) => a.createdAt - b.createdAt || (a.id < b.id ? -1 : 1)

interface Changed {
  threads?: Iterable<string>
  replies?: Iterable<string>
  profiles?: Iterable<string>
  /** Posts whose likes changed. */
  likes?: Iterable<string>
}

/**
 * Reads single rows again and puts them in their place in the lists; rows that no longer come back are gone.
 * After an own write of one post or comment this is enough: `await readAgain({ replies: [id] })`.
 */
export async function readAgain(changed: Changed): Promise<void> {
  const { sb } = state
  if (!sb) return
  const me = uid()
  const rows = async (table: 'threads' | 'replies' | 'profiles', ids: Iterable<string> = []) => {
    const wanted = [...new Set(ids)]
    if (!wanted.length) return null
    const { data, error } = await sb.from(table).select('*').in('id', wanted)
    return error ? null : { wanted: new Set(wanted), data }
  }
  const liked = [...new Set(changed.likes ?? [])]
  const [threads, replies, people, counts] = await Promise.all([
    rows('threads', changed.threads),
    rows('replies', changed.replies),
    rows('profiles', changed.profiles),
    liked.length ? sb.rpc('tav_like_counts', { p_posts: liked }) : null,
  ])
  if (me !== uid()) return

  if (threads) {
    const others = state.threads.filter((thread) => !threads.wanted.has(thread.id))
    state.threads = [...others, ...threads.data.map(toThread)].sort(newestFirst)
  }
  if (replies) {
    const others = state.replies.filter((reply) => !replies.wanted.has(reply.id))
    state.replies = [...others, ...replies.data.map(toReply)].sort(oldestFirst)
  }
  if (people) {
    const everybody = new Map(state.people)
    for (const id of people.wanted) everybody.delete(id)
    for (const row of people.data) everybody.set(row.id, toPerson(row))
    state.people = everybody
  }
  if (counts && !counts.error) {
    const fresh = counts.data as Record<string, number>
    const all = new Map(state.likeCounts)
    for (const id of liked) all.set(id, fresh[id] ?? 0)
    state.likeCounts = all
  }

  if (threads || replies || people) render()
  else renderPlace()
}

/**
 * Takes away what the member may no longer read: of the newest posts, the open one and its comments. The change feed
 * does not tell of a row that has just been hidden from its listener.
 */
export async function dropHidden(): Promise<void> {
  const { sb } = state
  if (!sb) return
  const open = state.view === 'thread' ? state.open : null
  const posts = new Set(state.threads.slice(0, 40).map((thread) => thread.id))
  if (open) posts.add(open)
  const comments = new Set(open ? repliesTo(open).map((reply) => reply.id) : [])
  const readable = async (table: 'threads' | 'replies', column: 'id' | 'thread_id', values: string[]) => {
    const { data } = await sb.from(table).select('id').in(column, values)
    // An answer of 1000 rows may have been cut.
    return data && data.length < 1000 ? new Set(data.map((row) => row.id)) : null
  }
  const [leftPosts, leftComments] = await Promise.all([
    posts.size ? readable('threads', 'id', [...posts]) : null,
    comments.size ? readable('replies', 'thread_id', [open!]) : null,
  ])
  const isGone = (known: Set<string>, left: Set<string> | null) => (item: { id: string }) =>
    left !== null && known.has(item.id) && !left.has(item.id)
  const postGone = isGone(posts, leftPosts)
  const commentGone = isGone(comments, leftComments)
  if (state.threads.some(postGone)) state.threads = state.threads.filter((post) => !postGone(post))
  else if (!state.replies.some(commentGone)) return
  state.replies = state.replies.filter((comment) => !commentGone(comment))
  render()
}
