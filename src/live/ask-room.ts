import { state } from '../core/state'

/**
 * Asks the server function that opens the rooms of live classes. What it refuses fails with its own sentence, and what
 * got no answer with `otherwise`; both may be shown to the member.
 */
export async function askRoom<Answer extends object>(
  action: string,
  session: string,
  values: object = {},
  otherwise = 'Tavro Live is not available right now. Try again in a moment.',
): Promise<Answer> {
  const { data, error } = await state.sb!.functions.invoke('tavro-live', {
    body: { action, session, ...values },
  })
  if (!error && !data?.error) return data
  const refusal = data ?? (await (error.context as Response)?.json?.().catch(() => null))
  throw new Error(refusal?.error ?? otherwise)
}
