import { toThread } from '../backend/rows'
import type { state, Thread } from '../state'

/** Posts as the database brings them, with everything that their cards show. */
export interface Cards {
  posts: { id: string }[]
  people: { id: string }[]
  likes: Record<string, number>
  comments: Record<string, number>
  liked: string[]
  reposted: string[]
}

/** What the page holds of posts. */
export type Held = Pick<typeof state, 'threads' | 'likeCounts' | 'commentCounts' | 'myLikes' | 'myReposts'>

/**
 * What the page holds once an answer is in its place. Posts that were `asked` for and did not come back are `gone`.
 * Whatever has changed between the question (`before`) and the answer (`now`) is newer than that.
 */
export function putInPlace(
  answer: Cards,
  before: Held,
  now: Held,
  asked: Iterable<string> = [],
): Held & { gone: string[] } {
  const fresh = mapOf(answer.posts.map(toThread))
  const postsBefore = mapOf(before.threads)
  const posts = mapOf(now.threads)
  const gone: string[] = []
  for (const id of new Set([...asked, ...fresh.keys()])) {
    if (posts.get(id) !== postsBefore.get(id)) continue
    const post = fresh.get(id)
    if (post) posts.set(id, post)
    else if (posts.delete(id)) gone.push(id)
  }

  const ids = [...fresh.keys()]
  const counts = (then: Map<string, number>, held: Map<string, number>, told: Record<string, number>) =>
    new Map([
      ...held,
      ...ids.filter((id) => held.get(id) === then.get(id)).map((id) => [id, told[id] ?? 0] as const),
    ])
  const marks = (then: Set<string>, held: Set<string>, told: string[]) => {
    const settled = new Set(ids.filter((id) => held.has(id) === then.has(id)))
    return new Set([...[...held].filter((id) => !settled.has(id)), ...told.filter((id) => settled.has(id))])
  }
  return {
    threads: [...posts.values()].sort(newestFirst),
    likeCounts: counts(before.likeCounts, now.likeCounts, answer.likes),
    commentCounts: counts(before.commentCounts, now.commentCounts, answer.comments),
    myLikes: marks(before.myLikes, now.myLikes, answer.liked),
    myReposts: marks(before.myReposts, now.myReposts, answer.reposted),
    gone,
  }
}

export const mapOf = <Row extends { id: string }>(rows: Row[]) => new Map(rows.map((row) => [row.id, row]))
export const newestFirst = (a: Thread, b: Thread) => b.createdAt - a.createdAt || (a.id < b.id ? -1 : 1)
