/**
 * The rules of Whot as plain functions: a round goes in, a new round comes out. Nothing here draws, waits or
 * saves, and whoever hands in the same random numbers gets the same round again. The database plays online
 * rounds by the same rules; `cases.ts` holds both to them.
 */

import { type Random, shuffle, unforeseen } from '../../lib/random'

export const SHAPES = ['Circle', 'Triangle', 'Cross', 'Square', 'Star'] as const
export const SPECIALS = [1, 2, 5, 8, 14] as const
export const BOT_NAMES = ['Karondu', 'Bisi', 'Tunde', 'Kemi'] as const

export type Shape = (typeof SHAPES)[number]
export type Special = (typeof SPECIALS)[number]
export interface Card {
  id: number
  shape: Shape | 'Whot'
  n: number
}

/** The house rules of a table: whether a special may end the round, and which picks may be passed on. */
export interface Config {
  mode: 'quick' | 'tournament'
  win: Record<Special, boolean>
  defend: Record<2 | 5, boolean>
}

export interface WaitingPick {
  /** The number that passes the pick on. */
  n: 2 | 5
  total: number
}

export interface Round {
  /** The market, face down; cards come from its end. */
  stock: Card[]
  hands: Card[][]
  /** The last card lies on top. */
  discard: Card[]
  shape: Shape
  turn: number
  winner: number | 'tie' | null
  phase: 'playing' | 'finished'
  message: string
  moves: number
  /** Draws in a row that found nothing left to draw. */
  stalls: number
  pending: WaitingPick | null
  called: boolean[]
  players: string[]
  cfg: Config
}

/** What decides whether a card may be played. Who holds no other hands tells the size of the mover's own. */
export interface Table extends Pick<Round, 'phase' | 'shape' | 'turn'> {
  discard: Card[]
  hands?: Card[][]
  handLen?: number
  pending?: WaitingPick | null
  cfg?: unknown
}

type Move = { type: 'lastcard' } | { type: 'draw' } | { type: 'play'; index: number; call?: Shape }

export const DEFAULT_CFG: Config = {
  mode: 'quick',
  win: { 1: true, 2: true, 5: true, 8: true, 14: true },
  defend: { 2: true, 5: true },
}

/** A complete configuration from anything that was stored or sent. */
export function cleanCfg(given: unknown): Config {
  const cfg = record(given)
  const win = record(cfg.win)
  const defend = record(cfg.defend)
  return {
    mode: cfg.mode === 'tournament' ? 'tournament' : 'quick',
    win: {
      1: win[1] !== false,
      2: win[2] !== false,
      5: win[5] !== false,
      8: win[8] !== false,
      14: win[14] !== false,
    },
    defend: { 2: defend[2] !== false, 5: defend[5] !== false },
  }
}

const LONG = [1, 2, 3, 4, 5, 7, 8, 10, 11, 12, 13, 14]
const SHORT = [1, 2, 3, 5, 7, 10, 11, 13, 14]
const PRINTED: [Card['shape'], number[]][] = [
  ['Circle', LONG],
  ['Triangle', LONG],
  ['Cross', SHORT],
  ['Square', SHORT],
  ['Star', [1, 2, 3, 4, 5, 7, 8]],
  ['Whot', [20, 20, 20, 20, 20]],
]

export const deck = (): Card[] =>
  PRINTED.flatMap(([shape, numbers]) => numbers.map((n) => ({ shape, n }))).map((card, id) => ({
    id,
    ...card,
  }))

/** Deals a round for the member and one to four computer players. */
export function start(rng: Random = unforeseen, bots = 1, cfg: unknown = DEFAULT_CFG): Round {
  const stock = shuffle(deck(), rng)
  const hands = Array.from({ length: 1 + botCount(bots) }, () => stock.splice(0, 5))
  const [opening] = stock.splice(
    stock.findIndex((card) => card.n !== 20 && !isSpecial(card.n)),
    1,
  ) as [Card]
  return {
    stock,
    hands,
    discard: [opening],
    shape: opening.shape as Shape,
    turn: 0,
    winner: null,
    phase: 'playing',
    message: 'Your turn. Match the shape or number.',
    moves: 0,
    stalls: 0,
    pending: null,
    called: hands.map(() => false),
    players: seatNames(hands.length),
    cfg: cleanCfg(cfg),
  }
}

export const botCount = (wanted: unknown) => Math.min(4, Math.max(1, Math.trunc(Number(wanted)) || 1))

