/** What a sweet does when it is cleared: a row or a column, the square around it, or every sweet of a colour. */
export type Special = '' | 'row' | 'col' | 'wrap' | 'orb'

export interface Sweet {
  /** Colour 0 to 5; −1 for a globe, which has none. */
  c: number
  s: Special
}

/** 64 cells, row by row from the top. A cell is empty only in the middle of a move. */
export type Board = (Sweet | null)[]

export interface Match {
  cells: number[]
  special: Special
  /** Where the special sweet appears. */
  anchor: number
}

interface Run {
  way: 'row' | 'col'
  cells: number[]
}

const LINES: Run[] = [0, 1, 2, 3, 4, 5, 6, 7].flatMap((k) => [
  { way: 'row', cells: [0, 1, 2, 3, 4, 5, 6, 7].map((i) => k * 8 + i) },
  { way: 'col', cells: [0, 1, 2, 3, 4, 5, 6, 7].map((i) => i * 8 + k) },
])

/** The sweets that match, each with what touches it. `preferred` cells receive the special sweet if they can. */
export function matches(board: Board, preferred: number[] = []): Match[] {
  let groups: Run[][] = []
  for (const run of runs(board)) {
    const touching = groups.filter((group) => group.some(({ cells }) => meet(cells, run.cells))).reverse()
    groups = [...groups.filter((group) => !touching.includes(group)), [run, ...touching.flat()]]
  }
  return groups.map((group) => {
    const cells = [...new Set(group.flatMap((run) => run.cells))]
    const crossing = cells.find((cell) => group.filter((run) => run.cells.includes(cell)).length > 1)
    const middle = group[0]!.cells[group[0]!.cells.length >> 1]!
    const anchor = preferred.find((cell) => cells.includes(cell)) ?? crossing ?? middle
    return { cells, special: reward(group), anchor }
  })
}

/** Lines of three or more of one colour, row and column in turn from the top left. */
function runs(board: Board) {
  const found: Run[] = []
  for (const { way, cells } of LINES) {
    for (let from = 0; from < 6; ) {
      const colour = colourAt(board, cells[from]!)
      let to = from + 1
      while (to < 8 && colour >= 0 && colourAt(board, cells[to]!) === colour) to++
      if (to - from > 2) found.push({ way, cells: cells.slice(from, to) })
      from = to
    }
  }
  return found
}

function reward(group: Run[]): Special {
  if (group.some(({ cells }) => cells.length > 4)) return 'orb'
  if (group.length > 1) return 'wrap'
  return group[0]!.cells.length === 4 ? group[0]!.way : ''
}

/** The first pair of neighbours on a settled board whose swap counts as a move, or null. */
export function findMove(board: Board): [number, number] | null {
  for (let a = 0; a < 64; a++) {
    for (const b of [a + 1, a + 8]) {
      if (adjacent(a, b) && counts(board, a, b)) return [a, b]
    }
  }
  return null
}

function counts(board: Board, a: number, b: number) {
  const [one, other] = [board[a]!, board[b]!]
  if (one.s === 'orb' || other.s === 'orb' || (one.s && other.s)) return true
  const swapped = [...board]
  swapped[a] = other
  swapped[b] = one
  return inLine(swapped, a) || inLine(swapped, b)
}

/** Whether a sweet stands in a line of three. */
function inLine(board: Board, cell: number) {
  const colour = colourAt(board, cell)
  const reach = (step: number) => {
    let length = 0
    for (let at = cell; adjacent(at, at + step) && colourAt(board, at + step) === colour; at += step) length++
    return length
  }
  return colour >= 0 && (reach(-1) + reach(1) > 1 || reach(-8) + reach(8) > 1)
}

/** Whether two cells of the board lie side by side. */
export const adjacent = (a: number, b: number) =>
  Number.isInteger(a) &&
  Number.isInteger(b) &&
  Math.min(a, b) >= 0 &&
  Math.max(a, b) < 64 &&
  Math.abs((a >> 3) - (b >> 3)) + Math.abs((a & 7) - (b & 7)) === 1

export const colourAt = (board: Board, cell: number) => board[cell]?.c ?? -1
const meet = (a: number[], b: number[]) => a.some((cell) => b.includes(cell))
