/*
 * Checks the rules of the word search without a browser: the word collection, the geometry of
 * lines, the making and judging of rounds, hints, and the restoring of saved rounds. Chance comes
 * from a seeded source, so a failing round can be made again from its number. Cases that need
 * exact cells use a small hand-made grid, five letters wide, instead of a random one.
 */
import { expect, test } from 'vitest'
import { seeded } from '../../lib/random'
import { hint, isSolved, judge, makePuzzle, path, reopened, type WordRound } from './puzzle'
import { LETTERS, WORDS } from './words'

const straight = 'No match. Choose a straight line across, down or diagonally.'

// `makePuzzle` drops words longer than the side of the grid: twelve takes all 77, ten leaves 74 to
// choose from.
test('the collection fits both grids', () => {
  expect(new Set(WORDS).size).toBe(77)
  expect(WORDS.every((word) => /^[A-Z]{3,11}$/.test(word))).toBe(true)
  expect(WORDS.filter((word) => word.length <= 10)).toHaveLength(74)
  expect(LETTERS).toHaveLength(22)
})

// Cells are numbered on a grid ten wide. From 23 to 3 is two rows up, a step of -10. From 0 to 21
// is two down and one across, so no line. 9 and 10 are neighbours by number only: one row down but
// nine columns back.
test.each([
  ['across', 0, 3, [0, 1, 2, 3]],
  ['up', 23, 3, [23, 13, 3]],
  ['down to the left', 5, 23, [5, 14, 23]],
  ['a single letter', 7, 7, [7]],
  ['a knight’s move', 0, 21, []],
  ['over the edge of a row', 9, 10, []],
])('a line %s', (_, a, b, cells) => {
  expect(path(a, b, 10)).toEqual(cells)
})

test('10,000 rounds from chance can be solved to the end, and the same seed makes the same round', () => {
  for (let seed = 0; seed < 10_000; seed++) {
    const size = seed % 2 ? 10 : 12
    let round = makePuzzle(size, seeded(seed))
    // `reopened` serves as the check here: it accepts a round only if every placement spells its
    // word along a straight line.
    if (!reopened(round, size)) throw new Error(`Round ${seed} does not hold its words`)
    for (const word of round.words) {
      const cells = round.placements[word]!
      // Every other word is chosen from its last letter to its first.
      const ends = round.found.length % 2 ? [cells.at(-1)!, cells[0]!] : [cells[0]!, cells.at(-1)!]
      // A line that matches nothing gives the same round back, so a single failure leaves `found`
      // short and shows up in `isSolved` below.
      round = judge(round, path(ends[0]!, ends[1]!, size)).round
    }
    if (!isSolved(round)) throw new Error(`Round ${seed} cannot be solved`)
  }
  expect(makePuzzle(10, seeded(4))).toEqual(makePuzzle(10, seeded(4)))
})

/** KUVE twice: across the top and, backwards, at the end of the last row. */
const twice: WordRound = {
  grid: [...'KUVEA', ...'AAAAA', ...'OAAAA', ...'BAAAA', ...'AEVUK'],
  words: ['KUVE', 'OBA'],
  placements: { KUVE: [0, 1, 2, 3], OBA: [10, 15, 20] },
  found: [],
  hints: 1,
  elapsed: 0,
}

test('the word that the member saw is the one that is marked, in the order of its letters', () => {
  // Cells 21 to 24 read EVUK, which is KUVE backwards. The placement therefore moves from the top
  // row to these cells, turned round to start at the K in 24.
  const { round, message } = judge(twice, path(21, 24, 5))
  expect(round.placements.KUVE).toEqual([24, 23, 22, 21])
  expect(message).toBe('KUVE found! 1 to go.')
  expect(judge(round, path(0, 3, 5))).toEqual({ round, message: 'You have already found that word.' })
  expect(judge(twice, path(0, 2, 5))).toEqual({ round: twice, message: straight })
  expect(judge(twice, path(0, 7, 5))).toEqual({ round: twice, message: straight })
})

test('a hint names the first missing word until none is left', () => {
  // The first hint spends the last one, so the second call gets null although OBA is still
  // missing. The final case has a hint left but no missing word.
  const given = hint({ ...twice, found: ['KUVE'] })!
  expect(given.word).toBe('OBA')
  expect(hint(given.round)).toBeNull()
  expect(hint({ ...twice, found: ['KUVE', 'OBA'] })).toBeNull()
})

test('a saved round comes back as it was left, small damage is put right, and the rest is dropped', () => {
  const made = makePuzzle(12, seeded(1))
  const [first, second] = made.words as [string, string]
  const round = { ...made, found: [second, first], hints: 1, elapsed: 75 }
  expect(reopened(JSON.parse(JSON.stringify(round)), 12)).toEqual(round)
  // Eight copies of one word must shrink to one, or the round would count as solved. Unusable
  // hints go back to three and unusable time to zero.
  expect(reopened({ ...round, found: Array(8).fill(first), hints: 'many', elapsed: null }, 12)).toMatchObject(
    { found: [first], hints: 3, elapsed: 0 },
  )

  const damaged = [
    null,
    { ...round, grid: ['Q', ...round.grid.slice(1)] },
    { ...round, grid: round.grid.slice(1) },
    { ...round, words: Array(8).fill(first) },
    { ...round, placements: null },
    { ...round, placements: { ...round.placements, [first]: [0, 1, 2] } },
  ]
  for (const saved of damaged) expect(reopened(saved, 12)).toBeNull()
  // A sound round of 144 cells is still refused where 100 are expected.
  expect(reopened(round, 10)).toBeNull()
})
