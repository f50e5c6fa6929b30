import { imgPaths } from '../../lib/media'
import { ms } from '../../lib/time'
import type { Person, Reply, Status, Suspension, Thread } from '../state'
import { CAT, INTERESTS } from './vocabulary'

// biome-ignore lint/suspicious/noExplicitAny: rows of every table pass through here
type Row = any

export const toThread = (row: Row): Thread => ({
  id: row.id,
  title: row.title,
  body: row.body ?? '',
  images: imgPaths(row.images),
  category: CAT[row.category]?.id ?? 'discussion',
  authorId: row.author_id,
  editedAt: row.edited_at ? ms(row.edited_at) : null,
  createdAt: ms(row.created_at),
  lastActivityAt: Math.max(ms(row.created_at), ms(row.last_activity_at)),
  pinned: Boolean(row.pinned),
  status: (row.status || 'visible') as Status,
})

export const toReply = (row: Row): Reply => ({
  id: row.id,
  threadId: row.thread_id,
  parentId: row.parent_id || null,
  body: row.body ?? '',
  images: imgPaths(row.images),
  authorId: row.author_id,
  editedAt: row.edited_at ? ms(row.edited_at) : null,
  createdAt: ms(row.created_at),
  status: (row.status || 'visible') as Status,
})

export const toPerson = (row: Row): Person => ({
  displayName: row.display_name,
  area: row.area ?? '',
  verified: row.verified === true,
  avatarPath: row.avatar_path ?? '',
  interests: Array.isArray(row.interests)
    ? row.interests.filter((one: string) => INTERESTS.includes(one))
    : [],
  joinedAt: ms(row.created_at),
  changedAt: ms(row.changed_at),
})

/** A suspension that still runs, else null. */
export function toSuspension(row: Row, now = Date.now()): Suspension | null {
  if (!row) return null
  const until = row.until ? ms(row.until) : Number.POSITIVE_INFINITY
  return until > now ? { until, reason: row.reason ?? '' } : null
}
