import { html } from 'lit-html'
import { nameOf } from '../core/people/people'
import { areTaggedHere, FIRST_TAGGED, postsTagged } from '../core/posts/forum'
import { type MemberId, state, type Thread } from '../core/state'
import { remembered } from '../lib/remembered'
import { count } from '../lib/text'

/**
 * The posts that everybody sees, newest first, as `read` understands them. Made anew only when some post has changed. The
 * older ones come when `all` are wanted: by whoever searches, filters or reads on.
 */
export function taggedPosts<Read>(
  tag: string,
  read: (post: Thread) => Read | null,
): (all?: boolean) => Read[] {
  const all = remembered((posts: Thread[]) =>
    posts.flatMap((post) => (post.status === 'visible' && read(post)) || []),
  )
  return (withOlder) => all(postsTagged(tag, withOlder))
}

/**
 * Finds those that fit a search, in which their authors' names count too. The texts are long, and the place is drawn
 * often: they are searched again only when something has changed.
 */
export function searching<One extends { authorId: MemberId }, Search>(
  fits: (one: One, author: string, search: Search) => boolean,
) {
  const found = remembered((all: One[], search: Search, _people: typeof state.people) =>
    all.filter((one) => fits(one, nameOf(one.authorId), search)),
  )
  return (all: One[], search: Search) => found(all, search, state.people)
}

/** What stands in the place of an empty list: on a slow line the posts may still be on their way. */
export const ifNone = (tag: string, none: unknown, coming: unknown = LOADING, all = false) =>
  areTaggedHere(tag, all) ? none : coming
const LOADING = html`<p class="loading">Loading…</p>`

/** "12 showcases", or "60+ showcases" while nobody has asked for the older ones. */
export function countTagged(tag: string, found: number, thing: string): string {
  const words = count(found, thing)
  const isWhole = areTaggedHere(tag, true) || postsTagged(tag).length < FIRST_TAGGED
  return isWhole ? words : words.replace(' ', '+ ')
}
