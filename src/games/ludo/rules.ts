import { HOME, SAFE, square, YARD } from './board'

interface LudoPlayer {
  uid: string
  name: string
  house: string
  colour: number
  /** How far each of the four tokens has come: −1 in the yard, 56 at home. */
  tokens: number[]
  /** False once the player has left a started game. */
  active: boolean
}

/** A game on this device and in an online room alike; the database keeps the same record. */
export interface LudoGame {
  code?: string
  host?: string
  phase: 'waiting' | 'playing' | 'finished'
  players: LudoPlayer[]
  /** Index of the player to act. */
  turn: number
  /** The first die that can be played; 0 when the player must throw. */
  dice: number
  /** The dice of this throw, null once used; empty when none is left to play. */
  remaining: (number | null)[]
  lastRoll: number[]
  rollId: number
  /** The latest throw held a six, so the same player throws again afterwards. */
  bonus: boolean
  /** Throws with a six in a row by the player to act. */
  sixes: number
  version: number
  winner: string | null
  message: string
  /** Seconds since 1970. */
  turnStarted: number
}

export type Faces = readonly number[]

/** The tokens that a die may move. */
export const legal = (tokens: readonly number[], die: number | null | undefined) =>
  [0, 1, 2, 3].filter((token) => fits(tokens[token]!, die))

/** A six brings a token out of the yard, and home is reached with the exact count. */
function fits(progress: number, die: number | null | undefined) {
  if (!isFace(die)) return false
  return progress === YARD ? die === 6 : progress < HOME && progress + die <= HOME
}

/** The dice still to be played. Older records hold only the one on offer. */
export const pending = (game: LudoGame): (number | null)[] =>
  Array.isArray(game.remaining) ? game.remaining : game.dice ? [game.dice] : []

/** Index of the first pending die that the player to act can use, or −1. */
export function firstDie(game: LudoGame): number {
  const tokens = game.players[game.turn]?.tokens ?? []
  return pending(game).findIndex((die) => tokens.some((progress) => fits(progress, die)))
}

/** The game after a throw. A refusal is an error with a sentence for the player, and the game stays as it was. */
export function rolled(game: LudoGame, faces: Faces): LudoGame {
  refuseFinished(game)
  if (game.dice) throw new Error('Use the remaining dice first.')
  if (faces.length !== 2 || !faces.every(isFace)) throw new Error('Invalid dice.')
  const next = { ...game }
  next.lastRoll = [...faces]
  next.remaining = [...faces]
  next.rollId++
  next.bonus = faces.includes(6)
  next.sixes = next.bonus ? game.sixes + 1 : 0
  next.version++
  next.message = `${game.players[game.turn]!.house} rolled ${faces[0]} and ${faces[1]}.`
  if (next.sixes === 3) pass(next, ' Three throws containing six; turn passed.')
  // Even a six earns nothing when neither die can be played.
  else if (firstDie(next) < 0) pass(next, ' No legal move; turn passed.')
  else settle(next)
  return next
}

/** The game after a token has used one of the dice. */
export function moved(game: LudoGame, token: number, dieIndex = firstDie(game)): LudoGame {
  refuseFinished(game)
  const dice = pending(game)
  const die = dice[dieIndex]
  const player = game.players[game.turn]!
  const from = player.tokens[token] ?? HOME
  if (!die || !fits(from, die)) throw new Error('Choose an available die and a highlighted token.')

  const to = from === YARD ? 0 : from + die
  const tokens = player.tokens.map((at, i) => (i === token ? to : at))
  const next = { ...game }
  next.players = sentBack(game.players, player, square(player.colour, to))
  next.players[game.turn] = { ...player, tokens }
  next.remaining = dice.map((left, i) => (i === dieIndex ? null : left))
  next.version++
  next.message = `${player.house} moved token ${token + 1} using ${die}.`
  if (tokens.every((progress) => progress === HOME)) finish(next)
  else settle(next)
  return next
}

/** The players after somebody landed on a square: every other token on it returns to its yard. */
function sentBack(players: LudoPlayer[], mover: LudoPlayer, landed: number | null): LudoPlayer[] {
  if (landed === null || SAFE.includes(landed)) return [...players]
  const caught = (player: LudoPlayer, at: number) => square(player.colour, at) === landed
  return players.map((player) =>
    player !== mover && player.active && player.tokens.some((at) => caught(player, at))
      ? { ...player, tokens: player.tokens.map((at) => (caught(player, at) ? YARD : at)) }
      : player,
  )
}

// The three ends of a step complete the copy that the step has made.

/** Offers the next die that can be played, else ends the throw. */
function settle(next: LudoGame) {
  const die = next.remaining[firstDie(next)]
  if (die) next.dice = die
  else if (next.bonus) endThrow(next)
  else pass(next)
}

function pass(next: LudoGame, why = '') {
  const seats = next.players.length
  do next.turn = (next.turn + 1) % seats
  while (!next.players[next.turn]!.active)
  next.sixes = 0
  next.message += why
  endThrow(next)
}

function finish(next: LudoGame) {
  const { uid, house } = next.players[next.turn]!
  next.phase = 'finished'
  next.winner = uid
  next.message = `${house} wins!`
  endThrow(next)
}

function endThrow(next: LudoGame) {
  next.dice = 0
  next.remaining = []
}

function refuseFinished(game: LudoGame) {
  if (game.phase !== 'playing') throw new Error('This game has finished.')
}

const isFace = (die: unknown): die is number =>
  Number.isInteger(die) && (die as number) >= 1 && (die as number) <= 6
