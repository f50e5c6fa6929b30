import { BOARD_LENGTH } from '../core/backend/limits'
import type { Thread } from '../core/state'
import { mentions } from '../lib/text'
import { DAY } from '../lib/time'

const ARCHIVED_AFTER = 30 * DAY

/** Daily Updates leave the current lists after thirty days. Nothing is deleted by that. */
export const archivedDailyUpdate = (post: Thread, now = Date.now()) =>
  post.category === 'discussion' && post.createdAt <= now - ARCHIVED_AFTER

/** The title that a post gets when its author gives none. It is never shown on a card. */
export const hasTitle = (post: Thread) => post.title !== 'Daily update'

export const isVisible = (post: Thread) => post.status === 'visible'

// ---- The post list

export interface Listing {
  cat: string
  sort: 'latest' | 'top' | 'unanswered' | 'archive'
  q: string
  /** Daily Updates are closed to the viewer. */
  locked: boolean
  likes: ReadonlyMap<string, number>
}

/** The posts of the list in the order in which they are shown. */
export function listedPosts(posts: Thread[], listing: Listing, now = Date.now()): Thread[] {
  const { cat, sort, q, locked, likes } = listing
  const belongs = (post: Thread) =>
    archivedDailyUpdate(post, now) === (sort === 'archive') &&
    (cat === 'all' || post.category === cat) &&
    !(locked && post.category === 'discussion') &&
    (!q || mentions([post.title, post.body], q))
  const likesOf = (post: Thread) => (sort === 'top' && likes.get(post.id)) || 0

  return posts
    .filter(belongs)
    .sort(
      (a, b) => Number(b.pinned) - Number(a.pinned) || likesOf(b) - likesOf(a) || b.createdAt - a.createdAt,
    )
}

// ---- The home board

export interface Repost {
  id: string
  user_id: string
  thread_id: string
  created_at: string
}

interface BoardItem {
  key: string
  post: Thread
  repost?: Repost
}

/**
 * What the home board shows: pinned posts, then posts and reposts by time. `withheld` tells that Daily Updates
 * were among them which the viewer may not see; older posts take their place.
 */
export function boardItems(
  posts: Thread[],
  reposts: Repost[],
  locked: boolean,
  now = Date.now(),
): { items: BoardItem[]; withheld: boolean } {
  const held = new Map(posts.map((post) => [post.id, post]))
  const timed: (BoardItem & { at: number })[] = posts
    .filter((post) => !archivedDailyUpdate(post, now))
    .map((post) => ({ key: `post-${post.id}`, post, at: post.createdAt }))
  for (const repost of reposts) {
    const post = held.get(repost.thread_id)
    if (!post || !isVisible(post)) continue
    timed.push({ key: `repost-${repost.id}`, post, repost, at: Date.parse(repost.created_at) || 0 })
  }

  const isPinned = (item: BoardItem) => Number(item.post.pinned && !item.repost)
  const all = timed.sort((a, b) => isPinned(b) - isPinned(a) || b.at - a.at)
  const newest = all.slice(0, BOARD_LENGTH)
  const isDaily = (item: BoardItem) => item.post.category === 'discussion'
  return locked
    ? { items: all.filter((item) => !isDaily(item)).slice(0, BOARD_LENGTH), withheld: newest.some(isDaily) }
    : { items: newest, withheld: false }
}

// ---- Videos behind the links of a text

type LinkedVideo = { youtube: string } | { file: string }

/** The videos that a text links to, in order. Only its first four different links are looked at. */
export function linkedVideos(text: string): LinkedVideo[] {
  const links = text.split(/\s+/).filter((word) => /^https:\/\//i.test(word))
  return [...new Set(links)].slice(0, 4).flatMap((link) => linkedVideo(link) ?? [])
}

function linkedVideo(link: string): LinkedVideo | null {
  let url: URL
  try {
    url = new URL(link)
  } catch {
    return null
  }
  if (url.username || url.password) return null
  const youtube = youtubeId(url)
  if (youtube && /^[\w-]{11}$/.test(youtube)) return { youtube }
  return /\.(mp4|webm)$/i.test(url.pathname) ? { file: url.href } : null
}

function youtubeId({ hostname, pathname, searchParams }: URL): string | null | undefined {
  if (hostname === 'youtu.be') return pathname.slice(1)
  if (!/^(www\.|m\.)?youtube\.com$/.test(hostname)) return null
  return searchParams.get('v') ?? /^\/(?:shorts|embed)\/([^/]+)/.exec(pathname)?.[1]
}

/** A text in few lines: each of its own stays one, and none is empty. */
export const closeLines = (text: string) => text.replace(/\s*\n\s*/g, '\n')

/** What a card shows of a text: links would only take the room of words there. */
export const withoutLinks = (text: string) => text.replace(/https:\/\/\S*/g, '').trim()
