import { prefersStill } from '../../ui/motion'

/**
 * Shows a move moment by moment, at most `most` of them. `show` draws one and says for how many milliseconds it
 * stays. Whoever wants no motion sees the result at once.
 */
export function moments<Moment>(most: number, show: (moment: Moment) => number) {
  let running: readonly Moment[] | null = null
  const film = {
    /** The moment on screen, or null while the game stands still. */
    now: null as Moment | null,

    /** False when the move was cut short: then it never happened. */
    async play(list: readonly Moment[]): Promise<boolean> {
      if (prefersStill()) return true
      running = list
      const every = Math.max(1, Math.ceil(list.length / most))
      for (let i = 0; i < list.length; i += every) {
        film.now = list[i]!
        const pause = show(film.now)
        await new Promise((rest) => setTimeout(rest, pause))
        if (running !== list) return false
      }
      film.cut()
      return true
    },

    cut() {
      film.now = running = null
    },
  }
  return film
}
