import { html } from 'lit-html'
import { areTaggedHere, postsTagged } from '../core/forum'
import type { Thread } from '../core/state'
import { remembered } from '../lib/remembered'

/** The posts that everybody sees, newest first, as `read` understands them. Made anew only when some post has changed. */
export function taggedPosts<Read>(tag: string, read: (post: Thread) => Read | null): () => Read[] {
  const all = remembered((posts: Thread[]) =>
    posts.flatMap((post) => (post.status === 'visible' && read(post)) || []),
  )
  return () => all(postsTagged(tag))
}

/** What stands in the place of an empty list: on a slow line the posts may still be on their way. */
export const ifNone = (tag: string, none: unknown, coming: unknown = LOADING) =>
  areTaggedHere(tag) ? none : coming
const LOADING = html`<p class="loading">Loading…</p>`
