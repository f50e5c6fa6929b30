/**
 * What happens when somebody plays, draws or calls at a small table. The page's rules and the database's are
 * both held to this one table, so that a round on the device and a round online cannot come to differ.
 */
import { type Card, type Config, cleanCfg, deck, type Round, type Shape, type WaitingPick } from './rules'

/**
 * A position, one move and its outcome, all written as short texts. `roundOf` builds the round
 * from the position, `moveOf` reads the move out of `act`, and whoever runs the case holds the
 * result against `gives`. Fields left out take the defaults in `roundOf`, so a case can name
 * little more than what its rule depends on.
 */
interface Case {
  name: string
  /** The hands of Ade, Bisi and Kemi; Ade is to move unless `turn` says otherwise. */
  hands: string[]
  /**
   * One card, which ends up last in the discard. Its shape is the active one unless `shape` says
   * otherwise: "Circle 7" alone makes Circle active, whereas "Whot 20" needs `shape` to stand for
   * a call.
   */
  top: string
  /** The shape called with the Whot on top. */
  shape?: Shape
  /**
   * Played cards below the top one, lowest first. A new market is made of them: with three here
   * and an empty `stock`, a draw still succeeds and leaves the top card alone in the discard.
   */
  under?: string
  /** The market, its end last: that is where cards are drawn. */
  stock?: string
  /**
   * A seat counted from 0. The database test moves for seat 0 in each case, so 1 here puts the
   * move out of turn.
   */
  turn?: number
  /**
   * The pick that the seat to move must answer, with a card of the number `n` or by drawing
   * `total` cards. Left out, nothing waits.
   */
  pending?: WaitingPick
  /**
   * Seat numbers, unlike the booleans in the round: `[1]` at a table of three becomes `[false,
   * true, false]`.
   */
  called?: number[]
  /**
   * Plain draws that found no card so far. At 2 with three hands, one more of them ends the round
   * by score. Taking a waiting pick sets the count back to 0, even when the market is empty.
   */
  stalls?: number
  /**
   * Just the settings that differ; `cleanCfg` has to supply the rest. Cases without this field
   * count on quick play, where a 2 and a 5 can be defended and a 2 or a 14 may finish.
   */
  cfg?: { mode?: string; win?: object; defend?: object }
  /**
   * The type of the move, then shape and number of the card, then the called shape, parted by
   * single spaces. `draw` and `lastcard` stand alone.
   */
  act: string
  /** The refusal, or what the round then holds. Hands are given by their size. */
  gives: string | (Partial<Omit<Round, 'hands'>> & { hands?: number[] })
}

/**
 * Eight cards, more than the three that the largest pick here takes, so the market runs out just
 * in cases that set `stock` themselves. None is a 1, 2, 5, 8 or 14. Square 11 lies last and is
 * drawn first.
 */
const PLAIN_STOCK = 'Cross 3, Cross 7, Cross 10, Cross 11, Square 3, Square 7, Square 10, Square 11'
/**
 * `n` is the number that defends, `total` the cards owed. The same value serves before and after a
 * defence, since the pick is handed on without growing.
 */
const pick2: WaitingPick = { n: 2, total: 2 }
/**
 * Number and total differ here: a 5 defends, but three cards are owed, which takes Ade from 3
 * cards to 6.
 */
const pick5: WaitingPick = { n: 5, total: 3 }
/**
 * Three seats, with Ade's hand left to the case. The others hold three cards each, so the sizes
 * afterwards tell who drew: `[2, 4, 4]` means one card each, `[2, 5, 3]` two for Bisi alone.
 */
const three = (first: string) => [first, 'Star 3, Star 4, Star 7', 'Cross 13, Square 13, Star 5']
/**
 * With two seats the one after Bisi is Ade again, so skipping Bisi brings the turn back to 0.
 */
const two = (first: string) => [first, 'Star 3, Star 4, Star 7']

/**
 * Each entry is played from its own fresh round, so none depends on another. The two scoring cases
 * differ by one point: Star 7 counts 14, so Circle 13 wins with 13, while Circle 14 makes a tie.
 */
