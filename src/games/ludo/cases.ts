/*
 * Holds a table of Ludo situations with their expected outcome, and the function that turns one
 * into a full game. A case lists the tokens and whatever differs from a fresh turn of the first
 * player, then one step, a throw or a move. What should come of it is given either as the fields
 * to look at afterwards or as the text of the refusal. The cases are plain data and call no rules
 * themselves.
 */
import type { LudoGame } from './rules'

/**
 * What the rules of Ludo make of a throw or a move. The page plays by `rules.ts` and online rooms by the database,
 * so both are held to this one table.
 */
interface LudoCase {
  name: string
  /** Tokens in order of play; seat i plays colour i. A missing player has left. */
  tokens: (number[] | null)[]
  /**
   * Laid over the defaults of `gameOf`, so a case names only what matters to it, such as dice
   * already thrown.
   */
  before?: Partial<LudoGame>
  /**
   * `move` is the index of the token and `die` the place in `remaining`, not the number thrown:
   * with [3, 6] left, die 1 is the 6. A used die becomes null, so the other keeps its place.
   */
  step: { roll: [number, number] } | { move: number; die: number }
  /**
   * The tokens stand here as one list per seat, in place of the full players.
   */
  after?: Partial<Omit<LudoGame, 'players'>> & { tokens?: number[][] }
  refused?: string
}

/**
 * One array shared by many cases and put into the game as it is. Whatever plays a step must not
 * write into it, or later cases would begin with moved tokens.
 */
const yard = [-1, -1, -1, -1]
const pick = 'Choose an available die and a highlighted token.'

/**
 * Progress is counted from each colour's own start, so to compare two colours add 13 per seat. In
 * the capture case token 0 goes from 20 to 22; seat 1 at progress 9 stands on 13 + 9 = 22 and is
 * sent back, while its token at 10 is on 23 and stays. On the star, 20 + 1 = 21 is also 13 + 8, a
 * protected square. In the lane case 13 + 51 would wrap round to 12, but progress above 50 is off
 * the shared track, so nobody is met.
 */
