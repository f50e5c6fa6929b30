import { type Level, valid } from './level'

interface Journey {
  /** The level on the table, or none. */
  state: Level | null
  /** The furthest stop that is open, 1 to 12. */
  highest: number
}

/** A win opens the next stop. */
export const furthest = (highest: number, { phase, level }: Level) =>
  phase === 'won' ? Math.min(12, Math.max(highest, level + 1)) : highest

/** What can be used of a journey that this browser has kept. */
export function reopened(saved: unknown): Journey {
  const { state, highest: said } = (saved ?? {}) as Journey
  const highest = Number.isInteger(said) && said >= 1 && said <= 12 ? said : 1
  if (!valid(state) || state.level > highest) return { state: null, highest }
  return { state, highest: furthest(highest, state) }
}
