import { count } from '../../lib/text'

export interface Poll {
  id: string
  question: string
  author: string
  owner_id: string
  options: { number: number; label: string; votes: number }[]
  total: number
  /** The reader's own answer. */
  my_vote: number | null
  closed: boolean
  closed_at: string | null
  closes_at: string
  removed: boolean
  removal_reason: string
  can_manage: boolean
  is_moderator: boolean
  report_count: number
  reported: boolean
}

export type Filter = 'open' | 'closed' | 'mine' | 'reported'

export const REPORT_REASONS = ['Abusive language', 'Harassment', 'Misleading content', 'Other concern']

/** A poll that is being written. */
export interface Draft {
  question: string
  options: string[]
  days: string
}
export const EMPTY: Draft = { question: '', options: ['', ''], days: '3' }

export const isDone = ({ closed, removed }: Poll) => closed || removed

export const votesOf = ({ total }: Poll) => count(total, 'vote')

/** Rounded each for itself: together they need not be 100. */
export const shareOf = (votes: number, total: number) => (total ? Math.round((100 * votes) / total) : 0)

/** The held polls with those of the next page that are new: a poll asked meanwhile has moved the others down. */
export const withMore = (held: Poll[], page: Poll[]) => [
  ...held,
  ...page.filter((one) => !held.some(({ id }) => id === one.id)),
]
