import { inWords } from '../../core/backend'
import { state } from '../../core/state'
import { storeBy } from '../../core/store-row'
import type { Room } from './rules'

interface Answer {
  data: unknown
  error: { code?: string; message: string; name?: string } | null
}

async function answered<Result>(call: PromiseLike<Answer>, otherwise: string): Promise<Result> {
  const { data, error } = await call
  if (error) throw new Error(inWords(error, otherwise))
  return data as Result
}

const ground = (p_action: string, p_case: string | null, p_data: object, p_id?: string) =>
  state.sb!.rpc('tav_ground', { p_action, p_case: p_case!, p_data: p_data as never, ...(p_id && { p_id }) })

/** Reads the open room, or the list of rooms. */
export const read = <Result>(room: string) =>
  answered<Result>(
    ground(room ? 'read' : 'list', room || null, {}),
    'Could not load your room. Please try again.',
  )

export const take = (step: string, room: string | null, data: object) =>
  answered<Room>(ground(step, room, data), 'The change could not be saved.')

/** The page names the room, so that it opens once, also when an answer gets lost. */
export async function create(id: string, kind: string): Promise<Room> {
  const data = { kind, consent: true, neutral: true }
  const { row, refused } = await storeBy<Room>(id, () => ground('create', null, data, id))
  if (!row) throw new Error(refused ?? 'Check your connection and try again.')
  return row
}

export const refer = <Result>(
  p_action: string,
  {
    room = null,
    referral = null,
    data = {},
  }: { room?: string | null; referral?: string | null; data?: object },
  otherwise = 'Could not save this change.',
) =>
  answered<Result>(
    state.sb!.rpc('tav_ground_referral', {
      ...{ p_action, p_case: room!, p_ref: referral!, p_data: data as never },
    }),
    otherwise,
  )
