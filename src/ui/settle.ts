/** After so many ms even a steady stream of hints cannot postpone the work. */
const AT_MOST = 2000

/** Collects hints and acts once they pause: `wait` ms after the last one, and `atMost` after the first. */
export function settle(work: () => void, wait: number, atMost = AT_MOST) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let first = 0
  return () => {
    const now = Date.now()
    if (timer === undefined) first = now
    clearTimeout(timer)
    timer = setTimeout(
      () => {
        timer = undefined
        work()
      },
      Math.max(0, Math.min(wait, first + atMost - now)),
    )
  }
}
