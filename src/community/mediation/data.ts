import type { Answer } from '../../core/backend/backend'
import { answerTo } from '../../core/backend/call'
import { rowOf, storeBy } from '../../core/backend/store-row'
import { state } from '../../core/state'
import type { Room } from './rules'

const callRoom = (p_action: string, p_case: string | null, p_data: object, p_id?: string) =>
  state.sb!.rpc('tav_ground', { p_action, p_case: p_case!, p_data: p_data as never, p_id })

/** Reads the open room, or the list of rooms. */
export const read = <Result>(room: string) =>
  answerTo(
    callRoom(room ? 'read' : 'list', room || null, {}),
    'Could not load your room. Please try again.',
  ) as Promise<Result>

/** Sent again when an answer gets lost: the same step once more changes nothing. */
const arrived = async <Result>(id: string, call: () => PromiseLike<Answer>, otherwise: string) =>
  rowOf(await storeBy<Result>(id, call), otherwise)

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
    p_action,
    p_case: room!,
    p_ref: referral!,
    p_data: data as never,
  })

export const readReferral = <Result>(
  what: string,
  about: About,
  otherwise = 'Could not load the referral.',
) => answerTo(callReferral(what, about), otherwise) as Promise<Result>

export const refer = <Result>(step: string, about: About, otherwise = 'Could not save this change.') =>
  arrived<Result>(crypto.randomUUID(), () => callReferral(step, about), otherwise)
