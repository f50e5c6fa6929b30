import type { StaffAccess } from '../../core/state'

export const DUTIES: Record<string, { name: string; help: string } | undefined> = {
  content: { name: 'Posts & reports', help: 'Review posts and comments, pin posts and close reports.' },
  live: {
    name: 'Live requests',
    help: 'Approve or decline each live session requested by eligible adult members.',
  },
  opportunities: {
    name: 'Learn',
    help: 'Publish, edit and hide opportunity listings after checking the source.',
  },
  marketplace: { name: 'Buy&Sell listings', help: 'Hide or restore trading listings.' },
  mediation: {
    name: 'Settle a matter',
    help: 'Volunteer for rooms where both people requested neutral help.',
  },
  members: {
    name: 'Members & limits',
    help: 'Warn members, restrict selected actions and manage participation suspensions.',
  },
  website: {
    name: 'Website editor',
    help: 'Edit welcome text and notices; create and publish information pages.',
  },
  team: { name: 'Manage staff', help: 'Assign only the specific duties the owner allows you to delegate.' },
}

export const dutyName = (key: string) => DUTIES[key]?.name ?? key

/** What the workspace shows a member: the first of these that applies. */
export function stage(access: StaffAccess): 'member' | 'two-step' | 'ended' | 'consent' | 'work' {
  const { manager, assigned, possible_manager, needs_mfa, active, accepted } = access
  if (!manager && !assigned && !possible_manager) return 'member'
  if (needs_mfa) return 'two-step'
  if (active || manager) return 'work'
  return accepted ? 'ended' : 'consent'
}

/** The work areas that are open to the member; the first one shows unless another was chosen. */
export const tabsFor = ({ owner, manager, duties = [] }: StaffAccess) => [
  ...(owner ? ['owner'] : []),
  ...(manager ? ['team'] : []),
  ...duties.filter((duty) => duty !== 'team'),
]

export const tabName = (tab: string) =>
  tab === 'owner' ? 'Owner overview' : tab === 'team' ? 'Team & responsibilities' : dutyName(tab)

/** The duties that this manager may give. */
export const givable = ({ full_moderator, delegable = [] }: StaffAccess) =>
  Object.keys(DUTIES).filter((duty) => full_moderator || delegable.includes(duty))

/** What keeps an assignment from being sent. */
export function problemWithDuties(duties: string[], delegable: string[]): string | null {
  if (!duties.length) return 'Choose at least one duty.'
  const isCovered = duties.includes('team') && delegable.every((duty) => duties.includes(duty))
  return delegable.length && !isCovered ? 'To delegate a duty, tick that duty and Manage staff first.' : null
}

export const DURATIONS = [
  ['1', '1 day'],
  ['7', '7 days'],
  ['30', '30 days'],
  ['90', '90 days'],
  ['365', '1 year'],
  ['0', 'Until removed'],
] as const

export const lasting = (days: string) =>
  days === '0' ? 'until removed' : `${days} ${days === '1' ? 'day' : 'days'}`

/** Actions that can be closed to a single member. */
export const FEATURES: Record<string, string | undefined> = {
  posts: 'Posting updates',
  comments: 'Commenting',
  chat: 'Sending chat messages',
  groups: 'Creating groups',
  selling: 'Selling listings',
  live: 'Requesting / starting live sessions',
  polls: 'Creating community votes',
  votes: 'Casting votes',
  reactions: 'Likes, reposts & reactions',
  follows: 'Following members',
  competitions: 'Hosting Student Arena competitions',
  media: 'Posting photos, videos & attachments',
}
export const featureNames = (keys: string[], none: string) =>
  keys.map((key) => FEATURES[key] ?? key).join(', ') || none
