export type Rule = 'relay' | 'abapa'
export type Player = 0 | 1

/** Pits 0 to 5 are player 0's near row from left to right, 6 to 11 player 1's far row from right to left. */
export interface AyoState {
  board: number[]
  /** The seeds that each player has captured. */
  score: [number, number]
  turn: Player
  rule: Rule
  moves: number
  /** Moves in a row without a capture. */
  quiet: number
  ended: boolean
  /** Null while the game runs and when it is drawn. */
  winner: Player | null
  /** Why the game ended. */
  reason: string
  /** How often each position has stood on the board since the last capture; older ones cannot come back. */
  seen: Record<string, number>
}

/** One moment of a move, for whoever wants to watch it. */
export interface AyoFrame {
  board: number[]
  score: [number, number]
  hand: number
  /** The pit being worked; −1 when the move is over. */
  active: number
  message: string
}

export interface Turn {
  state: AyoState
  frames: AyoFrame[]
  /** How many seeds left the board, those shared out at the end included. */
  captured: number
  /** Who received the last four of a relay move. */
  lastCapture: Player | null
}

const SEEDS = 48
const LONGEST_RELAY = 2000
const QUIET_MOVES = 80

export const start = (rule: Rule): AyoState => {
  const board = Array<number>(12).fill(4)
  return {
    board,
    score: [0, 0],
    turn: 0,
    rule: rule === 'abapa' ? 'abapa' : 'relay',
    moves: 0,
    quiet: 0,
    ended: false,
    winner: null,
    reason: '',
    seen: { [position(board, 0)]: 1 },
  }
}

/** The pits that the player to move may choose. */
export function legal({ board, turn, rule, ended }: AyoState): number[] {
  if (ended) return []
  const filled = pitsOf(turn).filter((pit) => board[pit]! > 0)
  // Whoever finds the other row empty must feed it.
  if (rule === 'relay' || side(board, other(turn)) > 0) return filled
  return filled.filter((pit) => reaches(board[pit]!, pit, turn))
}

/** The seeds on a player's row. */
export const side = (board: readonly number[], player: Player) =>
  sum(pitsOf(player).map((pit) => board[pit]!))

/** The game after a move. A refusal is an error with a sentence for the player, and the game stays as it was. */
export function play(state: AyoState, pit: number, animate = false): Turn {
  if (!legal(state).includes(pit)) throw new Error('Choose a highlighted pit on your side.')
  const game: AyoState = { ...state, board: [...state.board], score: [...state.score] }
  const frames: AyoFrame[] = []
  const show: Show = (message, active, hand = 0) => {
    if (animate) frames.push({ board: [...game.board], score: [...game.score], hand, active, message })
  }
  const lastCapture = game.rule === 'abapa' ? sowAndCapture(game, pit, show) : relay(game, pit, show)
  game.moves++
  game.quiet = sum(game.score) > sum(state.score) ? 0 : game.quiet + 1
  passTurn(game)
  if (sum(game.board) + sum(game.score) !== SEEDS) throw new Error('Seed conservation error')
  show(game.reason || 'Turn complete.', -1)
  return { state: game, frames, captured: sum(game.score) - sum(state.score), lastCapture }
}

export const seeds = (n: number) => `${n} ${n === 1 ? 'seed' : 'seeds'}`

// ---- A move. These steps complete the copy that the move has made.

type Show = (message: string, active: number, hand?: number) => void

/** One lap of sowing, then the pits of two or three seeds on the other row, back from the last seed. */
function sowAndCapture(game: AyoState, pit: number, show: Show) {
  const { board, score, turn } = game
  let hand = lift(board, pit)
  show(`Lift ${seeds(hand)}.`, pit, hand)
  let at = pit
  while (hand) {
    at = next(at)
    if (at === pit) continue
    board[at]!++
    hand--
    show('Sow one seed.', at, hand)
  }

  const last = at
  const taken: number[] = []
  for (; owner(at) !== turn && [2, 3].includes(board[at]!); at = before(at)) taken.push(at)
  const capture = sum(taken.map((from) => board[from]!))
  if (!capture) return null
  if (capture === side(board, other(turn))) {
    show('No capture: your opponent must keep seeds.', last)
    return null
  }
  for (const from of taken) score[turn] += lift(board, from)
  show(`Capture ${seeds(capture)}.`, last)
  return null
}

