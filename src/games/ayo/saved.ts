import { type AyoState, leader, legal } from './rules'

export const QUARTERS = ['Kuve', 'Soriba', 'Ferun', 'Meleku'] as const
export type Quarter = (typeof QUARTERS)[number]
export type Mode = 'computer' | 'friend'

interface AyoSave {
  state: AyoState
  mode: Mode
  quarter: Quarter
}

/** A game that was left in the middle, or null when it cannot have come from the rules. */
export function reopened(saved: unknown): AyoSave | null {
  const { state, mode, quarter } = (saved ?? {}) as AyoSave
  if (!valid(state) || !['computer', 'friend'].includes(mode) || !QUARTERS.includes(quarter)) return null
  return { state: { ...state, reason: String(state.reason ?? '') }, mode, quarter }
}

/** Whether a stored value can be played on, or shown as the end of a game. */
export function valid(value: unknown): value is AyoState {
  const state = value as AyoState
  return (
    areCounts(state?.board, 12, 48) &&
    areCounts(state.score, 2, 48) &&
    [...state.board, ...state.score].reduce((a, b) => a + b) === 48 &&
    (state.turn === 0 || state.turn === 1) &&
    (state.rule === 'relay' || state.rule === 'abapa') &&
    areCounts([state.moves, state.quiet], 2) &&
    typeof state.seen === 'object' &&
    state.seen !== null &&
    areCounts(Object.values(state.seen)) &&
    (state.ended === true
      ? state.winner === leader(state.score)
      : state.ended === false && state.winner === null && legal(state).length > 0)
  )
}

const areCounts = (list: unknown, length?: number, most = Number.MAX_SAFE_INTEGER) =>
  Array.isArray(list) &&
  (length ?? list.length) === list.length &&
  list.every((n) => Number.isInteger(n) && n >= 0 && n <= most)