export const ludoCases: LudoCase[] = [
  {
    name: 'a first throw without a six passes the turn',
    tokens: [yard, yard],
    step: { roll: [3, 5] },
    after: {
      turn: 1,
      dice: 0,
      remaining: [],
      lastRoll: [3, 5],
      rollId: 1,
      message: 'Kuve rolled 3 and 5. No legal move; turn passed.',
    },
  },
  {
    name: 'a 3 and a 6 from the yard offer the 6 first',
    tokens: [yard, yard],
    step: { roll: [3, 6] },
    after: { turn: 0, dice: 6, remaining: [3, 6], bonus: true, sixes: 1, message: 'Kuve rolled 3 and 6.' },
  },
  {
    name: 'a six brings a token out and opens the other die for it',
    tokens: [yard, yard],
    before: { dice: 6, remaining: [3, 6], bonus: true, sixes: 1 },
    step: { move: 2, die: 1 },
    after: {
      turn: 0,
      dice: 3,
      remaining: [3, null],
      message: 'Kuve moved token 3 using 6.',
      tokens: [[-1, -1, 0, -1], yard],
    },
  },
  {
    name: 'after the last die of a throw with a six the same player throws again',
    tokens: [[0, -1, -1, -1], yard],
    before: { dice: 3, remaining: [3, null], bonus: true, sixes: 1 },
    step: { move: 0, die: 0 },
    after: { turn: 0, dice: 0, remaining: [], sixes: 1 },
  },
  {
    name: 'the third throw in a row with a six is not played',
    tokens: [[10, -1, -1, -1], yard],
    before: { sixes: 2 },
    step: { roll: [6, 1] },
    after: {
      turn: 1,
      dice: 0,
      remaining: [],
      sixes: 0,
      bonus: true,
      message: 'Kuve rolled 6 and 1. Three throws containing six; turn passed.',
    },
  },
  {
    name: 'a six that nobody can use earns no further throw',
    tokens: [[54, 56, 56, 56], yard],
    step: { roll: [6, 5] },
    after: { turn: 1, message: 'Kuve rolled 6 and 5. No legal move; turn passed.' },
  },
  {
    name: 'a die too high for the way home is dropped',
    tokens: [[53, 56, 56, 50], yard],
    before: { dice: 1, remaining: [1, 4] },
    step: { move: 0, die: 0 },
    after: { turn: 0, dice: 4, remaining: [null, 4], tokens: [[54, 56, 56, 50], yard] },
  },
  {
    name: 'home needs the exact count',
    tokens: [[53, -1, -1, -1], yard],
    before: { dice: 3, remaining: [4, 3] },
    step: { move: 0, die: 0 },
    refused: pick,
  },
  {
    name: 'landing on others sends all of them back, and earns no throw',
    tokens: [[20, -1, -1, -1], [9, 9, 10, -1], yard],
    before: { dice: 2, remaining: [2, null] },
    step: { move: 0, die: 0 },
    after: { turn: 1, tokens: [[22, -1, -1, -1], [-1, -1, 10, -1], yard] },
  },
  {
    name: 'a star square protects',
    tokens: [
      [20, -1, -1, -1],
      [8, -1, -1, -1],
    ],
    before: { dice: 1, remaining: [1, null] },
    step: { move: 0, die: 0 },
    after: {
      turn: 1,
      tokens: [
        [21, -1, -1, -1],
        [8, -1, -1, -1],
      ],
    },
  },
  {
    name: 'another colour cannot be met in its lane',
    tokens: [
      [11, -1, -1, -1],
      [51, -1, -1, -1],
    ],
    before: { dice: 1, remaining: [1, null] },
    step: { move: 0, die: 0 },
    after: {
      tokens: [
        [12, -1, -1, -1],
        [51, -1, -1, -1],
      ],
    },
  },
  {
    name: 'the fourth token home ends the game, even with a die left',
    tokens: [[52, 56, 56, 56], yard],
    before: { dice: 4, remaining: [4, 6], bonus: true, sixes: 1 },
    step: { move: 0, die: 0 },
    after: { phase: 'finished', winner: 'player-0', dice: 0, remaining: [], message: 'Kuve wins!' },
  },
  {
    name: 'the turn passes over a player who left, and a token left behind is not captured',
    tokens: [[20, -1, -1, -1], null, yard],
    before: { dice: 2, remaining: [2, null] },
    step: { move: 0, die: 0 },
    after: { turn: 2 },
  },
  {
    name: 'no throw while a die is left',
    tokens: [[1, -1, -1, -1], yard],
    before: { dice: 2, remaining: [null, 2] },
    step: { roll: [1, 2] },
    refused: 'Use the remaining dice first.',
  },
  {
    name: 'a used die moves nothing',
    tokens: [[1, -1, -1, -1], yard],
    before: { dice: 2, remaining: [null, 2] },
    step: { move: 0, die: 0 },
    refused: pick,
  },
  {
    name: 'nothing moves without a throw',
    tokens: [[1, -1, -1, -1], yard],
    step: { move: 0, die: 0 },
    refused: pick,
  },
  {
    name: 'a finished game stays finished',
    tokens: [[56, 56, 56, 56], yard],
    before: { phase: 'finished', winner: 'player-0' },
    step: { roll: [1, 2] },
    refused: 'This game has finished.',
  },
]

/**
 * Seat 0 is Kuve and has the turn by default, which is why the expected messages begin with that
 * name. There are four names, so a case can seat four at most.
 */
const houses = ['Kuve', 'Soriba', 'Ferun', 'Meleku']

/**
 * A player who has left gets tokens at progress 9 and is marked inactive. In seat 1 that is shared
 * square 22, just where the mover lands with 20 + 2, so the case does test that such tokens are
 * passed over. `before` is spread last so that it wins over the defaults. The uid follows the
 * seat, which is how a winner of "player-0" means the first player.
 */
export const gameOf = ({ tokens, before }: Pick<LudoCase, 'tokens' | 'before'>): LudoGame => ({
  phase: 'playing',
  players: tokens.map((own, seat) => ({
    uid: `player-${seat}`,
    name: houses[seat]!,
    house: houses[seat]!,
    colour: seat,
    tokens: own ?? [9, 9, 9, 9],
    active: own !== null,
  })),
  turn: 0,
  dice: 0,
  remaining: [],
  lastRoll: [],
  rollId: 0,
  bonus: false,
  sixes: 0,
  version: 4,
  winner: null,
  message: '',
  turnStarted: 0,
  ...before,
})
