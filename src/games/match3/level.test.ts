import { describe, expect, test } from 'vitest'
import { seeded } from '../../lib/random'
import { glassOf, goalOf, type Level, layersLeft, movesOf, shuffle, start, swap, valid } from './level'
import { reopened } from './saved'
import { adjacent, type Board, findMove, matches, type Special, type Sweet } from './sweets'

const SPECIALS: Record<string, Special> = { '-': 'row', '|': 'col', '*': 'wrap' }

/**
 * A board without matches, with these sweets put in from a cell on: a digit is a colour, followed by - or | for a
 * stripe or * for a burst; @ is a globe and . leaves the cell as it is.
 */
function boardOf(pieces: Record<number, string>): Sweet[] {
  const board: Sweet[] = Array.from({ length: 64 }, (_, cell) => ({
    c: 2 + (((cell & 7) + 2 * (cell >> 3)) % 4),
    s: '',
  }))
  for (const [from, text] of Object.entries(pieces)) {
    const sweets = text.match(/\d[-|*]?|@|\./g)!
    sweets.forEach((sweet, i) => {
      if (sweet === '@') board[Number(from) + i] = { c: -1, s: 'orb' }
      else if (sweet !== '.') board[Number(from) + i] = { c: Number(sweet[0]), s: SPECIALS[sweet[1]!] ?? '' }
    })
  }
  return board
}

const levelOf = (board: Sweet[], extra: Partial<Level> = {}): Level => ({ ...start(1, 5), board, ...extra })

const rows = (...numbers: number[]) =>
  numbers.flatMap((row) => [0, 1, 2, 3, 4, 5, 6, 7].map((i) => row * 8 + i))
const columns = (...numbers: number[]) =>
  numbers.flatMap((k) => [0, 1, 2, 3, 4, 5, 6, 7].map((i) => i * 8 + k))
const sorted = (cells: Iterable<number>) => [...new Set(cells)].sort((a, b) => a - b)
const ofColour = (board: Board, colour: number) =>
  board.flatMap((sweet, cell) => (sweet!.c === colour ? [cell] : []))

describe('what a match makes', () => {
  test.each<[string, Record<number, string>, number[], Match[]]>([
    ['three make nothing', { 16: '000' }, [], [{ cells: [16, 17, 18], special: '', anchor: 17 }]],
    ['four in a row', { 16: '0000' }, [16], [{ cells: [16, 17, 18, 19], special: 'row', anchor: 16 }]],
    [
      'four in a column, in a cascade',
      { 1: '0', 9: '0', 17: '0', 25: '0' },
      [],
      [{ cells: [1, 9, 17, 25], special: 'col', anchor: 17 }],
    ],
    [
      'an L',
      { 16: '000', 24: '0', 32: '0' },
      [40],
      [{ cells: [16, 17, 18, 24, 32], special: 'wrap', anchor: 16 }],
    ],
    [
      'an L with a five in it',
      { 16: '00000', 24: '0', 32: '0' },
      [18],
      [{ cells: [16, 17, 18, 19, 20, 24, 32], special: 'orb', anchor: 18 }],
    ],
    ['a globe between two pairs', { 16: '00@00' }, [], []],
  ])('%s', (_, pieces, preferred, groups) => {
    expect(matches(boardOf(pieces), preferred)).toEqual(groups)
  })
})
type Match = ReturnType<typeof matches>[number]

describe('what two sweets clear together', () => {
  const board = boardOf({ 27: '0' })
  test.each<[string, string, (board: Board) => number[]]>([
    ['two globes', '@@', () => rows(0, 1, 2, 3, 4, 5, 6, 7)],
    ['a globe and a plain sweet', '@2', (board) => [28, ...ofColour(board, 2)]],
    [
      'two bursts',
      '0*1*',
      () => [8, 16, 24, 32, 40].flatMap((row) => [1, 2, 3, 4, 5, 6].map((i) => row + i)),
    ],
    ['a burst and a stripe', '0*1-', () => [...rows(2, 3, 4), ...columns(2, 3, 4, 5)]],
    ['two stripes', '0-1-', () => [...rows(3), ...columns(3, 4)]],
  ])('%s', (_, pair, cleared) => {
    const level = levelOf(boardOf({ 27: pair }))
    const { frames, state } = swap(level, 27, 28)
    const [swapped, clearing] = frames
    expect(sorted(clearing!.clear)).toEqual(sorted(cleared(swapped!.board)))
    expect(frames[2]!.score).toBe(clearing!.clear.length * 60)
    expect(state.moves).toBe(level.moves - 1)
  })

  test('a globe and a stripe turn a whole colour into stripes', () => {
    const { frames } = swap(levelOf(boardOf({ 27: '@2-' })), 27, 28)
    const stripes = ofColour(board, 2)
    expect(stripes.length).toBeGreaterThan(8)
    for (const cell of stripes)
      expect(frames[1]!.clear).toEqual(expect.arrayContaining(cell % 2 ? rows(cell >> 3) : columns(cell & 7)))
  })
})

