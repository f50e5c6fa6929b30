import { type Random, shuffle } from '../../lib/random'
import { LETTERS, WORDS } from './words'

/** A square of letters. Cells count row by row from the top left. */
export interface WordRound {
  grid: string[]
  /** Longest first. */
  words: string[]
  /** For each word the cells of its letters, in the word's own order. */
  placements: Record<string, number[]>
  found: string[]
  /** Hints left. */
  hints: number
  /** Seconds of play. */
  elapsed: number
}

export const COUNT = 8
const HINTS = 3

const DIRECTIONS = [
  [0, 1],
  [1, 0],
  [1, 1],
  [-1, 1],
  [0, -1],
  [-1, 0],
  [-1, -1],
  [1, -1],
] as const

export function makePuzzle(size: number, random: Random): WordRound {
  const words = shuffle(
    WORDS.filter((word) => word.length <= size),
    random,
  )
    .slice(0, COUNT)
    .sort((a, b) => b.length - a.length)
  const grid = Array<string>(size * size).fill('')
  const placements: WordRound['placements'] = {}
  for (const word of words) {
    const free = places(grid, size, word)
    if (!free.length) return makePuzzle(size, random)
    const [start, step] = free[Math.floor(random() * free.length)]!
    placements[word] = Array.from(word, (letter, i) => {
      grid[start + i * step] = letter
      return start + i * step
    })
  }
  return {
    grid: grid.map((letter) => letter || LETTERS[Math.floor(random() * LETTERS.length)]!),
    words,
    placements,
    found: [],
    hints: HINTS,
    elapsed: 0,
  }
}

/** The first cell and the step of every line that can take the word. Crossing words share a letter. */
function places(grid: readonly string[], size: number, word: string) {
  const lines: [start: number, step: number][] = []
  for (let start = 0; start < grid.length; start++) {
    for (const [down, across] of DIRECTIONS) {
      const row = Math.floor(start / size) + down * (word.length - 1)
      const column = (start % size) + across * (word.length - 1)
      if (row < 0 || row >= size || column < 0 || column >= size) continue
      const step = down * size + across
      let i = 0
      while (i < word.length && (!grid[start + i * step] || grid[start + i * step] === word[i])) i++
      if (i === word.length) lines.push([start, step])
    }
  }
  return lines
}

/** The cells of the straight line from a to b; none when they do not lie on one. */
export function path(a: number, b: number, size: number): number[] {
  const down = Math.floor(b / size) - Math.floor(a / size)
  const across = (b % size) - (a % size)
  if (down && across && Math.abs(down) !== Math.abs(across)) return []
  const step = Math.sign(down) * size + Math.sign(across)
  return Array.from({ length: Math.max(Math.abs(down), Math.abs(across)) + 1 }, (_, i) => a + i * step)
}

export const sizeOf = ({ grid }: WordRound) => Math.sqrt(grid.length)
export const isSolved = ({ words, found }: WordRound) => found.length === words.length

/** What comes of a line that the member has drawn: the round afterwards and a sentence. */
export function judge(round: WordRound, line: number[]): { round: WordRound; message: string } {
  const letters = line.map((cell) => round.grid[cell])
  const reads = (cells: (string | undefined)[]) => round.words.find((word) => word === cells.join(''))
  const forwards = reads(letters)
  const word = forwards ?? reads([...letters].reverse())
  if (!word) return { round, message: 'No match. Choose a straight line across, down or diagonally.' }
  if (round.found.includes(word)) return { round, message: 'You have already found that word.' }

  // A word may stand twice in the grid; the one that the member saw counts.
  const placements = { ...round.placements, [word]: forwards ? line : [...line].reverse() }
  const next = { ...round, placements, found: [...round.found, word] }
  const missing = next.words.length - next.found.length
  return {
    round: next,
    message: missing
      ? `${word} found! ${missing} to go.`
      : `You found all ${COUNT} Arkelo words. Well played!`,
  }
}

/** Uses up a hint on the first word still missing. Null without a hint or a missing word. */
export function hint(round: WordRound): { round: WordRound; word: string } | null {
  const word = round.words.find((word) => !round.found.includes(word))
  return word && round.hints ? { round: { ...round, hints: round.hints - 1 }, word } : null
}

/** A round that was left in the middle, with small damage put right; null when its letters or words do not fit. */
export function reopened(saved: unknown, size: number): WordRound | null {
  const { grid, words, placements, found, hints, elapsed } = (saved ?? {}) as WordRound
  const sound =
    Array.isArray(grid) &&
    grid.length === size * size &&
    grid.every((letter) => LETTERS.includes(letter)) &&
    Array.isArray(words) &&
    new Set(words).size === COUNT &&
    words.length === COUNT &&
    words.every((word) => WORDS.includes(word) && isPlaced(word, placements?.[word], grid, size))
  if (!sound) return null
  return {
    grid,
    words,
    placements: Object.fromEntries(words.map((word) => [word, placements[word]!])),
    found: Array.isArray(found) ? [...new Set(found)].filter((word) => words.includes(word)) : [],
    hints: Number.isInteger(hints) && hints >= 0 && hints <= HINTS ? hints : HINTS,
    elapsed: Number.isFinite(elapsed) && elapsed >= 0 ? elapsed : 0,
  }
}

const isPlaced = (word: string, cells: unknown, grid: string[], size: number) =>
  Array.isArray(cells) &&
  cells.length === word.length &&
  cells.every((cell, i) => Number.isInteger(cell) && grid[cell] === word[i]) &&
  path(cells[0], cells.at(-1), size).join() === cells.join()
