import { profileComplete } from '../../core/rights'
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

function backend() {
  if (!state.sb || !profileComplete()) throw new Error('Sign in and register first.')
  return state.sb
}

const answered = <Answer>({ data, error }: { data: unknown; error: Error | null }): Answer => {
  if (error) throw error
  return data as Answer
}

export const readHub = async (known: string) =>
  answered<Hub>(await backend().rpc('home_abroad_data', { p_known: known }))

export const saveIntroduction = async (p_data: Introduction | { enabled: false }) =>
  answered<null>(await backend().rpc('home_abroad_save', { p_data: p_data as never }))

export const readCircle = async (p_circle: string) =>
  answered<Circle>(await backend().rpc('home_abroad_circle', { p_action: 'read', p_circle }))

export const actOn = async (p_action: 'report' | 'remove', p_circle: string, message: string) =>
  answered<Circle>(await backend().rpc('home_abroad_circle', { p_action, p_circle, p_data: { message } }))

/** The same id may be sent again: the message comes once. */
export async function send(p_circle: string, body: string, p_id: string): Promise<Circle> {
  const { row, refused } = await storeBy<Circle>(p_id, () =>
    backend().rpc('home_abroad_circle', { p_action: 'send', p_circle, p_data: { body }, p_id }),
  )
  if (!row) throw new Error(refused ?? '')
  return row
}
