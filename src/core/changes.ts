import { settle } from '../ui/settle'
import { dropHidden, loadAll, readAgain } from './forum'
import { render, renderCats } from './frame'
import { loadMe, loadMembers } from './me'
import { parts } from './parts'
import { uid } from './people'
import { state } from './state'

interface Change {
  eventType: 'INSERT' | 'UPDATE' | 'DELETE'
  // biome-ignore lint/suspicious/noExplicitAny: rows of every table pass through here
  new: any
  // biome-ignore lint/suspicious/noExplicitAny: a delete tells the key alone
  old: any
}

type Listener = [table: string, event: '*' | 'INSERT' | 'DELETE', react: (change: Change) => void]

/**
 * Follows what others do. Each channel subscribes by itself, so a backend that lacks one feature's tables
 * still tells the rest. A change is a hint: what it names is read again under the member's own rights.
 */
export async function followChanges(): Promise<void> {
  // A channel that joins without the member's token hears what a visitor may hear, and nothing of warnings or reports.
  await state.sb!.realtime.setAuth()
  for (const [name, listeners] of Object.entries(CHANNELS)) {
    let channel = state.sb!.channel(name)
    for (const [table, event, react] of listeners) {
      // biome-ignore lint/suspicious/noExplicitAny: the client's overloads do not take a union of events
      channel = channel.on('postgres_changes' as any, { event, schema: 'public', table }, react as any)
    }
    let joined = false
    channel.subscribe((status) => {
      if (status !== 'SUBSCRIBED') return
      // What happened while the line was down was not told, and what could not load then can load now.
      const late = joined || state.status === 'error'
      if (late && name === 'forum') void loadAll()
      if (late && name === 'safety') void loadMe().then(render)
      joined = true
    })
  }
}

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

// ---- The other features reload by their own loaders

const reloadChallenges = settle(() => void parts.loadChallenges?.().then(render), 400)
const reloadEntries = settle(() => void parts.loadChEntries?.().then(() => parts.renderChallenge?.()), 400)
const reloadLive = settle(() => void parts.loadExtras?.(), 300)

const sessionChat = ({ eventType, new: added, old }: Change) =>
  parts.sessionChatChanged?.(eventType === 'DELETE' ? undefined : (added ?? old)?.session_id)

async function chatRulesChanged(): Promise<void> {
  await parts.loadChatMeta?.()
  parts.renderChat?.()
  if (state.view === 'members') {
    await loadMembers()
    parts.renderMembers?.()
  }
}

const CHANNELS: Record<string, Listener[]> = {
  forum: [
    ['threads', 'INSERT', (change) => parts.dailyAlert?.(change.new)],
    ['threads', '*', rowChanged('threads')],
    ['replies', '*', rowChanged('replies')],
    ['likes', '*', likeChanged],
    ['profiles', '*', rowChanged('profiles')],
  ],
  challenges: [
    [
      'member_notices',
      '*',
      () =>
        void parts.loadPrizes?.().then(() => {
          parts.renderNotice?.()
          parts.renderRegPrizes?.()
        }),
    ],
    ['prize_settings', '*', () => void parts.loadPrizes?.().then(render)],
    ['challenges', '*', reloadChallenges],
    ['challenge_entries', '*', () => state.view === 'challenge' && reloadEntries()],
  ],
  chat: [
    ['chat_messages', 'INSERT', (change) => parts.chatMessageAdded?.(change.new)],
    ['chat_messages', 'DELETE', (change) => parts.chatMessageGone?.(change.old.id)],
    ['chat_groups', '*', () => parts.refreshGroups?.()],
    ['chat_group_members', '*', () => parts.refreshGroups?.()],
    ['chat_reports', '*', () => void chatRulesChanged()],
    ['chat_mutes', '*', () => void chatRulesChanged()],
  ],
  ads: [['ad_requests', '*', () => state.isOwner && void parts.loadSponsors?.()]],
  live: [
    ['live_sessions', '*', reloadLive],
    ['hosts', '*', reloadLive],
    ['badges', '*', reloadLive],
    ['live_comments', '*', sessionChat],
    ['live_mutes', '*', sessionChat],
  ],
  safety: [
    [
      'reports',
      '*',
      () =>
        state.isOwner &&
        void parts.loadReview?.().then(() => {
          renderCats()
          parts.renderReview?.()
        }),
    ],
    ['warnings', '*', () => void loadMe().then(() => parts.renderNotice?.())],
    ['bans', '*', () => void loadMe().then(() => parts.renderNotice?.())],
  ],
}