export const CASES: Case[] = [
  {
    name: 'a card of the active shape passes the turn',
    hands: two('Circle 3, Circle 4, Star 1'),
    top: 'Circle 7',
    act: 'play Circle 3',
    gives: { turn: 1, shape: 'Circle', hands: [2, 3], message: 'Ade played Circle 3.' },
  },
  {
    name: 'a card of the same number changes the shape',
    hands: two('Triangle 7, Circle 4, Star 1'),
    top: 'Circle 7',
    act: 'play Triangle 7',
    gives: { turn: 1, shape: 'Triangle' },
  },
  {
    name: 'a card that matches neither is refused',
    hands: two('Triangle 3, Circle 4, Star 1'),
    top: 'Circle 7',
    act: 'play Triangle 3',
    gives: 'Match the active shape or number.',
  },
  {
    name: 'the shape called with a Whot counts, not the Whot itself',
    hands: two('Triangle 3, Circle 4, Star 1'),
    top: 'Whot 20',
    shape: 'Triangle',
    act: 'play Triangle 3',
    gives: { turn: 1, shape: 'Triangle' },
  },
  {
    name: 'a Whot fits always and calls a shape',
    hands: two('Whot 20, Circle 4, Star 1'),
    top: 'Square 7',
    act: 'play Whot 20 Star',
    gives: { turn: 1, shape: 'Star', message: 'Ade played Whot 20 · called Star.' },
  },
  {
    name: 'a Whot without a shape is refused',
    hands: two('Whot 20, Circle 4, Star 1'),
    top: 'Square 7',
    act: 'play Whot 20 Whot',
    gives: 'Choose a shape for your Whot card.',
  },
  {
    name: 'nobody moves out of turn',
    hands: two('Circle 3, Circle 4, Star 1'),
    top: 'Circle 7',
    turn: 1,
    act: 'draw',
    gives: 'Wait for your turn.',
  },
  {
    name: 'a plain draw takes the last card of the market',
    hands: two('Star 1, Star 2'),
    top: 'Circle 7',
    called: [0],
    act: 'draw',
    gives: { turn: 1, hands: [3, 3], called: [false, false], stalls: 0, message: 'Ade draws one card.' },
  },
  {
    name: 'a 2 waits for the next seat',
    hands: two('Circle 2, Circle 4, Star 1'),
    top: 'Circle 7',
    act: 'play Circle 2',
    gives: {
      turn: 1,
      pending: pick2,
      hands: [2, 3],
      message: 'Ade played Circle 2. Bisi must defend with a 2 or pick 2.',
    },
  },
  {
    name: 'a defended 2 leaves a pick of two, not four',
    hands: three('Triangle 2, Circle 4, Star 1'),
    top: 'Circle 2',
    pending: pick2,
    act: 'play Triangle 2',
    gives: { turn: 1, pending: pick2, hands: [2, 3, 3] },
  },
  {
    name: 'a 5 asks for three',
    hands: two('Circle 5, Circle 4, Star 1'),
    top: 'Circle 7',
    act: 'play Circle 5',
    gives: { turn: 1, pending: pick5 },
  },
  {
    name: 'a Whot does not defend',
    hands: two('Whot 20, Circle 4, Star 1'),
    top: 'Circle 5',
    pending: pick5,
    act: 'play Whot 20 Star',
    gives: 'Defend with a 5, or tap Pick.',
  },
  {
    name: 'drawing takes the waiting pick',
    hands: two('Whot 20, Circle 4, Star 1'),
    top: 'Circle 5',
    pending: pick5,
    act: 'draw',
    gives: { turn: 1, pending: null, hands: [6, 3], message: 'Ade picks 3.' },
  },
  {
    name: 'a pick gives what is left',
    hands: two('Whot 20, Circle 4, Star 1'),
    top: 'Circle 5',
    stock: 'Cross 3',
    pending: pick5,
    act: 'draw',
    gives: { turn: 1, hands: [4, 3], message: 'Ade picks 1 (the market ran out).' },
  },
  {
    name: 'an undefended 2 is drawn at once and costs the turn',
    hands: three('Circle 2, Circle 4, Star 1'),
    top: 'Circle 7',
    cfg: { defend: { 2: false } },
    act: 'play Circle 2',
    gives: {
      turn: 2,
      pending: null,
      hands: [2, 5, 3],
      message: 'Ade played Circle 2. Bisi picks 2 and misses a turn.',
    },
  },
  {
    name: 'with two seats an undefended 5 brings the turn back',
    hands: two('Circle 5, Circle 4, Star 1'),
    top: 'Circle 7',
    cfg: { defend: { 5: false } },
    act: 'play Circle 5',
    gives: { turn: 0, hands: [2, 6] },
  },
  {
    name: 'a 1 plays again in quick play',
    hands: three('Circle 1, Circle 4, Star 1'),
    top: 'Circle 7',
    act: 'play Circle 1',
    gives: { turn: 0, message: 'Ade played Circle 1. Hold on — plays again.' },
  },
  {
    name: 'a 1 skips the next seat in a tournament',
    hands: three('Circle 1, Circle 4, Star 1'),
    top: 'Circle 7',
    cfg: { mode: 'tournament' },
    act: 'play Circle 1',
    gives: { turn: 2, message: 'Ade played Circle 1. Hold on — Bisi is skipped.' },
  },
  {
    name: 'a tournament of two plays again on a 1',
    hands: two('Circle 1, Circle 4, Star 1'),
    top: 'Circle 7',
    cfg: { mode: 'tournament' },
    act: 'play Circle 1',
    gives: { turn: 0, message: 'Ade played Circle 1. Hold on — plays again.' },
  },
  {
    name: 'an 8 plays again',
    hands: three('Circle 8, Circle 4, Star 1'),
    top: 'Circle 7',
    act: 'play Circle 8',
    gives: { turn: 0, message: 'Ade played Circle 8. Suspension — plays again.' },
  },
  {
    name: 'an 8 in a tournament says that everyone else waits',
    hands: three('Circle 8, Circle 4, Star 1'),
    top: 'Circle 7',
    cfg: { mode: 'tournament' },
    act: 'play Circle 8',
    gives: {
      turn: 0,
      message: 'Ade played Circle 8. Suspension — everyone else misses a turn; plays again.',
    },
  },
  {
    name: 'a 14 sends everyone else to the market',
    hands: three('Circle 14, Circle 4, Star 1'),
    top: 'Circle 7',
    called: [1],
    act: 'play Circle 14',
    gives: {
      turn: 0,
      hands: [2, 4, 4],
      called: [false, false, false],
      message: 'Ade played Circle 14. General market: everyone else picks one. Ade plays again.',
    },
  },
  {
    name: 'a 14 between two names the other',
    hands: two('Circle 14, Circle 4, Star 1'),
    top: 'Circle 7',
    act: 'play Circle 14',
    gives: { message: 'Ade played Circle 14. General market: Bisi picks one. Ade plays again.' },
  },
  {
    name: 'three cards are too many for a Last card call',
    hands: two('Circle 3, Circle 4, Star 1'),
    top: 'Circle 7',
    act: 'lastcard',
    gives: 'Call Last card when you have two cards left, just before you play.',
  },
  {
    name: 'a Last card call keeps the turn',
    hands: two('Circle 3, Circle 4'),
    top: 'Circle 7',
    act: 'lastcard',
    gives: { turn: 0, called: [true, false], message: 'Ade calls “Last card!”' },
  },
  {
    name: 'a called last card costs nothing',
    hands: two('Circle 3, Circle 4'),
    top: 'Circle 7',
    called: [0],
    act: 'play Circle 3',
    gives: { turn: 1, hands: [1, 3], called: [true, false], message: 'Ade played Circle 3. Last card!' },
  },
  {
    name: 'a forgotten call draws two',
    hands: two('Circle 3, Circle 4'),
    top: 'Circle 7',
    act: 'play Circle 3',
    gives: {
      turn: 1,
      hands: [3, 3],
      message: 'Ade played Circle 3. Ade forgot to call Last card and picks 2.',
    },
  },
  {
    name: 'an empty hand wins, and its special does nothing more',
    hands: two('Circle 14'),
    top: 'Circle 7',
    act: 'play Circle 14',
    gives: { phase: 'finished', winner: 0, hands: [0, 3], message: 'Ade wins this round.' },
  },
  {
    name: 'a defence may win',
    hands: two('Triangle 2'),
    top: 'Circle 2',
    pending: pick2,
    act: 'play Triangle 2',
    gives: { phase: 'finished', winner: 0, pending: null },
  },
  {
    name: 'a special that may not finish stays in the hand',
    hands: two('Circle 14'),
    top: 'Circle 7',
    cfg: { win: { 14: false } },
    act: 'play Circle 14',
    gives: "You can't finish on a 14 at this table. Draw from the market instead.",
  },
  {
    name: 'a Whot may always finish',
    hands: two('Whot 20'),
    top: 'Circle 7',
    cfg: { win: { 1: false, 2: false, 5: false, 8: false, 14: false } },
    act: 'play Whot 20 Circle',
    gives: { phase: 'finished', winner: 0 },
  },
  {
    name: 'the played cards become the new market',
    hands: two('Star 1, Star 2'),
    top: 'Circle 7',
    under: 'Cross 3, Cross 7, Cross 10',
    stock: '',
    act: 'draw',
    gives: { turn: 1, hands: [3, 3], discard: cards('Circle 7'), stalls: 0 },
  },
  {
    name: 'a draw from nothing counts as a stall',
    hands: three('Star 1, Star 2'),
    top: 'Circle 7',
    stock: '',
    called: [0],
    act: 'draw',
    gives: {
      turn: 1,
      stalls: 1,
      called: [true, false, false],
      phase: 'playing',
      message: 'Ade draws no card — market empty.',
    },
  },
  {
    name: 'a pick from nothing is no stall',
    hands: two('Star 1, Star 2'),
    top: 'Circle 2',
    stock: '',
    pending: pick2,
    stalls: 1,
    act: 'draw',
    gives: { turn: 1, stalls: 0, pending: null, phase: 'playing' },
  },
  {
    name: 'when nobody can draw the lightest hand wins, Stars counting double',
    hands: ['Star 7', 'Circle 13', 'Whot 20'],
    top: 'Cross 10',
    stock: '',
    stalls: 2,
    act: 'draw',
    gives: { phase: 'finished', winner: 1, message: 'Market exhausted. Lowest hand score wins: Bisi.' },
  },
  {
    name: 'two equally light hands share the finish',
    hands: ['Star 7', 'Circle 14', 'Whot 20'],
    top: 'Cross 10',
    stock: '',
    stalls: 2,
    act: 'draw',
    gives: {
      phase: 'finished',
      winner: 'tie',
      message: 'Market exhausted. Lowest hand score wins: a shared finish.',
    },
  },
]

