import { type AyoState, legal, type Player, play, side } from './rules'

/**
 * The pit that the player to move should choose, or null when there is none. It looks `depth` moves ahead, its own
 * first move included, and takes the lowest of equally good pits.
 */
export function choose(state: AyoState, depth = 3): number | null {
  let best: number | null = null
  let most = -Infinity
  for (const pit of legal(state)) {
    const worth = outlook(play(state, pit).state, depth - 1, state.turn, -Infinity, Infinity)
    if (worth > most) [best, most] = [pit, worth]
  }
  return best
}

/** What a position is worth to `me` when both sides play on as well as they can see. */
function outlook(state: AyoState, depth: number, me: Player, atLeast: number, atMost: number): number {
  if (state.ended) return state.winner === null ? 0 : state.winner === me ? 10_000 : -10_000
  const you = me ? 0 : 1
  if (depth <= 0) {
    const lead = state.score[me] - state.score[you]
    return lead * 20 + (side(state.board, me) - side(state.board, you)) * 0.1
  }
  const mine = state.turn === me
  for (const pit of legal(state)) {
    const worth = outlook(play(state, pit).state, depth - 1, me, atLeast, atMost)
    if (mine) atLeast = Math.max(atLeast, worth)
    else atMost = Math.min(atMost, worth)
    // The other side would never let the game come here.
    if (atLeast >= atMost) break
  }
  return mine ? atLeast : atMost
}
