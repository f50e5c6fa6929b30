import { html } from 'lit-html'
import { renderPlace } from '../core/page/frame'
import { nameOf } from '../core/people/people'
import { areTaggedHere, postsTagged } from '../core/posts/forum'
import { type MemberId, state, type Thread } from '../core/state'
import { remembered } from '../lib/remembered'
import { count } from '../lib/text'
import { wanted } from '../ui/wanted'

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

/**
 * How many there are in all, although the page may hold only the newest: `found` there, or by a search through `all` of
 * them, or in the database, by their titles. Undefined until that is known.
 */
export function numberOf(tag: string, found: number, all = false, titles = `${tag} _%`): number | undefined {
  if (areTaggedHere(tag, true)) return found
  if (all || !areTaggedHere(tag)) return undefined
  const posts = postsTagged(tag)
  // Counted anew when some have come or gone; what was known shows until then.
  counts.want([titles, posts.length, posts[0]?.id].join('\n'))
  return numbers.get(titles)
}
const numbers = new Map<string, number>()
const counts = wanted(async (asked) => {
  const titles = asked.map((one) => one.split('\n')[0]!)
  const answers = await Promise.all(titles.map(countTitles))
  for (const [index, { count }] of answers.entries()) if (count !== null) numbers.set(titles[index]!, count)
  return answers.every(({ error }) => !error)
}, renderPlace)

const countTitles = (titles: string) =>
  state
    .sb!.from('threads')
    .select('id', { count: 'exact', head: true })
    .eq('status', 'visible')
    .like('title', '[%')
    .like('title', titles)

/** "12 showcases by you". */
export const countText = (number: number | undefined, thing: string, more = '') =>
  number === undefined ? 'Loading…' : `${count(number, thing)}${more}`
