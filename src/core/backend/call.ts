import { isMeKnown, profileComplete, whenMeKnown } from '../people/rights'
import { state } from '../state'
import type { Database } from './database.types'

type Functions = Database['public']['Functions']

/** An answer of the backend that says no, in a sentence for the member. A broken line refuses nothing. */
export class Refusal extends Error {}

/** What went wrong, in a sentence for the member. */
export const explain = (error: unknown) =>
  error instanceof Refusal ? error.message : 'That did not work. Please check your connection and try again.'

/** Calls a function of the backend that is for members with a complete profile. */
export async function call<Answer>(name: keyof Functions, values: object = {}): Promise<Answer> {
  if (!profileComplete()) await whenMeKnown()
  if (!state.sb || (isMeKnown() && !profileComplete())) throw new Refusal('Sign in and register first.')
  const { data, error } = await state.sb.rpc(name, values as never)
  if (error?.code === 'P0001') throw new Refusal(error.message)
  if (error) throw error
  return data as Answer
}