test('a swap that does nothing costs nothing', () => {
  const level = levelOf(boardOf({ 27: '0-' }))
  const refused = (message: string) => ({ valid: false, state: level, frames: [], message })
  expect(swap(level, 27, 28)).toEqual(refused('That swap makes no match. No move used.'))
  expect(swap(level, 7, 8)).toEqual(refused('Choose two neighbouring sweets.'))
  expect(swap({ ...level, phase: 'lost' }, 27, 28).message).toBe('Choose two neighbouring sweets.')
})

test('a new special sweet keeps the glass under it; a stripe that is hit fires', () => {
  const level = levelOf(boardOf({ 24: '00.0-', 34: '0' }), { jelly: Array(64).fill(2) })
  const untouched = structuredClone(level)
  const { frames } = swap(level, 34, 26)
  expect(sorted(frames[1]!.clear)).toEqual(rows(3).filter((cell) => cell !== 26))
  const after = frames[2]!
  expect(after.board[26]).toEqual({ c: 0, s: 'row' })
  expect(after.jelly.slice(24, 32)).toEqual([1, 1, 2, 1, 1, 1, 1, 1])
  expect(after.score).toBe(7 * 60)
  expect(level).toEqual(untouched)
})

test('the last move may win; without it the level is lost', () => {
  const last = levelOf(boardOf({ 24: '00.', 34: '0' }), { moves: 1 })
  expect(swap({ ...last, score: 2900 }, 34, 26)).toMatchObject({
    message: 'Level complete!',
    state: { phase: 'won', moves: 0 },
  })
  expect(swap({ ...last, score: 2900, jelly: Array(64).fill(2) }, 34, 26).state.phase).toBe('lost')
})

test('the journey grows from stop to stop', () => {
  const table = [1, 3, 8, 12].map((level) => [level, goalOf(level), movesOf(level), glassOf(level)])
  expect(table).toEqual([
    [1, 3000, 24, 0],
    [3, 5400, 26, 6],
    [8, 11400, 31, 36],
    [12, 16200, 32, 60],
  ])
  expect(layersLeft(start(8, 1).jelly)).toBe(72)
  expect(start(99, 0)).toMatchObject({ level: 12, place: 'Oke Arkelo' })
})

test('10,000 levels played by chance come to a legal end, and the same seed brings the same game', () => {
  const whole = (seed: number) => {
    const random = seeded(seed)
    let level = start(1 + (seed % 12), seed)
    while (level.phase === 'playing') {
      const move = anyMove(level.board, random)
      const turn = swap(level, ...move)
      if (!turn.valid || turn.state.turns !== level.turns + 1) throw new Error(`Level ${seed} is stuck`)
      level = turn.state
    }
    if (!valid(level)) throw new Error(`Level ${seed} ended out of order`)
    return level
  }
  const ends = { won: 0, lost: 0, playing: 0 }
  for (let seed = 1; seed <= 10_000; seed++) ends[whole(seed).phase]++
  expect(Math.min(ends.won, ends.lost)).toBeGreaterThan(100)
  expect(whole(7)).toEqual(whole(7))
})

/** A pair from somewhere on the board that does something. */
function anyMove(board: Board, random: () => number): [number, number] {
  for (let attempt = 0; attempt < 20; attempt++) {
    const a = Math.floor(random() * 64)
    const b = a + (random() < 0.5 ? 1 : 8)
    if (!adjacent(a, b)) continue
    const swapped = [...board]
    swapped[a] = board[b]!
    swapped[b] = board[a]!
    if (matches(swapped).length) return [a, b]
  }
  return findMove(board)!
}

test('a reshuffle keeps the sweets and leaves a playable board', () => {
  const level = levelOf(boardOf({ 27: '@0-1*' }))
  const before = level.board.map((sweet) => JSON.stringify(sweet)).sort()
  shuffle(level)
  expect(level.board.map((sweet) => JSON.stringify(sweet)).sort()).toEqual(before)
  expect(valid(level)).toBe(true)
})

test('a saved level is taken only when it can be played on', () => {
  const level = swap(start(8, 3), ...findMove(start(8, 3).board)!).state
  expect(valid(JSON.parse(JSON.stringify(level)))).toBe(true)
  const damaged = [
    null,
    { ...level, board: [{ c: 2, s: 'orb' }, ...level.board.slice(1)] },
    { ...level, jelly: [3, ...level.jelly.slice(1)] },
    { ...level, moves: 33 },
    { ...level, moves: 0 },
    { ...level, phase: 'won' },
    { ...level, target: 3000 },
    { ...level, board: boardOf({ 0: '000' }) },
  ]
  for (const saved of damaged) expect(valid(saved)).toBe(false)
})

test.each([
  ['as it was left', start(3, 1), 5, { level: 3, highest: 5 }],
  ['without a level beyond the open stops', start(6, 1), 5, { level: undefined, highest: 5 }],
  ['from the first stop when the last one is unreadable', start(1, 1), 'many', { level: 1, highest: 1 }],
  [
    'with the stop that a win has opened',
    { ...start(2, 1), phase: 'won', score: 4200 },
    2,
    { level: 2, highest: 3 },
  ],
])('a journey goes on %s', (_, state, highest, expected) => {
  const journey = reopened({ state, highest })
  expect({ level: journey.state?.level, highest: journey.highest }).toEqual(expected)
})