/** The round that a case begins with. */
export function roundOf(given: Case): Round {
  // `map` also passes the index, which `cards` ignores as it takes one parameter. A second
  // parameter there would receive the seat number.
  const hands = given.hands.map(cards)
  // The cast hides that a misspelt name yields undefined; without `shape` in the case, reading
  // `top.shape` below then throws.
  const [top] = cards(given.top) as [Card]
  // The defaults hang on `??`, not on `||`: an empty `stock` is a real value that means an empty
  // market, and `||` would replace it with the eight plain cards.
  return {
    stock: cards(given.stock ?? PLAIN_STOCK),
    hands,
    discard: [...cards(given.under ?? ''), top],
    shape: given.shape ?? (top.shape as Shape),
    turn: given.turn ?? 0,
    winner: null,
    phase: 'playing',
    message: '',
    moves: 0,
    stalls: given.stalls ?? 0,
    pending: given.pending ?? null,
    called: hands.map((_, seat) => Boolean(given.called?.includes(seat))),
    players: ['Ade', 'Bisi', 'Kemi'].slice(0, hands.length),
    cfg: cleanCfg(given.cfg) as Config,
  }
}

/** "play Circle 3" or "play Whot 20 Star" as the parts of a move. */
export function moveOf({ act }: Case): { type: string; card?: Card; call?: string } {
  // "play Whot 20 Star" splits into four parts, "play Circle 3" into three, which leaves `call`
  // undefined, and "draw" into one.
  const [type = '', shape, n, call] = act.split(' ')
  // The card comes back whole, with its id, because the database is told the id and not the name.
  return shape ? { type, card: cards(`${shape} ${n}`)[0], call } : { type }
}

/** The result in the words of `gives`. */
export const summary = (round: Round) => ({ ...round, hands: round.hands.map((hand) => hand.length) })

/**
 * Looks names up in a deck and keeps their order. This has to stay a function declaration: `CASES`
 * calls it while the module loads, before a `const` at this place would be set. An unknown name
 * gives undefined, which the `!` hides from the type checker.
 */
function cards(names: string): Card[] {
  // Nothing is taken out of this deck, so a name given twice finds the same card twice. Separate
  // calls must agree on ids, as an expected discard is compared with one looked up elsewhere.
  const fresh = deck()
  // Splitting an empty text gives one empty name; the filter drops it, so '' becomes an empty
  // list.
  return names
    .split(', ')
    .filter(Boolean)
    .map((name) => fresh.find((card) => `${card.shape} ${card.n}` === name)!)
}
