import { call } from '../../core/call'
import { state } from '../../core/state'
import { storeBy } from '../../core/store-row'
import type { Introduction, Person, Side } from './rules'

export interface Hub {
  mine: Introduction | null
  circles: { id: string; arkelo: number; abroad: number; total: number }[]
  /** Missing when nothing has changed since the mark that was asked with. */
  members?: Person[]
  mark: string
}

export interface CircleMessage {
  id: string
  author_id: string
  display_name: string
  body: string
  created_at: string
  removed_at: string | null
  reported: boolean
  reports: number
}
export interface Circle {
  messages: CircleMessage[]
  people: { display_name: string; side: Side }[]
}

export const readHub = (p_known: string) => call<Hub>('home_abroad_data', { p_known })

export const saveIntroduction = (p_data: Introduction | { enabled: false }) =>
  call<null>('home_abroad_save', { p_data })

export const readCircle = (p_circle: string) =>
  call<Circle>('home_abroad_circle', { p_action: 'read', p_circle })

export const actOn = (p_action: 'report' | 'remove', p_circle: string, message: string) =>
  call<Circle>('home_abroad_circle', { p_action, p_circle, p_data: { message } })

/** The same id may be sent again: the message comes once. */
export async function send(p_circle: string, body: string, p_id: string): Promise<Circle> {
  const { row, refused } = await storeBy<Circle>(p_id, () =>
    state.sb!.rpc('home_abroad_circle', { p_action: 'send', p_circle, p_data: { body }, p_id }),
  )
  if (!row) throw new Error(refused ?? '')
  return row
}
