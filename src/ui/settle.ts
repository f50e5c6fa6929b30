/**
 * Collects hints and acts once they pause: `wait` ms after the last one, and never later than `atMost` ms after
 * the first, so that a steady stream cannot postpone the work for ever.
 */
export function settle(work: () => void, wait: number, atMost = 2000) {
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
