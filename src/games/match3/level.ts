import { nextState, type Random, shuffle as shuffled } from '../../lib/random'
import { combo, expand } from './blasts'
import { adjacent, type Board, colourAt, findMove, matches, type Sweet } from './sweets'

/** The twelve stops of the journey. */
export const places = [
  'Kuve',
  'Soriba',
  'Ferun',
  'Meleku',
  'Gembo',
  'Tasilu',
  'Hamdi',
  'Pelusa',
  'Karondu',
  'Dabrin',
  'Arkelo Hills',
  'Oke Arkelo',
]

export interface Level {
  version: 1
  level: number
  place: string
  board: Sweet[]
  /** Layers of sugar glass on each square. Glass stays when the sweets fall. */
  jelly: number[]
  score: number
  target: number
  /** Moves left. */
  moves: number
  /** The state of the level's own chance: the same seed and moves always give the same game. */
  rng: number
  phase: 'playing' | 'won' | 'lost'
  /** Moves made. */
  turns: number
}

/** One moment of a move. */
export interface Frame {
  board: Board
  jelly: number[]
  score: number
  moves: number
  /** The cells that are being cleared. */
  clear: number[]
  message: string
  /** How far away each sweet was a moment ago, as a difference of cell numbers. */
  travel?: number[]
}

export interface Turn {
  valid: boolean
  state: Level
  frames: Frame[]
  message: string
}

export const goalOf = (level: number) => 3000 + (level - 1) * 1200
export const movesOf = (level: number) => 24 + Math.min(8, level - 1)
export const glassOf = (level: number) => (level < 3 ? 0 : Math.min(60, (level - 2) * 6))
export const layersLeft = (jelly: readonly number[]) => jelly.reduce((all, layers) => all + layers, 0)

const LONGEST_CASCADE = 40

export function start(stop: number, seed: number): Level {
  const level = Math.min(12, Math.max(1, Math.trunc(stop) || 1))
  const state: Level = {
    version: 1,
    level,
    place: places[level - 1]!,
    board: [],
    jelly: Array(64).fill(0),
    score: 0,
    target: goalOf(level),
    moves: movesOf(level),
    rng: seed >>> 0 || 1234567,
    phase: 'playing',
    turns: 0,
  }
  state.board = playableBoard(chanceOf(state))
  const squares = glassOf(level) ? shuffled([...state.board.keys()], chanceOf(state)) : []
  for (const cell of squares.slice(0, glassOf(level))) state.jelly[cell] = level < 8 ? 1 : 2
  return state
}

/** Tries to swap two neighbours. A swap that does nothing costs nothing; the given level stays as it was. */
export function swap(state: Level, a: number, b: number): Turn {
  const refuse = (message: string): Turn => ({ valid: false, state, frames: [], message })
  if (state.phase !== 'playing' || !adjacent(a, b)) return refuse('Choose two neighbouring sweets.')

  const next: Level = { ...state, jelly: [...state.jelly] }
  const random = chanceOf(next)
  const board: Board = [...state.board]
  board[a] = state.board[b]!
  board[b] = state.board[a]!
  let together = combo(board, a, b)
  let groups = matches(board, [b, a])
  if (!together && !groups.length) return refuse('That swap makes no match. No move used.')

  const frames: Frame[] = []
  const show = (message: string, { clear = [] as number[], travel }: Partial<Frame> = {}) => {
    const { jelly, score, moves } = next
    frames.push({ board: [...board], jelly: [...jelly], score, moves, clear, message, travel })
  }
  next.moves--
  next.turns++
  show('Swapped.', { travel: board.map((_, cell) => (cell === a ? b - a : cell === b ? a - b : 0)) })

  let wave = 0
  while (together || groups.length) {
    wave++
    const times = Math.min(5, wave)
    const made = together ? [] : groups.filter(({ special }) => special)
    const clear = expand(together ?? groups.flatMap(({ cells }) => cells), board, random)
    for (const { anchor } of made) clear.delete(anchor)
    show(wave === 1 ? 'Rovor ozadu!' : `Cascade ×${times}!`, { clear: [...clear] })

    for (const { anchor, special } of made)
      board[anchor] = { c: special === 'orb' ? -1 : colourAt(board, anchor), s: special }
    for (const cell of clear) {
      board[cell] = null
      next.jelly[cell] = Math.max(0, next.jelly[cell]! - 1)
    }
    next.score += clear.size * 60 * times
    show(made.length ? 'Special sweet created!' : 'Sweets cleared.')

    show('Fresh sweets fall into place.', { travel: fall(board, random) })
    together = null
    groups = matches(board)
    if (wave === LONGEST_CASCADE) {
      mix(board, random)
      groups = []
      show('Long cascade finished. Fresh playable board.')
    }
  }

  next.phase = phaseOf(next)
  if (next.phase === 'won') show('Level complete!')
  else if (next.phase === 'lost') show('No moves left. You can retry for free.')
  else if (!findMove(board)) {
    mix(board, random)
    show('No moves available. Free reshuffle.')
  }
  next.board = board as Sweet[]
  return { valid: true, state: next, frames, message: closing(next, wave) }
}

