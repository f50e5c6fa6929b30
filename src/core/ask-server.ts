import { state } from './state'

/**
 * Calls a server function. What it refuses fails with its own sentence, and what got no answer with `otherwise`; both may
 * be shown to the member.
 */
export async function askServer<Answer extends object>(
  name: string,
  body: object,
  otherwise: string,
): Promise<Answer> {
  const { data, error } = await state.sb!.functions.invoke(name, { body })
  if (!error && !data?.error) return data
  const refusal = data ?? (await (error.context as Response)?.json?.().catch(() => null))
  throw new Error(refusal?.error ?? otherwise)
}
