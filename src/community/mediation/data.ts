import { type Answer, errMsg, inWords } from '../../core/backend/backend'
import { storeBy } from '../../core/backend/store-row'
import { state } from '../../core/state'
import type { Room } from './rules'

async function answered<Result>(call: PromiseLike<Answer>, otherwise: string): Promise<Result> {
  const { data, error } = await call
  if (error) throw new Error(inWords(error, otherwise))
  return data as Result
}

const callRoom = (p_action: string, p_case: string | null, p_data: object, p_id?: string) =>
  state.sb!.rpc('tav_ground', { p_action, p_case: p_case!, p_data: p_data as never, p_id })

/** Reads the open room, or the list of rooms. */
export const read = <Result>(room: string) =>
  answered<Result>(
    callRoom(room ? 'read' : 'list', room || null, {}),
    'Could not load your room. Please try again.',
  )

/** Sent again when an answer gets lost: the same step once more changes nothing. */
async function arrived<Result>(id: string, call: () => PromiseLike<Answer>, otherwise: string) {
  const { row, refused, code } = await storeBy<Result>(id, call)
  if (row === undefined) throw new Error(refused ? errMsg({ code, message: refused }, otherwise) : BROKEN)
  return row
}
const BROKEN = 'Check your connection and try again.'

/** Takes one step in a room. A new room is named by `id`, so that it opens once. */
export const take = (step: string, room: string | null, data: object, id: string = crypto.randomUUID()) =>
  arrived<Room>(id, () => callRoom(step, room, data, id), 'The change could not be saved.')

/** What the boxes say that must be ticked before somebody takes part. */
export const AGREED = { consent: true, neutral: true }

interface About {
  room?: string | null
  referral?: string | null
  data?: object
}
const callReferral = (p_action: string, { room = null, referral = null, data = {} }: About) =>
  state.sb!.rpc('tav_ground_referral', {
    ...{ p_action, p_case: room!, p_ref: referral!, p_data: data as never },
  })

export const readReferral = <Result>(
  what: string,
  about: About,
  otherwise = 'Could not load the referral.',
) => answered<Result>(callReferral(what, about), otherwise)

export const refer = <Result>(step: string, about: About, otherwise = 'Could not save this change.') =>
  arrived<Result>(crypto.randomUUID(), () => callReferral(step, about), otherwise)
