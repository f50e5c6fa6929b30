import { SECOND } from '../../lib/time'
import { wasUnreached } from './backend'

/**
 * Asks up to three times within three seconds, as long as nobody answers: one lost packet must not end a class. Only for
 * what does no harm when it arrives twice. `ask` hears whether it asks again.
 */
export async function insist<Answer extends { error: { name?: string; code?: string } | null }>(
  ask: (again: boolean) => PromiseLike<Answer>,
): Promise<Answer> {
  let answer = await ask(false)
  for (const pause of [1 * SECOND, 1.5 * SECOND]) {
    if (!answer.error || !wasUnreached(answer.error)) break
    await new Promise((done) => setTimeout(done, pause))
    answer = await ask(true)
  }
  return answer
}
