import { keep, recall, recallJson } from './storage'

/**
 * A game kept in this browser between two visits. What is read back may have been written by an older page, by
 * another tab or by hand, so it counts only after `check`, which returns the game, a repaired one, or null to
 * begin afresh. A key that ends with the member's id keeps the game from everybody else on the device.
 *
 *     const save = savedGame(() => `tavro-ayo-v1:${memberId()}`, checkAyo)
 */
export const savedGame = <Game>(key: () => string, check: (saved: unknown) => Game | null) => ({
  load(): Game | null {
    try {
      return recall(key()) === null ? null : check(recallJson(key()))
    } catch {
      return null
    }
  },
  store: (game: Game) => keep(key(), JSON.stringify(game)),
  forget: () => keep(key(), null),
})
