import type { Session, SupabaseClient } from '@supabase/supabase-js'
import type { Database } from './database.types'

export type Client = SupabaseClient<Database>
export type MemberId = string
export type Status = 'visible' | 'held' | 'hidden'

/** A post. */
export interface Thread {
  id: string
  title: string
  body: string
  /** Storage paths of at most four photos or videos. */
  images: string[]
  category: 'challenges' | 'discussion' | 'shoutouts'
  authorId: MemberId
  editedAt: number | null
  createdAt: number
  lastActivityAt: number
  pinned: boolean
  status: Status
}

/** A comment, or an answer to one. */
export interface Reply {
  id: string
  threadId: string
  parentId: string | null
  body: string
  images: string[]
  authorId: MemberId
  editedAt: number | null
  createdAt: number
  status: Status
}

/** What everybody may know of a member. */
export interface Person {
  displayName: string
  area: string
  verified: boolean
  avatarPath: string
  interests: string[]
  joinedAt: number
  changedAt: number
}

export interface Suspension {
  /** Infinity when it has no end. */
  until: number
  reason: string
}

interface Warning {
  id: string
  message: string
  created_at: string
}

/** What a member told the moderators about a post, comment, class, challenge entry or member. */
export interface Report {
  target_type: string
  target_id: string
  reason: string
  details: string
  created_at: string
}

export interface ReportedEntry {
  id: string
  challenge_id: string
  author_id: MemberId
  created_at: string
  body: string | null
  video_url: string | null
  photo: string | null
  status: Status
}

/** A line of the moderators' log; without an actor the site acted by itself. */
export interface LogEntry {
  id: number
  actor_id: MemberId | null
  action: string
  target_user: MemberId | null
  details: string | null
  created_at: string
}

/** The member's staff access, as the backend describes it. Staff duties never make a member a moderator. */
export interface StaffAccess {
  owner_account?: boolean
  owner?: boolean
  full_moderator?: boolean
  manager?: boolean
  possible_manager?: boolean
  assigned?: boolean
  needs_mfa?: boolean
  accepted?: boolean
  active?: boolean
  title?: string
  expires_at?: string | null
  duties?: string[]
  delegable?: string[]
}

/** The member's own private row, as stored. */
export interface OwnMember {
  user_id: string
  full_name: string
  phone: string
  date_of_birth: string | null
  age_group: string
  quarter: string
  account_type: string
  business_name: string
  celebration_gender: string
  [column: string]: unknown
}

export type Assurance = 'aal1' | 'aal2'

/**
 * The one record of the page. It is never replaced; loaders replace a list, map or set as a whole,
 * so that a renderer never meets a half-filled one and may remember what it worked out from it.
 */
export const state = {
  sb: null as Client | null,
  cfg: null as { supabaseUrl: string } | null,
  status: 'loading' as 'loading' | 'ready' | 'error' | 'unconfigured',
  /** The first answer takes longer than a member waits without a word. */
  isLate: false,

  // Who is here, and what the member may do.
  session: null as Session | null,
  /** The saved session has been read: from now on "nobody" means a visitor. */
  authResolved: false,
  /** A row in `admins` and two-step login confirmed in this sign-in. The site's owner is known by `staff.owner_account`. */
  isModerator: false,
  /** The standing below has been read for this member. */
  meLoaded: false,
  adminRow: false,
  aal: 'aal1' as Assurance,
  nextAal: 'aal1' as Assurance,
  ban: null as Suspension | null,
  warnings: [] as Warning[],
  incomplete: false,
  myMember: null as OwnMember | null,
  roles: new Set<string>(),
  staff: {} as StaffAccess,

  // The forum, as far as the page shows it or has shown it. Posts newest first, comments oldest first.
  threads: [] as Thread[],
  replies: [] as Reply[],
  commentCounts: new Map<string, number>(),
  people: new Map<MemberId, Person>(),
  likeCounts: new Map<string, number>(),
  myLikes: new Set<string>(),
  reposts: [] as { id: string; user_id: string; thread_id: string; created_at: string }[],
  myReposts: new Set<string>(),
  /** Holders of last month's engagement badge. */
  badgeHolders: new Set<MemberId>(),

  // Moderators only.
  memberCount: 0,
  /** Open reports, oldest first. */
  reports: [] as Report[],
  /** The word filter's list. */
  words: [] as string[],
  modLog: [] as LogEntry[],
  reportedEntries: new Map<string, ReportedEntry>(),
  /** The warning or suspension being written. */
  modAction: null as { id: string; kind: 'warn' | 'ban'; userId: MemberId } | null,

  // What is shown.
  /** The name of the place, or `list` for the categories of the post list: `cat` says which. */
  view: 'list',
  cat: 'home',
  sort: 'latest' as 'latest' | 'top' | 'unanswered' | 'archive',
  q: '',
  /** The post, event or other thing that is open in that place. */
  open: null as string | null,
  confirm: null as { type: 'thread' | 'reply'; id: string } | null,
  reporting: null as { type: string; id: string } | null,
  codeEmail: '',

  preferBusinessSignup: false,
}

/** The signed-in member's id. */
export const uid = (): MemberId | null => state.session?.user.id ?? null