export const seatNames = (seats: number): string[] => ['You', ...BOT_NAMES.slice(0, seats - 1)]

/** Whether this card may be played now. */
export function canPlay(table: Table, card: Card | undefined): boolean {
  if (!card || table.phase !== 'playing' || cannotFinishOn(table, card)) return false
  if (table.pending) return card.n === table.pending.n
  const top = table.discard.at(-1)
  return card.n === 20 || card.shape === table.shape || (top?.shape !== 'Whot' && card.n === top?.n)
}

/** The house rules may forbid a special as the last card; a Whot always may end the round. */
function cannotFinishOn(table: Table, card: Card): boolean {
  const left = table.handLen ?? table.hands?.[table.turn]?.length
  return left === 1 && isSpecial(card.n) && !cleanCfg(table.cfg).win[card.n]
}

/** One action of a seat. Refuses with the sentence that the member reads; the round handed in stays as it is. */
export function action(
  state: Round,
  who: number,
  type: string,
  index = -1,
  call?: string,
  rng: Random = unforeseen,
): Round {
  if (state.phase !== 'playing' || who !== state.turn) throw new Error('Wait for your turn.')
  const round = ownCopy(state)
  if (type === 'lastcard') callLastCard(round, who)
  else if (type === 'draw') drawAndPass(round, who, rng)
  else if (type === 'play') playCard(round, who, index, call, rng)
  else throw new Error('Unknown action.')
  round.moves++
  return round
}

function callLastCard(round: Round, who: number) {
  if (round.hands[who]!.length > 2) {
    throw new Error('Call Last card when you have two cards left, just before you play.')
  }
  round.called[who] = true
  round.message = says(round, who, 'call “Last card!”', 'calls “Last card!”')
}

function drawAndPass(round: Round, who: number, rng: Random) {
  const { pending } = round
  round.turn = seatAfter(round, who)
  if (pending) {
    const got = draw(round, who, pending.total, rng)
    round.pending = null
    round.stalls = 0
    const short = got < pending.total ? ' (the market ran out)' : ''
    round.message = says(round, who, `pick ${got}${short}.`, `picks ${got}${short}.`)
    return
  }
  const got = draw(round, who, 1, rng)
  const what = got ? 'one card.' : 'no card — market empty.'
  round.message = says(round, who, `draw ${what}`, `draws ${what}`)
  round.stalls = got ? 0 : round.stalls + 1
  if (round.stalls >= round.hands.length) finishByScore(round)
}

/** Nobody can draw any more: the lightest hand takes the round. */
function finishByScore(round: Round) {
  round.phase = 'finished'
  round.winner = lightest(round.hands)
  const winner = round.winner === 'tie' ? 'a shared finish' : round.players[round.winner]
  round.message = `Market exhausted. Lowest hand score wins: ${winner}.`
}

export function lightest(hands: Card[][]): number | 'tie' {
  const scores = hands.map(score)
  const best = Math.min(...scores)
  return scores.indexOf(best) === scores.lastIndexOf(best) ? scores.indexOf(best) : 'tie'
}

/** What a hand weighs at a blocked finish: Stars count double. */
export const score = (hand: Card[]): number =>
  hand.reduce((sum, card) => sum + card.n * (card.shape === 'Star' ? 2 : 1), 0)

function playCard(round: Round, who: number, index: number, call: string | undefined, rng: Random) {
  const hand = round.hands[who]!
  const card = hand[index]
  if (card && cannotFinishOn(round, card)) {
    throw new Error(`You can't finish on a ${card.n} at this table. Draw from the market instead.`)
  }
  if (!card || !canPlay(round, card)) {
    throw new Error(
      round.pending ? `Defend with a ${round.pending.n}, or tap Pick.` : 'Match the active shape or number.',
    )
  }
  if (card.shape === 'Whot' && !isShape(call)) throw new Error('Choose a shape for your Whot card.')

  hand.splice(index, 1)
  round.discard.push(card)
  round.shape = card.shape === 'Whot' ? (call as Shape) : card.shape
  round.stalls = 0
  round.pending = null
  round.turn = seatAfter(round, who)
  const label = `${card.shape} ${card.n}${card.shape === 'Whot' ? ` · called ${call}` : ''}`
  round.message = says(round, who, `played ${label}.`, `played ${label}.`)

  if (!hand.length) {
    round.phase = 'finished'
    round.winner = who
    round.message = says(round, who, 'win! All your cards are home.', 'wins this round.')
    return
  }
  round.message += effect(round, who, card, rng)
  if (hand.length === 1) round.message += lastCardLeft(round, who, rng)
}

