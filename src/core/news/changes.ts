import { settle } from '../../ui/settle'
import { BOARD_LENGTH } from '../backend/limits'
import { toThread } from '../backend/rows'
import type { Change, Feature } from '../features/feature'
import { features, type Known, onArrival } from '../features/features'
import { render } from '../page/frame'
import { loadMe } from '../people/me'
import { uid } from '../people/people'
import { isTalkHere, loadAll, readAgain, readBadges, takenDown } from '../posts/forum'
import { state, type Thread } from '../state'

/**
 * Follows what others do. Each channel subscribes by itself, so a backend that lacks one feature's tables still tells
 * the rest. A change is a hint: what it names is read again under the member's own rights. `missed` reads anew what was
 * not told while the line was down.
 */
function follow(name: string, news: NonNullable<Feature['news']>, missed: () => unknown): void {
  let channel = state.sb!.channel(name)
  for (const [table, react] of Object.entries(news)) {
    // biome-ignore lint/suspicious/noExplicitAny: the client's overloads do not take a union of events
    const changed = 'postgres_changes' as any
    channel = channel.on(changed, { event: '*', schema: 'public', table }, react as never)
  }
  let joined = false
  channel.subscribe((status) => {
    if (status !== 'SUBSCRIBED') return
    // What could not load before can load now.
    if (joined || state.status === 'error') void missed()
    joined = true
  })
}

let following = false

export async function followChanges(): Promise<void> {
  // A channel that joins without the member's token hears what a visitor may hear, and nothing of warnings or reports.
  await state.sb!.realtime.setAuth()
  following = true
  follow('forum', FORUM, loadAll)
  follow('safety', SAFETY, loadMeAnew)
  for (const feature of features) for (const record of feature.records) followFeature(record, feature)
}

function followFeature({ news, refresh = () => {} }: Feature, { folder, records }: Known): void {
  if (news) follow(`${folder} ${records.length}`, news, refresh)
}
onArrival((record, feature) => {
  if (following) followFeature(record, feature)
})

// ---- The forum: rows that changed are collected and read together, as far as the page holds them

const changed = {
  threads: new Set<string>(),
  replies: new Set<string>(),
  profiles: new Set<string>(),
  counts: new Set<string>(),
  takenDown: new Set<string>(),
}

const readChanged = settle(() => {
  if (document.hidden) return
  if (state.status === 'error') return void loadAll()
  const { takenDown: gone, ...others } = Object.fromEntries(
    Object.entries(changed).map(([kind, ids]) => [kind, [...ids]]),
  )
  for (const ids of Object.values(changed)) ids.clear()
  if (Object.values(others).some((ids) => ids.length)) void readAgain(others)
  if (gone!.length) takenDown(gone!)
}, 300)

document.addEventListener('visibilitychange', () => {
  if (!document.hidden && Object.values(changed).some((ids) => ids.size)) readChanged()
})

function read(kind: keyof typeof changed, id: string): void {
  changed[kind].add(id)
  readChanged()
}

const heldPost = (id: string) => state.threads.find((post) => post.id === id)

const FORUM: NonNullable<Feature['news']> = {
  threads({ eventType, new: row, old }: Change) {
    const id = eventType === 'DELETE' ? old.id : row.id
    const post = heldPost(id)
    // Every comment moves its post, which shows nothing of that.
    if (
      post ? eventType === 'DELETE' || hasChanged(post, toThread(row)) : row && belongsOnBoard(toThread(row))
    ) {
      read('threads', id)
    }
  },
  replies({ eventType, new: row, old }: Change) {
    const id = eventType === 'DELETE' ? old.id : row.id
    const isHere = state.replies.some((reply) => reply.id === id)
    if (eventType === 'DELETE') return isHere && read('replies', id)
    // A moderator reads what waits for one, wherever it stands.
    if (isHere || isTalkHere(row.thread_id) || (state.isOwner && row.status === 'held')) read('replies', id)
    if (heldPost(row.thread_id)) read('counts', row.thread_id)
  },
  likes({ eventType, new: added, old }: Change) {
    const isGone = eventType === 'DELETE'
    const { thread_id: id, user_id: by } = isGone ? old : added
    if (!heldPost(id)) return
    // The member likes on another device too. Of a like that was taken back nobody hears whose it was.
    if (!isGone && by === uid()) state.myLikes = new Set(state.myLikes).add(id)
    read(isGone && state.myLikes.has(id) ? 'threads' : 'counts', id)
  },
  profiles({ new: row, old }: Change) {
    const id = row?.id ?? old.id
    if (state.people.has(id) || id === uid()) read('profiles', id)
  },
  tav_post_reposts({ eventType, new: row, old }: Change) {
    const repost = eventType === 'DELETE' ? state.reposts.find((one) => one.id === old.id) : row
    if (!repost) return
    state.reposts = state.reposts.filter((one) => one.id !== repost.id)
    if (eventType !== 'DELETE') state.reposts = [repost, ...state.reposts]
    read('threads', repost.thread_id)
  },
  badges: settle(() => void readBadges(), 400),
  tav_taken_down({ new: row, old }: Change) {
    const id = row?.post_id ?? old.post_id
    if (heldPost(id)) read('takenDown', id)
  },
}

const hasChanged = (post: Thread, now: Thread) =>
  (['title', 'body', 'status', 'pinned', 'editedAt'] as const).some((part) => post[part] !== now[part])

/** A new post, or one that was approved or pinned just now. */
const belongsOnBoard = ({ createdAt, pinned }: Thread) =>
  pinned || createdAt > (state.threads[BOARD_LENGTH - 1]?.createdAt ?? 0)

// ---- What moderators decide about the member

const loadMeAnew = () => loadMe().then(render)
const SAFETY = { warnings: loadMeAnew, bans: loadMeAnew }
