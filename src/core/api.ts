import type { Session } from '@supabase/supabase-js'
import { expose } from '../ui/expose'
import { keep } from '../ui/storage'
import { toast } from '../ui/toast'
import type { Community } from './feature'
import { onArrival } from './features'
import { go, render, renderCats } from './frame'
import { staffAccess } from './me'
import { openMfa, openRegister, openSignIn } from './panels'
import { isMine, nameOf, person, photoUrl, uid } from './people'
import { places } from './places'
import { dailyLocked, isSiteAdminMe, profileComplete } from './rights'
import { type Client, type MemberId, type StaffAccess, type Status, state, type Thread } from './state'
import { CAT } from './vocabulary'

export const SIGNUP_TYPE_KEY = 'tavro-signup-type'

const isTagged = (post: Thread, tag: string) => post.title.toLowerCase().startsWith(tag.toLowerCase())
const CONNECT = '[Home & Abroad]'
const STUDY = '[Study help]'

/** What the core itself offers to what stands outside the page's own code. Getters answer from the data of this moment. */
const own = {
  refreshInterface: () => render(),
  /** The public address of a file in the `photos` bucket. */
  reviewMediaUrl: photoUrl,

  get staffAccess(): StaffAccess {
    return state.staff
  },
  async refreshStaffAccess(): Promise<StaffAccess> {
    const me = uid()
    const access = await staffAccess()
    if (me !== uid()) return state.staff
    state.staff = access
    renderCats()
    return access
  },
  openSecurity() {
    if (state.session) void openMfa()
  },

  get client(): Client | null {
    return state.sb
  },

  /** The next registration opens as a business account. */
  businessSignup() {
    state.preferBusinessSignup = true
    keep(SIGNUP_TYPE_KEY, 'business')
    own.signIn()
  },

  get session(): Session | null {
    return state.session
  },
  /** A complete profile: stricter than the core's own test, which asks for a public profile only. */
  isRegistered: profileComplete,

  get view() {
    return state.view
  },
  get category() {
    return state.cat
  },
  get openPostId() {
    return state.view === 'thread' ? state.open : null
  },

  get socialPeople() {
    return [...state.people].map(([id, one]) => ({ id, name: one.displayName }))
  },
  get publicMemberProfiles() {
    return [...state.people].map(([id, one]) => ({
      id,
      name: one.displayName,
      area: one.area,
      interests: [...one.interests],
      joinedAt: one.joinedAt,
      verified: one.verified,
      avatar: person(id).avatarUrl,
    }))
  },
  get socialPosts() {
    return visiblePosts().map((post) => ({
      id: post.id,
      authorId: post.authorId,
      title: post.title,
      body: post.body,
      createdAt: post.createdAt,
      author: nameOf(post.authorId),
      media: post.images.map(photoUrl),
    }))
  },

  get connectPosts() {
    return state.threads.filter((post) => isTagged(post, CONNECT)).map(connectPost)
  },
  get connectionPosts() {
    return visiblePosts()
      .filter((post) => isTagged(post, CONNECT))
      .map((post) => ({ ...connectPost(post), authorId: post.authorId }))
  },

  get isSiteModerator() {
    return isSiteAdminMe()
  },
  get isModerator() {
    return state.isOwner
  },

  get studyQuestions() {
    return state.threads
      .filter((post) => isTagged(post, STUDY))
      .map((post) => ({ id: post.id, title: post.title, body: post.body, author: nameOf(post.authorId) }))
  },

  /** Opens what a person needs to take part: sign-in, or registration for a signed-in member. */
  signIn: () => void (state.session ? openRegister() : openSignIn()),
  avatarUrl: (id: MemberId) => person(id).avatarUrl,
  toast: (message: string) => toast(message),

  get searchData() {
    return searchData()
  },
}

/** The same for features, which answer here under names of their own. */
export const TavroCommunity = own as typeof own & Community
export const answer = (more: object) =>
  Object.defineProperties(TavroCommunity, Object.getOwnPropertyDescriptors(more))
onArrival(({ community = {} }) => answer(community))
for (const { name, opener } of places) {
  if (opener) answer({ [opener]: (id?: string) => go(name, id) })
}

declare global {
  interface Window {
    TavroCommunity: typeof TavroCommunity
  }
}

expose('TavroCommunity', TavroCommunity)

const visiblePosts = () => state.threads.filter((post) => post.status === 'visible')

const connectPost = (post: Thread) => ({
  id: post.id,
  title: post.title,
  body: post.body,
  author: nameOf(post.authorId),
  createdAt: post.createdAt,
})

/** What the member may find: what others see too, one's own, and everything for moderators. */
function searchData() {
  const { threads, replies, people, isOwner, session } = state
  const sources = [threads, replies, people, isOwner, session?.user.id]
  // The search asks at every key; the same record comes back while nothing behind it changed.
  if (!found || sources.some((source, index) => source !== found!.sources[index])) {
    found = { sources, data: findable() }
  }
  return found.data
}
let found: { sources: unknown[]; data: ReturnType<typeof findable> } | null = null

function findable() {
  const locked = dailyLocked()
  const isSeen = (item: { status: Status; authorId: MemberId }) =>
    item.status === 'visible' || state.isOwner || isMine(item.authorId)
  const seen = state.threads.filter(isSeen)
  const open = new Map(
    seen.filter((post) => !locked || post.category !== 'discussion').map((post) => [post.id, post]),
  )
  const posts = new Map<MemberId, number>()
  for (const post of seen) posts.set(post.authorId, (posts.get(post.authorId) ?? 0) + 1)

  return {
    threads: [...open.values()].map((post) => ({
      id: post.id,
      title: post.title,
      body: post.body,
      category: CAT[post.category]?.name ?? 'Daily Update',
      authorId: post.authorId,
      author: nameOf(post.authorId),
      createdAt: post.createdAt,
    })),
    replies: state.replies
      .filter((reply) => open.has(reply.threadId) && isSeen(reply))
      .map((reply) => ({
        threadId: reply.threadId,
        threadTitle: open.get(reply.threadId)!.title,
        body: reply.body,
        author: nameOf(reply.authorId),
        createdAt: reply.createdAt,
      })),
    people: [...state.people].map(([id, one]) => ({
      id,
      name: one.displayName,
      area: one.area,
      // Drawn for the few that are shown.
      get avatar() {
        return person(id).avatarUrl
      },
      posts: posts.get(id) ?? 0,
    })),
  }
}