/** What a special does to the others. The turn stands at the next seat already. */
function effect(round: Round, who: number, card: Card, rng: Random): string {
  const next = round.turn
  const crowd = round.hands.length > 2
  const tournament = round.cfg.mode === 'tournament' && crowd
  const again = isYou(round, who) ? 'you play again.' : 'plays again.'
  switch (card.n) {
    case 1:
      if (tournament) {
        round.turn = seatAfter(round, next)
        return ` Hold on — ${says(round, next, 'are skipped.', 'is skipped.')}`
      }
      round.turn = who
      return ` Hold on — ${again}`
    case 8:
      round.turn = who
      return ` Suspension — ${tournament ? 'everyone else misses a turn; ' : ''}${again}`
    case 2:
    case 5: {
      const total = card.n === 2 ? 2 : 3
      if (round.cfg.defend[card.n]) {
        round.pending = { n: card.n, total }
        return ` ${round.players[next]} must defend with a ${card.n} or pick ${total}.`
      }
      const got = draw(round, next, total, rng)
      round.turn = seatAfter(round, next)
      return ` ${says(round, next, `pick ${got} and miss a turn.`, `picks ${got} and misses a turn.`)}`
    }
    case 14: {
      round.hands.forEach((_, seat) => {
        if (seat !== who) draw(round, seat, 1, rng)
      })
      round.turn = who
      const others = crowd ? 'everyone else picks one.' : says(round, next, 'pick one.', 'picks one.')
      return ` General market: ${others} ${says(round, who, 'play again.', 'plays again.')}`
    }
    default:
      return ''
  }
}

function lastCardLeft(round: Round, who: number, rng: Random): string {
  if (round.called[who]) return ' Last card!'
  const got = draw(round, who, 2, rng)
  const forgot = 'forgot to call Last card and'
  return ` ${says(round, who, `${forgot} pick ${got}.`, `${forgot} picks ${got}.`)}`
}

/** Moves up to `count` cards from the market into a hand and tells how many there were. */
function draw(round: Round, who: number, count: number, rng: Random): number {
  let got = 0
  while (got < count) {
    if (!round.stock.length) round.stock = shuffle(round.discard.splice(0, round.discard.length - 1), rng)
    const card = round.stock.pop()
    if (!card) break
    round.hands[who]!.push(card)
    got++
  }
  if (got) round.called[who] = false
  return got
}

/** What a computer player does: it never draws while it can play, and keeps its Whots for last. */
export function botMove(state: Round, who = state.turn): Move {
  const hand = state.hands[who]!
  const playable = hand.filter((card) => canPlay(state, card))
  if (!playable.length) return { type: 'draw' }
  if (hand.length === 2 && !state.called?.[who]) return { type: 'lastcard' }
  const card = playable.reduce((best, other) => (worth(other) > worth(best) ? other : best))
  const index = hand.indexOf(card)
  return card.shape === 'Whot' ? { type: 'play', index, call: favourite(hand) } : { type: 'play', index }
}

const worth = (card: Card) => (card.n === 20 ? 0 : isSpecial(card.n) ? 100 : card.n)

function favourite(hand: Card[]): Shape {
  const held = (shape: Shape) => hand.filter((card) => card.shape === shape).length
  return SHAPES.reduce((best, shape) => (held(shape) > held(best) ? shape : best))
}

export const isShape = (value: unknown): value is Shape => SHAPES.includes(value as Shape)
const isSpecial = (n: number): n is Special => SPECIALS.includes(n as Special)
const isYou = (round: Round, seat: number) => round.players[seat] === 'You'
const says = (round: Round, seat: number, you: string, other: string) =>
  `${round.players[seat]} ${isYou(round, seat) ? you : other}`
const seatAfter = (round: Round, seat: number) => (seat + 1) % round.hands.length
const record = (value: unknown) =>
  (value && typeof value === 'object' ? value : {}) as Record<string, unknown>

/** Cards never change, so copying the lists is enough. Fills in what an older record lacks. */
function ownCopy(state: Round): Round {
  const seats = state.hands.length
  return {
    ...state,
    stock: [...state.stock],
    hands: state.hands.map((hand) => [...hand]),
    discard: [...state.discard],
    pending: state.pending ?? null,
    called: state.called?.length === seats ? [...state.called] : state.hands.map(() => false),
    players: state.players ?? seatNames(seats),
    cfg: cleanCfg(state.cfg),
  }
}
