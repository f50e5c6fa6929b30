import { html, nothing } from 'lit-html'
import { avatar } from '../lib/initials'
import { icon } from '../ui/icon'
import { added } from './features'
import { type MemberId, type Reply, state } from './state'
import { BUCKET } from './vocabulary'

/** The signed-in member's id. */
export const uid = (): MemberId | null => state.session?.user.id ?? null

export const isMine = (id: MemberId | null | undefined) => Boolean(id) && id === uid()

export const nameOf = (id: MemberId) => state.people.get(id)?.displayName ?? 'Member'

/** The public address of a file in the `photos` bucket. */
export const photoUrl = (path: string) =>
  `${state.cfg?.supabaseUrl ?? ''}/storage/v1/object/public/${BUCKET}/${path}`

/** A member's name and picture. The picture's address ends in `#m=<id>`: a tap on it opens that member's profile. */
export function person(id: MemberId): { name: string; avatarUrl: string } {
  const name = nameOf(id)
  const path = state.people.get(id)?.avatarPath
  const picture = path ? photoUrl(path) : avatar(id, name)
  return { name, avatarUrl: /^[0-9a-f-]{36}$/i.test(id) ? `${picture}#m=${id}` : picture }
}

/** What stands behind a member's name: the verified tick, in words when `text` is true, and what features add. */
export const vbadge = (id: MemberId, text = false) =>
  html`${added('name', id, text)}${
    state.people.get(id)?.verified
      ? html`<span class="verified" title="Verified member of the Arkelo community"
        >${icon('verified')}<span class=${text ? '' : 'sr'}>Verified</span></span
      >`
      : nothing
  }`

/** The star of last month's most engaged members. */
export const obadge = (id: MemberId) =>
  state.badgeHolders.has(id)
    ? html`<span class="tag wait" title="Ọmọ Tavro: one of the 10 most engaged members last month">★ Ọmọ Tavro</span>`
    : nothing

export const likeCount = (postId: string) => state.likeCounts.get(postId) ?? 0

/** The comments of a post, oldest first. Worked out once for each loaded list, since every post card asks. */
export function repliesTo(postId: string): Reply[] {
  if (indexed !== state.replies) {
    indexed = state.replies
    byPost = new Map()
    for (const reply of state.replies) {
      const list = byPost.get(reply.threadId)
      if (list) list.push(reply)
      else byPost.set(reply.threadId, [reply])
    }
  }
  return byPost.get(postId) ?? NONE
}
const NONE: Reply[] = []
let indexed: Reply[] | null = null
let byPost = new Map<string, Reply[]>()
