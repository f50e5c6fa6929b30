import { settle } from '../ui/settle'
import type { Change, Feature } from './feature'
import { features, type Known, onArrival } from './features'
import { dropHidden, loadAll, readAgain } from './forum'
import { render } from './frame'
import { loadMe } from './me'
import { uid } from './people'
import { state } from './state'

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

// ---- The forum: rows that changed are collected and read together

const changed = {
  threads: new Set<string>(),
  replies: new Set<string>(),
  profiles: new Set<string>(),
  likes: new Set<string>(),
}

const readChanged = settle(() => {
  if (document.hidden) return
  if (state.status === 'error') return void loadAll()
  const { threads, replies, profiles, likes } = changed
  void readAgain({ threads: [...threads], replies: [...replies], profiles: [...profiles], likes: [...likes] })
  if (threads.size || replies.size) void dropHidden()
  for (const ids of Object.values(changed)) ids.clear()
}, 300)

document.addEventListener('visibilitychange', () => {
  if (!document.hidden && Object.values(changed).some((ids) => ids.size)) readChanged()
})

const rowChanged = (table: 'threads' | 'replies' | 'profiles') => (change: Change) => {
  changed[table].add(change.new?.id ?? change.old?.id)
  readChanged()
}

function likeChanged({ eventType, new: added, old }: Change): void {
  const like = eventType === 'DELETE' ? old : added
  if (!like?.thread_id) return
  if (like.user_id === uid()) {
    // The member likes on another device too.
    const mine = new Set(state.myLikes)
    if (eventType === 'DELETE') mine.delete(like.thread_id)
    else mine.add(like.thread_id)
    state.myLikes = mine
  }
  changed.likes.add(like.thread_id)
  readChanged()
}

const FORUM = {
  threads: rowChanged('threads'),
  replies: rowChanged('replies'),
  likes: likeChanged,
  profiles: rowChanged('profiles'),
}

// ---- What moderators decide about the member

const loadMeAnew = () => loadMe().then(render)
const SAFETY = { warnings: loadMeAnew, bans: loadMeAnew }
