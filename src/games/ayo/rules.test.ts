/*
 * Checks the rules of Ayò, the computer's choice and the reading of saved games without a page.
 * Two tables of positions, one for each set of rules, go through the same test, which compares the
 * result and also counts the seeds in the frames. Thousands of random games then look for
 * positions that the tables do not think of. All random numbers are seeded, so a failure comes
 * back on the next run.
 */
import { describe, expect, test } from 'vitest'
import { seeded } from '../../lib/random'
import { choose } from './computer'
import { type AyoState, legal, play, start } from './rules'
import { reopened, valid } from './saved'

/** A game with these seeds left; the captured ones are shared as evenly as they can be, or as `score` says. */
function gameOf(board: number[], extra: Partial<AyoState> = {}): AyoState {
  // All 48 seeds must be somewhere. A board with 16 left means 32 captured, 16 for each side; of
  // an odd number player 0 gets the extra one.
  const captured = 48 - board.reduce((a, b) => a + b)
  const score: AyoState['score'] = [Math.ceil(captured / 2), Math.floor(captured / 2)]
  // `extra` comes last, so that a case can set its own score. `seen` is emptied because the
  // position is not the one that `start` has noted.
  return { ...start('relay'), board, score, seen: {}, ...extra }
}

/**
 * `after` names just the fields that matter to the case; the others are not compared.
 */
interface Case {
  name: string
  board: number[]
  given?: Partial<AyoState>
  pit: number
  after: Partial<AyoState>
}

/**
 * In the third case 13 seeds leave pit 0: eleven fill pits 1 to 11, pit 0 is passed over, and the
 * last two fall into 1 and 2. Pit 2 now holds two, which are lifted and sown into 3 and 4, and so
 * on by twos, until the last seed falls into the empty pit 0.
 */
const relay: Case[] = [
  {
    name: 'the last seed that makes four wins them, on either row',
    board: [0, 0, 0, 4, 0, 0, 0, 3, 0, 9, 0, 0],
    pit: 3,
    after: { board: [0, 0, 0, 0, 1, 1, 1, 0, 0, 9, 0, 0], score: [20, 16], turn: 1, quiet: 0 },
  },
  {
    name: 'four made on the way belong to the owner of the pit',
    board: [0, 0, 0, 4, 0, 0, 3, 0, 0, 9, 0, 0],
    pit: 3,
    after: { board: [0, 0, 0, 0, 1, 1, 0, 1, 0, 9, 0, 0], score: [16, 20] },
  },
  {
    name: 'a full lap passes over the pit it came from, and the relay goes on from company',
    board: [13, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0],
    pit: 0,
    after: { board: [1, 2, 0, 2, 0, 2, 0, 2, 0, 2, 0, 2], moves: 1, quiet: 1 },
  },
  {
    name: 'whoever collects when eight or fewer stay takes those too',
    board: [0, 0, 0, 1, 3, 0, 0, 0, 0, 0, 0, 5],
    given: { score: [16, 23] },
    pit: 3,
    after: {
      board: Array(12).fill(0),
      score: [25, 23],
      winner: 0,
      reason: 'More than half the seeds captured.',
    },
  },
  {
    name: 'twenty-four each is a draw',
    board: [0, 0, 0, 1, 3, 0, 0, 0, 0, 0, 0, 5],
    given: { score: [15, 24] },
    pit: 3,
    after: { score: [24, 24], ended: true, winner: null, reason: '24–24. An even match.' },
  },
  {
    name: 'a relay that runs in a circle is shared by side',
    board: [0, 2, 1, 0, 2, 1, 0, 2, 1, 0, 1, 2],
    given: { score: [16, 20], turn: 1 },
    pit: 11,
    after: { score: [24, 24], reason: 'Relay position repeated; remaining seeds shared by side.' },
  },
]

/**
 * In the first case three seeds from pit 5 make pits 6, 7 and 8 hold 4, 2 and 3. Going back from
 * the last, 3 and 2 are captured and the 4 stops it, so 17 becomes 22. The key in `seen` is the
 * board after the move and whose turn it is; noted twice before, it now stands for the third time.
 */
const abapa: Case[] = [
  {
    name: 'captures twos and threes back from the last seed',
    board: [1, 0, 0, 0, 0, 3, 3, 1, 2, 5, 0, 0],
    pit: 5,
    after: { board: [1, 0, 0, 0, 0, 0, 4, 0, 0, 5, 0, 0], score: [22, 16] },
  },
  {
    name: 'never captures the whole other row',
    board: [1, 0, 0, 0, 0, 2, 1, 1, 0, 0, 0, 0],
    pit: 5,
    after: { board: [1, 0, 0, 0, 0, 0, 2, 2, 0, 0, 0, 0], score: [22, 21], ended: false },
  },
  {
    name: 'ends when the empty row cannot be fed',
    board: [0, 0, 0, 0, 0, 1, 0, 1, 0, 0, 0, 0],
    pit: 5,
    after: {
      score: [23, 25],
      winner: 1,
      reason: 'No legal move remains; each side collects its remaining seeds.',
    },
  },
  {
    name: 'ends when a position stands for the third time',
    board: [0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0],
    given: { seen: { '0,0,0,0,0,1,0,0,0,0,1,0|1': 2 } },
    pit: 4,
    after: {
      score: [24, 24],
      reason: 'Position repeated three times; each side collects its remaining seeds.',
    },
  },
  {
    name: 'ends after eighty moves without a capture',
    board: [0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0],
    given: { quiet: 79 },
    pit: 4,
    after: { ended: true, reason: '80 turns without a capture; each side collects its remaining seeds.' },
  },
]

