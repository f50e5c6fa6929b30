/** A cell of the 15 by 15 board: row and column from the top left. */
export type Cell = readonly [row: number, column: number]

export const HOUSES = ['Kuve', 'Soriba', 'Ferun', 'Meleku'] as const
export const COLOURS = ['Red', 'Green', 'Gold', 'Blue'] as const

/** Progress of a token along its own colour's way. */
export const YARD = -1
const LAST_ON_TRACK = 50
export const HOME = 56

/** The 52 shared squares in the order of travel. Each colour starts 13 squares after the one before it. */
export const ROUTE: readonly Cell[] = [
  ...line([6, 1], [6, 5]),
  ...line([5, 6], [0, 6]),
  ...line([0, 7], [0, 8]),
  ...line([1, 8], [5, 8]),
  ...line([6, 9], [6, 14]),
  ...line([7, 14], [8, 14]),
  ...line([8, 13], [8, 9]),
  ...line([9, 8], [14, 8]),
  ...line([14, 7], [14, 6]),
  ...line([13, 6], [9, 6]),
  ...line([8, 5], [8, 0]),
  ...line([7, 0], [6, 0]),
]

/** The five squares of each colour that nobody else enters. */
export const LANES: readonly (readonly Cell[])[] = [
  line([7, 1], [7, 5]),
  line([1, 7], [5, 7]),
  line([7, 13], [7, 9]),
  line([13, 7], [9, 7]),
]

/** Squares of the shared track on which nobody is sent back: the starts, and eight steps after each. */
export const SAFE: readonly number[] = [0, 8, 13, 21, 26, 34, 39, 47]

const YARDS: readonly Cell[] = [
  [1, 1],
  [1, 10],
  [10, 10],
  [10, 1],
]

/** The shared square on which a token stands, or null in the yard, in its lane and at home. */
export const square = (colour: number, progress: number) =>
  progress >= 0 && progress <= LAST_ON_TRACK ? (colour * 13 + progress) % 52 : null

export function position(colour: number, progress: number, token: number): Cell {
  if (progress < 0) {
    const [row, column] = YARDS[colour]!
    return [row + (token < 2 ? 1 : 3), column + (token % 2 ? 3 : 1)]
  }
  if (progress >= HOME) return [7, 7]
  return ROUTE[square(colour, progress) ?? -1] ?? LANES[colour]![progress - LAST_ON_TRACK - 1]!
}

function line(from: Cell, to: Cell): Cell[] {
  const steps = Math.max(Math.abs(to[0] - from[0]), Math.abs(to[1] - from[1]))
  const [down, right] = [Math.sign(to[0] - from[0]), Math.sign(to[1] - from[1])]
  return Array.from({ length: steps + 1 }, (_, i) => [from[0] + i * down, from[1] + i * right] as const)
}
