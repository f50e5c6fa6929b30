/*
 * Tests the Whot rules, the computer's choices and the reopening of saved rounds. Written cases
 * from CASES go through action one move at a time, while thousands of seeded rounds, driven by
 * anyMove, check what must hold at the end of any round. The remaining tests aim at single
 * functions with small hands or damaged data. The long rounds take their chance from seeded, so
 * the seed named in an error is enough to replay it.
 */
import { expect, test } from 'vitest'
import { type Random, seeded } from '../../lib/random'
import { CASES, moveOf, roundOf, summary } from './cases'
import { action, botMove, canPlay, cleanCfg, deck, type Round, start } from './rules'
import { reopened } from './saved'

test.each(CASES)('$name', (given) => {
  const round = roundOf(given)
  // Compared at the end to show that action leaves the round it was given untouched, also when it
  // throws.
  const before = structuredClone(round)
  const { type, card, call } = moveOf(given)
  // Wrapped in a function so that toThrow can catch the error. A move without a card finds no id
  // and passes -1 as its index.
  const play = () =>
    action(
      round,
      0,
      type,
      round.hands[0]!.findIndex(({ id }) => id === card?.id),
      call,
    )
  if (typeof given.gives === 'string') expect(play).toThrow(given.gives)
  else expect(summary(play())).toMatchObject(given.gives)
  expect(round).toEqual(before)
})

test('the deck holds 54 cards in their printed order', () => {
  const named = deck().map(({ id, shape, n }) => `${id} ${shape} ${n}`)
  expect(named).toHaveLength(54)
  // These ids lie where a shape begins or ends, such as Star from 42 to 48 and Whot from 49 to 53.
  // Later tests name cards by these ids.
  expect([0, 11, 12, 24, 32, 33, 42, 48, 49, 53].map((id) => named[id])).toEqual([
    '0 Circle 1',
    '11 Circle 14',
    '12 Triangle 1',
    '24 Cross 1',
    '32 Cross 14',
    '33 Square 1',
    '42 Star 1',
    '48 Star 8',
    '49 Whot 20',
    '53 Whot 20',
  ])
})

test('ten thousand rounds of every kind of table run to a legal end', () => {
  for (let seed = 1; seed <= 10_000; seed++) {
    const rng = seeded(seed)
    // True about seven times in ten. The flags come from the same rng as the deal and are drawn
    // before it, so one more draw here would change the round of each seed.
    const flag = () => rng() < 0.7
    let round = start(rng, 1 + (seed % 4), {
      mode: seed % 2 ? 'quick' : 'tournament',
      win: { 1: flag(), 2: flag(), 5: flag(), 8: flag(), 14: flag() },
      defend: { 2: flag(), 5: flag() },
    })
    while (round.phase === 'playing') {
      // Without this limit a round that never ends would hang the test instead of naming its seed.
      if (round.moves > 20_000) throw new Error(`round ${seed} has no end`)
      round = anyMove(round, rng)
    }
    const places = [...round.stock, ...round.discard, ...round.hands.flat()]
    const home = round.hands.findIndex((hand) => !hand.length)
    // Both counts are needed: one card doubled and another lost still makes 54 places, but only 53
    // different ids.
    if (new Set(places.map(({ id }) => id)).size !== 54 || places.length !== 54) {
      throw new Error(`round ${seed} lost a card`)
    }
    // With an empty hand, its owner must be the winner. With none, the round may stop only when
    // the stock is empty and at most one card lies on the discard pile.
    if (home >= 0 ? round.winner !== home : round.stock.length || round.discard.length > 1) {
      throw new Error(`round ${seed} ended without a reason`)
    }
  }
})

test('the same seed brings the same round', () => {
  const whole = (seed: number) => {
    const rng = seeded(seed)
    let round = start(rng, 3)
    while (round.phase === 'playing') round = anyMove(round, rng)
    return round
  }
  expect(whole(7)).toEqual(whole(7))
  expect(whole(7)).not.toEqual(whole(8))
})

test('a computer calls before its last card, keeps Whots and calls the shape it holds most of', () => {
  // The computer to move holds the first hand, against a Circle 7. A play comes back as the card's
  // id and the called shape, other moves as their type.
  const table = (hand: string, extra = {}) =>
    roundOf({ name: '', hands: [hand, 'Star 3'], top: 'Circle 7', act: '', gives: '', ...extra })
  const chosen = (round: Round) => {
    const move = botMove(round)
    return move.type === 'play' ? [round.hands[0]![move.index]!.id, move.call] : move.type
  }
  // Two cards and one that fits: the call comes first. In the next line neither card fits, so it
  // draws without calling.
  expect(chosen(table('Circle 3, Star 1'))).toBe('lastcard')
  expect(chosen(table('Star 4, Star 1'))).toBe('draw')
  expect(chosen(table('Star 4, Star 5', { pending: { n: 2, total: 2 } }))).toBe('draw')
  expect(chosen(table('Circle 3, Whot 20, Circle 12, Circle 1, Circle 8'))).toEqual([0, undefined])
  expect(chosen(table('Circle 3, Whot 20, Circle 12'))).toEqual([9, undefined])
  // Nothing but the Whot fits here. Two Squares outnumber one Star, so Square is called.
  expect(chosen(table('Star 4, Whot 20, Square 3, Square 10'))).toEqual([49, 'Square'])
  expect(chosen(table('Whot 20', { called: [0] }))).toEqual([49, 'Circle'])
})