describe.each([
  ['relay', relay],
  ['abapa', abapa],
] as const)('%s', (rule, cases) => {
  test.each(cases)('$name', ({ board, given, pit, after }) => {
    const game = gameOf(board, { rule, ...given })
    // A copy to compare with at the end: `play` must leave the game it gets as it was, since the
    // computer tries many moves from the same state.
    const untouched = structuredClone(game)
    const { state, frames } = play(game, pit, true)
    expect(state).toMatchObject(after)
    expect(frames.at(-1)).toMatchObject({ board: state.board, hand: 0, active: -1 })
    // Seeds on the board, captured and in hand make 48 in each frame, so none is lost or doubled
    // while it is on its way.
    for (const frame of frames)
      expect([...frame.board, ...frame.score, frame.hand].reduce((a, b) => a + b)).toBe(48)
    expect(game).toEqual(untouched)
  })
})

test('an empty row must be fed, and other pits are refused', () => {
  const hungry = gameOf([3, 1, 0, 0, 2, 1, 0, 0, 0, 0, 0, 0], { rule: 'abapa' })
  // One seed from pit 5 or two from pit 4 reach the other row. Three from pit 0 get no further
  // than pit 3, and one from pit 1 stops at 2. The relay has no such duty, as the last line shows.
  expect(legal(hungry)).toEqual([4, 5])
  for (const pit of [0, 2, 7])
    expect(() => play(hungry, pit)).toThrow('Choose a highlighted pit on your side.')
  expect(legal({ ...hungry, rule: 'relay' })).toEqual([0, 1, 4, 5])
})

test('10,000 games of chance come to a legal end', () => {
  const random = seeded(2027)
  for (let i = 0; i < 10_000; i++) {
    let game = start(i % 10 ? 'relay' : 'abapa')
    while (!game.ended) {
      const pits = legal(game)
      game = play(game, pits[Math.floor(random() * pits.length)]!).state
      // Far beyond a normal game; it turns an endless loop into a failure that names the game.
      if (game.moves > 5000) throw new Error(`Game ${i} never ends`)
    }
    if (!valid(game) || !game.reason) throw new Error(`Game ${i} ended without a reason`)
  }
})

test('the computer takes what it can, sees the answer coming and prefers the lowest of equal pits', () => {
  // Pit 5 makes two in pit 6 and captures them; pits 0 and 4 end on the player's own row and win
  // nothing.
  const fork = gameOf([1, 0, 0, 0, 1, 1, 1, 0, 0, 2, 0, 4], { rule: 'abapa' })
  expect(choose(fork, 1)).toBe(5)
  // Pits 1 and 3 both end in an empty pit next to them and leave the same seeds on both sides, so
  // the lower one is taken.
  expect(choose(gameOf([0, 1, 0, 1, 0, 0, 0, 0, 0, 0, 0, 9]), 1)).toBe(1)
  expect(choose({ ...fork, ended: true })).toBeNull()

  let won = 0
  const random = seeded(9)
  for (let i = 0; i < 20; i++) {
    let game = start(i % 2 ? 'relay' : 'abapa')
    while (!game.ended) {
      const pits = legal(game)
      game = play(game, game.turn ? choose(game, 2)! : pits[Math.floor(random() * pits.length)]!).state
    }
    if (game.winner === 1) won++
  }
  // The computer is player 1 and looks two moves ahead against random play; it has to win at least
  // 16 of the 20.
  expect(won).toBeGreaterThan(15)
})

test('a saved game comes back as it was left; a damaged one does not', () => {
  const save = { state: play(start('relay'), 2).state, mode: 'friend', quarter: 'Ferun' }
  const { state } = save
  // Through JSON and back, as text is what a browser's storage keeps.
  expect(reopened(JSON.parse(JSON.stringify(save)))).toEqual(save)
  expect(reopened({ ...save, state: { ...state, reason: undefined } })).toEqual(save)
  // Each entry spoils one thing in a good save. The last one still adds up to 48 seeds, but player
  // 0 is to move with an empty row in a relay that has not ended.
  const damaged = [
    null,
    { ...save, mode: 'online' },
    { ...save, quarter: 'Lagos' },
    ...[
      { score: [1, 0] },
      { board: state.board.slice(1) },
      { turn: 2 },
      { seen: { x: 'many' } },
      { ended: true, winner: 0 },
      { board: [0, 0, 0, 0, 0, 0, 9, 0, 0, 0, 0, 0], score: [20, 19], turn: 0 },
    ].map((harm) => ({ ...save, state: { ...state, ...harm } })),
  ]
  for (const saved of damaged) expect(reopened(saved)).toBeNull()
})
