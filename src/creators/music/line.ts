import { Failure } from '../../core/backend/call'
import { MINUTE, SECOND } from '../../lib/time'

/** An answer that does not come ends the wait. */
export async function inTime<T>(work: PromiseLike<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout>
  const tooLong = new Promise<never>((_, fail) => {
    const sentence = 'The connection took too long. Your details are kept. Please try again.'
    timer = setTimeout(() => fail(new Failure(sentence)), 20 * SECOND)
  })
  return Promise.race([work, tooLong]).finally(() => clearTimeout(timer))
}

/**
 * A large file takes as long as it takes: `stuck` is called only when nothing has moved for a minute. Whoever carries the
 * file calls `moved` at each step, and `end` when it is over.
 */
export function watchSteps(stuck: () => void) {
  let timer: ReturnType<typeof setTimeout>
  const end = () => clearTimeout(timer)
  const moved = () => {
    end()
    timer = setTimeout(stuck, MINUTE)
  }
  moved()
  return { moved, end }
}

/** The same with a signal that breaks off what is on its way, and says so with the sentence. */
export function watchLine(sentence: string) {
  const line = new AbortController()
  const stop = (why: Error) => line.abort(why)
  return { ...watchSteps(() => stop(new Failure(sentence))), signal: line.signal, stop }
}
