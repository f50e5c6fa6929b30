/*
 * Supplies the game that is played on one device without a server. practiceState makes the opening
 * position, practiceAction passes a throw or move on to the shared rules and stamps the time, and
 * checkPractice rebuilds a saved record on top of a fresh opening position. None of them changes
 * the game it is given.
 */
import { throwDie } from '../../lib/random'
import { HOME, HOUSES, YARD } from './board'
import { type Faces, firstDie, type LudoGame, moved, pending, rolled } from './rules'

/** Four houses on one device, handed round from player to player. */
export const practiceState = (): LudoGame => ({
  phase: 'playing',
  players: HOUSES.map((house, seat) => ({
    uid: `practice-${seat}`,
    name: house,
    house,
    colour: seat,
    tokens: [YARD, YARD, YARD, YARD],
    active: true,
  })),
  turn: 0,
  dice: 0,
  remaining: [],
  lastRoll: [],
  rollId: 0,
  bonus: false,
  sixes: 0,
  version: 0,
  winner: null,
  message: 'Practice game. Pass this device to the next player.',
  turnStarted: Date.now() / 1000,
})

/** The game after a throw or a move; the dice fall by chance unless `faces` says how. */
export function practiceAction(
  game: LudoGame,
  action: 'roll' | 'move',
  token = -1,
  faces: Faces = [throwDie(), throwDie()],
  dieIndex?: number,
): LudoGame {
  const next = action === 'roll' ? rolled(game, faces) : moved(game, token, dieIndex)
  return { ...next, turnStarted: Date.now() / 1000 }
}

/** A game that was left in the middle, or null when its record cannot have come from the rules. */
export function checkPractice(saved: unknown): LudoGame | null {
  const fresh = practiceState()
  const game = saved as LudoGame
  const whole = (value: unknown, from: number, to: number) =>
    Number.isInteger(value) && (value as number) >= from && (value as number) <= to
  // No house may have all four tokens home, since that game would be finished, and sixes stops at
  // 2 because the third such throw passes the turn and resets it.
  const sound =
    game?.phase === 'playing' &&
    game.players?.length === 4 &&
    game.players.every(({ tokens }) => tokens?.length === 4 && tokens.every((at) => whole(at, YARD, HOME))) &&
    game.players.every(({ tokens }) => tokens.some((at) => at !== HOME)) &&
    whole(game.turn, 0, 3) &&
    whole(game.sixes, 0, 2) &&
    whole(game.rollId, 0, 1e9) &&
    whole(game.version, 0, 1e9) &&
    [game.lastRoll, game.remaining].every((dice) => Array.isArray(dice) && [0, 2].includes(dice.length)) &&
    game.lastRoll.every((die) => whole(die, 1, 6)) &&
    game.remaining.every((die) => die === null || whole(die, 1, 6))
  if (!sound) return null
  // Uids, names, houses and colours come from the fresh game; the record supplies only fields
  // checked above or coerced here.
  const checked: LudoGame = {
    ...fresh,
    players: fresh.players.map((player, seat) => ({ ...player, tokens: [...game.players[seat]!.tokens] })),
    turn: game.turn,
    remaining: game.remaining,
    lastRoll: game.lastRoll,
    rollId: game.rollId,
    bonus: game.bonus === true,
    sixes: game.sixes,
    version: game.version,
    message: String(game.message ?? fresh.message),
  }
  // dice is worked out again instead of being read: 3 and 6 left with all tokens in the yard give
  // 6. If nothing can be played, the leftovers are dropped and the player to act throws.
  const die = pending(checked)[firstDie(checked)]
  return die ? { ...checked, dice: die } : { ...checked, remaining: [] }
}
