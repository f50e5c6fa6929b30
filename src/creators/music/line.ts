import { Failure } from '../../core/backend/call'
import { MINUTE } from '../../lib/time'

/**
 * A large file takes as long as it takes: only a line that has moved nothing for a minute ends its way. Whoever carries it
 * calls `moved` at each step, and `end` when it is over.
 */
export function watchLine(sentence: string) {
  const line = new AbortController()
  let timer: ReturnType<typeof setTimeout>
  const moved = () => {
    clearTimeout(timer)
    timer = setTimeout(() => line.abort(new Failure(sentence)), MINUTE)
  }
  moved()
  return { signal: line.signal, moved, end: () => clearTimeout(timer), stop: (why: Error) => line.abort(why) }
}
