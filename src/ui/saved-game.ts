import { keep, recallJson } from './storage'

/**
 * A game kept in this browser between two visits. What is read back may have been written by an older page, by
 * another tab or by hand, so it counts only after `check`, which returns the game, a repaired one, or null to
 * begin afresh. A key that ends with the member's id keeps the game from everybody else on the device. Where the
 * device has one place for all, `member` marks whose game it is, and the next member begins another.
 *
 *     const save = savedGame(() => `tavro-ayo-v1:${memberId()}`, checkAyo)
 *     const save = savedGame(() => 'tavro-whot-v1', checkWhot, memberId)
 */
export const savedGame = <Game extends object>(
  key: () => string,
  check: (saved: unknown) => Game | null,
  member?: () => string,
) => ({
  load(): Game | null {
    try {
      const saved = recallJson(key())
      const owner = (saved as { member?: unknown } | null)?.member
      return saved === null || (member && owner && owner !== member()) ? null : check(saved)
    } catch {
      return null
    }
  },
  /** Hears what another tab of the same member has kept. */
  follow(heard: (game: Game) => void) {
    window.addEventListener('storage', (event) => {
      const game = event.key === key() ? this.load() : null
      if (game) heard(game)
    })
  },
  store: (game: Game) => keep(key(), JSON.stringify(member ? { ...game, member: member() } : game)),
  forget: () => keep(key(), null),
})
