export interface Poll {
  /** Runs now, unless a run is under way. */
  now(): void
  stop(): void
}

/**
 * Runs the work again and again, one run at a time: the next pause begins when a run has ended.
 * While the page is hidden it rests, or runs every `hidden` ms; it runs at once when the page shows again.
 */
export function poll(work: () => unknown, every: number, hidden?: number): Poll {
  let timer: ReturnType<typeof setTimeout> | undefined
  let running = false
  let stopped = false

  const plan = () => {
    clearTimeout(timer)
    const pause = document.hidden ? hidden : every
    if (!stopped && pause !== undefined) timer = setTimeout(run, pause)
  }
  const run = async () => {
    if (running || stopped) return
    running = true
    clearTimeout(timer)
    try {
      await work()
    } catch (error) {
      console.warn('A repeated check failed and will run again.', error)
    } finally {
      running = false
      plan()
    }
  }
  const onVisibility = () => (document.hidden ? plan() : void run())

  document.addEventListener('visibilitychange', onVisibility)
  plan()
  return {
    now: () => void run(),
    stop() {
      stopped = true
      clearTimeout(timer)
      document.removeEventListener('visibilitychange', onVisibility)
    },
  }
}