/** Sows on from every pit where the last seed finds company; pits that reach four are collected on the way. */
function relay(game: AyoState, pit: number, show: Show) {
  const { board, score, turn } = game
  const met = new Set<string>()
  let lastCapture: Player | null = null
  let from = pit
  let at = pit
  let hand = lift(board, pit)
  show(`Lift ${seeds(hand)}.`, pit, hand)

  for (let step = 0; hand && step < LONGEST_RELAY; step++) {
    at = next(at)
    if (at === from) continue
    board[at]!++
    hand--
    show('Sow one seed.', at, hand)

    if (board[at] === 4) {
      lastCapture = hand ? owner(at) : turn
      score[lastCapture] += lift(board, at)
      show(lastCapture === turn ? 'You collect four seeds.' : 'Other side collects four seeds.', at, hand)
      if (sum(board) + hand <= 8) {
        score[lastCapture] += sum(board) + hand
        board.fill(0)
        show('Last capturer collects the final seeds.', at)
        return lastCapture
      }
    }

    if (!hand && board[at]! > 1) {
      const here = position(board, at)
      if (met.has(here)) {
        shareOut(game, 'Relay position repeated; remaining seeds shared by side.')
        return lastCapture
      }
      met.add(here)
      from = at
      hand = lift(board, at)
      show('Relay: pick up and keep sowing.', at, hand)
    }
  }

  if (hand) {
    board[pit]! += hand
    shareOut(game, 'Long relay ended; remaining seeds shared by side.')
  }
  return lastCapture
}

/** Hands the game to the other player, or ends it where there is nothing left to play for. */
function passTurn(game: AyoState) {
  const { board, score } = game
  if (!game.ended && (Math.max(...score) > SEEDS / 2 || !sum(board)))
    end(game, score[0] === score[1] ? '24–24. An even match.' : 'More than half the seeds captured.')
  game.turn = other(game.turn)
  if (game.ended) return

  const here = position(board, game.turn)
  const earlier = game.quiet ? game.seen : {}
  const times = (earlier[here] ?? 0) + 1
  game.seen = { ...earlier, [here]: times }
  if (!legal(game).length) shareOut(game, 'No legal move remains; each side collects its remaining seeds.')
  else if (times >= 3)
    shareOut(game, 'Position repeated three times; each side collects its remaining seeds.')
  else if (game.quiet >= QUIET_MOVES)
    shareOut(game, '80 turns without a capture; each side collects its remaining seeds.')
}

function shareOut(game: AyoState, reason: string) {
  for (const player of [0, 1] as const) game.score[player] += side(game.board, player)
  game.board.fill(0)
  end(game, reason)
}

function end(game: AyoState, reason: string) {
  game.ended = true
  game.winner = leader(game.score)
  game.reason = reason
}

function lift(board: number[], pit: number) {
  const lifted = board[pit]!
  board[pit] = 0
  return lifted
}

// ---- The board

const next = (pit: number) => (pit + 1) % 12
const before = (pit: number) => (pit + 11) % 12
const other = (player: Player): Player => (player ? 0 : 1)
const pitsOf = (player: Player) => (player ? [6, 7, 8, 9, 10, 11] : [0, 1, 2, 3, 4, 5])
export const owner = (pit: number): Player => (pit < 6 ? 0 : 1)
export const leader = ([near, far]: readonly number[]): Player | null =>
  near === far ? null : near! > far! ? 0 : 1
const position = (board: readonly number[], mark: number) => `${board.join()}|${mark}`
const sum = (numbers: readonly number[]) => numbers.reduce((total, n) => total + n, 0)

/** Whether sowing so many seeds from a pit brings one to the other row. */
const reaches = (count: number, pit: number, player: Player) => count >= 6 - (pit - player * 6)
