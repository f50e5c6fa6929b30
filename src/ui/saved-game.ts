import { keep, recall, recallJson } from './storage'

/**
 * A game kept in this browser between two visits. What is read back may have been written by an older page, by
 * another tab or by hand, so it counts only after `check`, which returns the game, a repaired one, or null to
 * begin afresh. A key that ends with the member's id keeps the game from everybody else on the device. Where the
 * device has one place for all, `member` tells whose game lies there: another's is laid aside under `<key>:<member>`
 * and is there again when they come back.
 *
 *     const save = savedGame(() => `tavro-ayo-v1:${memberId()}`, checkAyo)
 *     const save = savedGame(() => 'tavro-whot-v1', checkWhot, memberId)
 */
export const savedGame = <Game extends object>(
  key: () => string,
  check: (saved: unknown) => Game | null,
  member?: () => string,
) => {
  const aside = (id: string) => `${key()}:${id}`
  /** Whose game lies in the place for all, if not the member's own. */
  function stranger(): string {
    const owner = member && (recallJson(key()) as { member?: string } | null)?.member
    return owner && owner !== member() ? owner : ''
  }
  const isNobody = () => member?.() === ''

  return {
    load(): Game | null {
      try {
        const saved = isNobody() ? null : recallJson(stranger() ? aside(member!()) : key())
        return saved === null ? null : check(saved)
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
    store(game: Game) {
      if (isNobody()) return
      const owner = stranger()
      if (owner) {
        keep(aside(owner), recall(key()))
        keep(aside(member!()), null)
      }
      keep(key(), JSON.stringify(member ? { ...game, member: member() } : game))
    },
    forget: () => keep(key(), null),
  }
}
