import { Failure } from '../../core/backend/call'
import { MINUTE } from '../../lib/time'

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