function closing({ phase }: Level, waves: number) {
  if (phase === 'won') return 'Level complete!'
  if (phase === 'lost') return 'Out of moves. Retry whenever you like.'
  return waves > 1 ? `${waves} cascades! Choose your next swap.` : 'Good match. Choose your next swap.'
}

/** Lays the level's sweets out anew, so that nothing matches yet and something can. */
export const shuffle = (state: Level) => mix(state.board, chanceOf(state))

/** A level that was left in the middle can be played on only if all of this holds. */
export function valid(value: unknown): value is Level {
  const state = value as Level
  const whole = (n: unknown, from: number, to = Number.MAX_SAFE_INTEGER) =>
    Number.isInteger(n) && (n as number) >= from && (n as number) <= to
  return (
    state?.version === 1 &&
    whole(state.level, 1, 12) &&
    isList(state.board) &&
    state.board.every(
      (sweet) =>
        whole(sweet?.c, -1, 5) &&
        ['', 'row', 'col', 'wrap', 'orb'].includes(sweet.s) &&
        (sweet.c === -1) === (sweet.s === 'orb'),
    ) &&
    isList(state.jelly) &&
    state.jelly.every((layers) => whole(layers, 0, 2)) &&
    whole(state.score, 0) &&
    whole(state.moves, 0, 32) &&
    whole(state.rng, 0, 2 ** 32 - 1) &&
    state.target === goalOf(state.level) &&
    whole(state.turns, 0) &&
    state.phase === phaseOf(state) &&
    !matches(state.board).length &&
    (state.phase !== 'playing' || findMove(state.board) !== null)
  )
}

const isList = (list: unknown) => Array.isArray(list) && list.length === 64

/** How a level stands between two moves. */
function phaseOf({ score, target, jelly, moves }: Level): Level['phase'] {
  if (score >= target && !layersLeft(jelly)) return 'won'
  return moves ? 'playing' : 'lost'
}

// ---- Filling the board

const chanceOf = (state: Level): Random => {
  return () => {
    state.rng = nextState(state.rng)
    return state.rng / 2 ** 32
  }
}

const anySweet = (random: Random): Sweet => ({ c: Math.floor(random() * 6), s: '' })

/** A board on which nothing matches yet and something can. */
function playableBoard(random: Random): Sweet[] {
  const board: Sweet[] = []
  while (board.length < 64) {
    const cell = board.length
    const sweet = anySweet(random)
    const lines = (step: number) =>
      colourAt(board, cell - step) === sweet.c && colourAt(board, cell - 2 * step) === sweet.c
    if (!(cell % 8 > 1 && lines(1)) && !(cell > 15 && lines(8))) board.push(sweet)
  }
  return findMove(board) ? board : playableBoard(random)
}

/** Puts the sweets of a board in another playable order; only if there is hardly any, new ones come. */
function mix(board: Board, random: Random) {
  const fresh = () => {
    for (let attempt = 0; attempt < 300; attempt++) {
      const order = shuffled(board, random)
      if (!matches(order).length && findMove(order)) return order
    }
    return playableBoard(random)
  }
  board.splice(0, 64, ...fresh())
}

/** Lets the sweets fall into the gaps and new ones after them; says how far each has come. */
function fall(board: Board, random: Random): number[] {
  const travel = Array<number>(64).fill(0)
  for (let column = 0; column < 8; column++) {
    let gap = 0
    for (let cell = 56 + column; cell >= 0; cell -= 8) {
      if (!board[cell]) gap += 8
      else if (gap) {
        board[cell + gap] = board[cell]!
        travel[cell + gap] = -gap
      }
    }
    for (let cell = column + gap - 8; cell >= 0; cell -= 8) {
      board[cell] = anySweet(random)
      travel[cell] = -gap
    }
  }
  return travel
}
