const STEP = 1 / 60

interface Game {
  isRunning(): boolean
  /** The game goes on by so many seconds, always the same. */
  step(seconds: number): void
  /** It is shown, so many seconds after the last picture. */
  show(seconds: number): void
}

/**
 * Lets a game go on in even steps, whatever the screen's pace. Of a longer wait than `longest` seconds the rest is dropped:
 * a slow phone slows the game instead of letting it jump.
 */
export function makeClock({ isRunning, step, show }: Game, longest: number) {
  let frame = 0
  let last = 0
  let owed = 0

  function tick(time: number) {
    frame = requestAnimationFrame(tick)
    const passed = Math.min(longest, Math.max(0, time - last) / 1000 || 0.016)
    last = time
    if (!isRunning()) return
    owed += passed
    while (owed >= STEP && isRunning()) {
      step(STEP)
      owed -= STEP
    }
    show(passed)
  }

  const stop = () => cancelAnimationFrame(frame)
  return {
    /** What was missed in a pause is not made up for. */
    start() {
      stop()
      last = performance.now()
      owed = 0
      frame = requestAnimationFrame(tick)
    },
    stop,
  }
}
