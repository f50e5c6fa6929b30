/*
 * Turns an unknown stored value back into a round that the rules can carry on with, or into null.
 * Cards, turn and phase must hold up on their own; the other fields are worked out from the cards
 * or fall back to defaults. The saved card lists go into the result as they are, without a copy.
 */
import {
  type Card,
  cleanCfg,
  deck,
  isShape,
  lightest,
  type Round,
  type Shape,
  seatNames,
  type WaitingPick,
} from './rules'

/**
 * The round kept on this device, if it can still be played: every card in its one place and somebody to move.
 * Smaller damage is put right from what the cards tell.
 */
export function reopened(saved: unknown): Round | null {
  if (!isRecord(saved)) return null
  const { hands, stock, discard, shape, turn, phase } = saved
  if (!isCards(stock) || !isCards(discard) || !Array.isArray(hands) || !hands.every(isCards)) return null
  // A deal gives two to five hands: the member and one to four computer players.
  if (hands.length < 2 || hands.length > 5 || !isFullDeck([...stock, ...discard, ...hands.flat()]))
    return null
  const top = discard.at(-1)
  if (!top || !isShape(shape) || !isSeat(turn, hands.length)) return null
  if (phase !== 'playing' && phase !== 'finished') return null

  const home = hands.findIndex((hand) => !hand.length)
  // An empty hand has already won, so nobody can still be playing beside it.
  if (phase === 'playing' && home >= 0) return null
  // The top card is never shuffled back, so one discard and no stock leave nothing to draw.
  const blocked = !stock.length && discard.length === 1
  // Without an empty hand or a blocked market to account for it, a finish is taken back and the
  // round plays on.
  const finished = phase === 'finished' && (home >= 0 || blocked)
  // Stalls stay one below the number of hands: with three seats a saved 7 becomes 2, and the next
  // empty draw ends the round by score.
  return {
    stock,
    hands,
    discard,
    shape: top.shape === 'Whot' ? shape : (top.shape as Shape),
    turn,
    phase: finished ? 'finished' : 'playing',
    winner: finished ? (home >= 0 ? home : lightest(hands)) : null,
    message: typeof saved.message === 'string' ? saved.message : '',
    moves: count(saved.moves),
    stalls: blocked ? Math.min(count(saved.stalls), hands.length - 1) : 0,
    pending: finished ? null : waitingPick(saved.pending, top),
    called: hands.map((_, seat) => Array.isArray(saved.called) && saved.called[seat] === true),
    players: isNames(saved.players, hands.length) ? saved.players : seatNames(hands.length),
    cfg: cleanCfg(saved.cfg),
  }
}

/** A pick can only wait for the number that lies on top. */
function waitingPick(saved: unknown, top: Card): WaitingPick | null {
  if (!isRecord(saved) || saved.n !== top.n) return null
  // The total follows from the card on top; a saved total is not read.
  return top.n === 2 ? { n: 2, total: 2 } : top.n === 5 ? { n: 5, total: 3 } : null
}

/**
 * An id is a card's place in the fresh deck. Equal counts, distinct ids and the right shape and
 * number at each id together prove that every card is there exactly once.
 */
function isFullDeck(cards: Card[]): boolean {
  const fresh = deck()
  const ids = new Set(cards.map((card) => card.id))
  return (
    cards.length === fresh.length &&
    ids.size === fresh.length &&
    cards.every(({ id, shape, n }) => fresh[id]?.shape === shape && fresh[id]?.n === n)
  )
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
/**
 * Looks no deeper than "a list of objects"; the fields of each card are checked by `isFullDeck`.
 */
const isCards = (value: unknown): value is Card[] => Array.isArray(value) && value.every(isRecord)
const isSeat = (value: unknown, seats: number): value is number =>
  Number.isInteger(value) && Number(value) >= 0 && Number(value) < seats
const isNames = (value: unknown, seats: number): value is string[] =>
  Array.isArray(value) && value.length === seats && value.every((name) => name && typeof name === 'string')
const count = (value: unknown) => (Number.isSafeInteger(value) ? Math.max(0, Number(value)) : 0)
