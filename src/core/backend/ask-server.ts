import { state } from '../state'
import { wasUnreached } from './backend'
import { Failure, Refusal } from './call'
import { insist } from './insist'

/**
 * Calls a server function. What it refuses fails with its own sentence, and what got no answer with `otherwise`; both may
 * be shown to the member, as may `unreached`, for a broken line. What may arrive twice (`repeats`) is asked again then.
 * Of what breaks on the server it says nothing, unless the function itself finds words for that (`tellsFaults`).
 */
export async function askServer<Answer extends object>(
  name: string,
  body: object,
  otherwise: string,
  { repeats = false, tellsFaults = false, unreached = `${otherwise} Check your connection.` } = {},
): Promise<Answer> {
  const call = () => state.sb!.functions.invoke(name, { body })
  const { data, error } = await (repeats ? insist(call) : call())
  if (!error && !data?.error) return data
  if (error && wasUnreached(error)) throw new Failure(unreached)
  const answer: Response | undefined = error?.context
  const isTold = answer && (tellsFaults || answer.status < 500)
  const refusal = data ?? (isTold && (await answer.json().catch(() => null)))
  throw refusal?.error ? new Refusal(refusal.error) : new Failure(otherwise)
}
