import { answerTo } from '../../core/backend/call'
import { type MemberId, state } from '../../core/state'

type Door = 'tav_staff_manage' | 'tav_staff_work' | 'tav_admin_control'

/** The backend decides every right here. */
const through =
  (door: Door) =>
  <Answer = null>(action: string, data: object = {}, otherwise?: string): Promise<Answer> =>
    answerTo(state.sb!.rpc(door, { p_action: action, p_data: data as never }), otherwise) as Promise<Answer>

export const manage = through('tav_staff_manage')
export const work = through('tav_staff_work')
export const control = through('tav_admin_control')

export interface Assignment {
  user_id: MemberId
  display_name: string
  title: string
  role_label: 'staff' | 'limited_moderator'
  duties: string[]
  delegable: string[]
  accepted_at: string | null
  expires_at: string | null
  revoked_at: string | null
}

export interface Team {
  team: Assignment[]
  audit: { actor: string | null; action: string; scope: string; created_at: string; member: string | null }[]
}

export interface Found {
  id: MemberId
  display_name: string
  verified: boolean
  already_moderator?: boolean
  owner?: boolean
  full_moderator?: boolean
}

export interface FullRole {
  user_id: MemberId
  display_name: string
  owner: boolean
  administrator: boolean
}

export interface Limits {
  blocked?: string[]
  daily_posts?: number | null
  daily_groups?: number | null
  expires_at?: string | null
  reason?: string
}

export interface MemberLimits {
  limits: Limits
  suspension: { reason: string; until: string | null } | null
}

export interface PostRow {
  id: string
  author: string
  status: 'held' | 'visible' | 'hidden'
  pinned: boolean
  title: string
  body: string
  images: string[]
}

export interface ReportRow {
  id: string
  target_type: string
  target_id: string
  reason: string
  details: string
  target_title: string
  target_body: string
}

export interface LiveRow {
  user_id: MemberId
  display_name: string
  reason: string
  minor: boolean
  request_id: string | null
}

export interface ListingRow {
  id: string
  title: string
  status: string
  seller: string
  category: string
  location: string
  details: string
  images: string[]
}

export interface OpportunityRow {
  id: string
  name: string
  agency: string
  url: string
  source: string
  category: string
  region: string
  benefit: string
  who: string
  steps: string
  note: string
  status: string
  deadline: string | null
  published: boolean
}
