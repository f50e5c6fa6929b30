import type { Random } from '../../lib/random'
import { type Board, colourAt, type Special } from './sweets'

const rowOf = (cell: number) => around(cell, 0, 7)
const columnOf = (cell: number) => around(cell, 7, 0)

/** The cells at most so many rows and columns away, the cell itself included. */
function around(cell: number, rows: number, columns: number) {
  const cells: number[] = []
  for (let row = Math.max(0, (cell >> 3) - rows); row <= Math.min(7, (cell >> 3) + rows); row++) {
    for (
      let column = Math.max(0, (cell & 7) - columns);
      column <= Math.min(7, (cell & 7) + columns);
      column++
    )
      cells.push(row * 8 + column)
  }
  return cells
}

const ofColour = (board: Board, colour: number) =>
  board.flatMap((_, cell) => (colour >= 0 && colourAt(board, cell) === colour ? [cell] : []))

/** All that goes when these cells are cleared: every special sweet among them fires, and those that it hits too. */
export function expand(cells: Iterable<number>, board: Board, random: Random): Set<number> {
  const cleared = new Set(cells)
  // A set hands out what is added while it is walked, so each sweet fires once.
  for (const cell of cleared) {
    for (const hit of blast(cell, board[cell]?.s ?? '', board, random)) cleared.add(hit)
  }
  return cleared
}

function blast(cell: number, special: Special, board: Board, random: Random): number[] {
  if (special === 'row') return rowOf(cell)
  if (special === 'col') return columnOf(cell)
  if (special === 'wrap') return around(cell, 1, 1)
  return special === 'orb' ? ofColour(board, Math.floor(random() * 6)) : []
}

/**
 * What two special sweets clear together once they have changed places, or null when they do nothing. A globe
 * and a stripe first turn a whole colour into stripes.
 */
export function combo(board: Board, a: number, b: number): number[] | null {
  const kinds = [board[a]!.s, board[b]!.s]
  if (kinds[0] === 'orb' && kinds[1] === 'orb') return board.map((_, cell) => cell)
  if (kinds.includes('orb')) return kinds[0] === 'orb' ? withGlobe(board, a, b) : withGlobe(board, b, a)
  if (!kinds[0] || !kinds[1]) return null

  const bursts = kinds.filter((kind) => kind === 'wrap').length
  return [a, b].flatMap((cell) => {
    if (bursts === 2) return around(cell, 2, 2)
    return [...around(cell, bursts, 7), ...around(cell, 7, bursts)]
  })
}

function withGlobe(board: Board, globe: number, other: number) {
  const { c, s } = board[other]!
  const same = ofColour(board, c)
  board[globe] = { c: -1, s: '' }
  if (s === 'row' || s === 'col') for (const cell of same) board[cell] = { c, s: cell % 2 ? 'row' : 'col' }
  return [globe, ...same, ...(s === 'wrap' ? same.flatMap((cell) => around(cell, 1, 1)) : [])]
}