test('a hand known only by its size obeys the last-card rule too', () => {
  // Taking hands out leaves canPlay nothing but handLen to judge by. From two cards a 1 may be
  // played; as the last card it would win, which this configuration forbids.
  const { hands, ...table } = roundOf({ ...CASES[0]!, cfg: { win: { 1: false } } })
  const hold = { id: 0, shape: 'Circle', n: 1 } as const
  expect(hands).toHaveLength(2)
  expect(canPlay({ ...table, handLen: 2 }, hold)).toBe(true)
  expect(canPlay({ ...table, handLen: 1 }, hold)).toBe(false)
})

test('house rules are completed from anything', () => {
  const standard = cleanCfg(undefined)
  for (const odd of [null, 3, 'tournament', { mode: 'x', win: 1, defend: { 2: 0 } }]) {
    expect(cleanCfg(odd)).toEqual(standard)
  }
  // A single given flag must survive while the missing ones are filled in.
  expect(cleanCfg({ mode: 'tournament', win: { 14: false } })).toMatchObject({
    mode: 'tournament',
    win: { 1: true, 14: false },
  })
})

/**
 * Makes a fresh round on each call, and the fixed seed makes them equal, so it can serve as both
 * the input and the expected value. Two opponents give three seats.
 */
const saved = () => action(start(seeded(3), 2), 0, 'draw')

test('a saved round opens again as it was left', () => {
  expect(reopened(JSON.parse(JSON.stringify(saved())))).toEqual(saved())
})

// Damage that cannot be mended. "A card twice" keeps the count right by replacing one card with a
// copy of another, and the empty hand moves its cards to the stock, so that each case breaks only
// the rule it names.
test.each<[string, (round: Round) => unknown]>([
  ['nothing', () => null],
  ['a card too many', (r) => ({ ...r, stock: [...r.stock, r.stock[0]] })],
  ['a card twice', (r) => ({ ...r, stock: [r.stock[1], ...r.stock.slice(1)] })],
  ['a forged card', (r) => ({ ...r, stock: [{ ...r.stock[0]!, n: 20 }, ...r.stock.slice(1)] })],
  ['a turn between two seats', (r) => ({ ...r, turn: 1.5 })],
  ['a shape nobody can call', (r) => ({ ...r, shape: 'Whot' })],
  [
    'a hand that is empty in play',
    (r) => ({ ...r, hands: [[], ...r.hands.slice(1)], stock: [...r.stock, ...r.hands[0]!] }),
  ],
  ['no list of hands', (r) => ({ ...r, hands: 3 })],
])('a saved round with %s is dropped', (_, damage) => {
  expect(reopened(damage(saved()))).toBeNull()
})

// Here the cards are whole and only the details around them are wrong. No hand is empty, so the
// claimed win of seat 0 must give way to a round in play.
test('smaller damage to a saved round is put right', () => {
  const damaged = {
    ...saved(),
    phase: 'finished',
    winner: 0,
    stalls: 99,
    moves: 'many',
    pending: { n: 2, total: 40 },
    called: 'yes',
    players: ['You'],
    message: { text: 'x' },
    cfg: null,
  }
  expect(reopened(damaged)).toMatchObject({
    phase: 'playing',
    winner: null,
    stalls: 0,
    moves: 0,
    pending: null,
    called: [false, false, false],
    players: ['You', 'Karondu', 'Bisi'],
    message: '',
    cfg: { mode: 'quick' },
  })
})

/** Mostly what a computer would do, sometimes anything legal. */
function anyMove(round: Round, rng: Random): Round {
  const legal = round.hands[round.turn]!.flatMap((card, index) => (canPlay(round, card) ? [index] : []))
  // Without a legal card botMove has to decide, since it can also draw or call; such moves pass -1
  // because they name no card.
  if (rng() < 0.7 || !legal.length) {
    const move = botMove(round)
    return move.type === 'play'
      ? action(round, round.turn, 'play', move.index, move.call, rng)
      : action(round, round.turn, move.type, -1, undefined, rng)
  }
  // With three legal cards and a draw of 0.7, the product 2.1 is cut to index 2. "Star" goes along
  // with whichever card is picked, so action has to accept a call on other cards than a Whot.
  return action(round, round.turn, 'play', legal[Math.floor(rng() * legal.length)], 'Star', rng)
}
