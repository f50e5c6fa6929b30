/*
 * Builds the markup of the game against computer players from one `Table` value: the heading, the
 * welcome before a deal, and the table with its opponents, piles, status, result and hand. Nothing
 * here changes a round or listens for a press; the buttons only carry `data-wa` or `data-wbots` to
 * say what is wanted. Seat 0 is the member throughout. Which cards count as playable is asked of
 * `canPlay`, which the rules ask again when the card is played.
 */
import { html, nothing } from 'lit-html'
import { question } from '../shared/question'
import { cards, faceDown, faceUp } from './card'
import { cfgBtn, cfgSummary, getCfg } from './house-rules'
import { type Card, canPlay, type Round } from './rules'
import { type Result, TavroWhotFX } from './sounds'
import { hand, heading, piles, status, whotShape } from './table'

/** The table with computer players, as the member sees it. */
export interface Table {
  round: Round | null
  /** Computer players at the next deal. */
  bots: number
  /** A Whot of the member's hand waits for its shape. */
  choosing: boolean
  /** The member was asked whether to give up the round. */
  asking: boolean
  /** How a round ended while the member watched. */
  result: Result | null
}

export const title = ({ round, bots }: Table) => {
  // A round on the table tells its own number of opponents, because `bots` may already have been
  // changed for the next deal.
  const computers = round ? round.hands.length - 1 : bots
  return heading(
    'TAVRO PLAY / GAME 03',
    'A little strategy. A little home advantage.',
    `3D TABLE · VS ${computers} COMPUTER${computers > 1 ? 'S' : ''}`,
    cfgBtn(),
  )
}

/**
 * The ids are the cards' real places in the deck. Circle takes 0 to 11 and Triangle starts at 12,
 * so Triangle 7, the sixth of its shape, is 12 + 5 = 17.
 */
const CARDS_ON_SHOW: Card[] = [
  { id: 17, shape: 'Triangle', n: 7 },
  { id: 49, shape: 'Whot', n: 20 },
  { id: 46, shape: 'Star', n: 5 },
]

export const welcome = ({ bots }: Table) => html`
  <div class="wh-room wh-welcome on-sky">
    <div class="stack">
      <p class="kicker">THE HILLS ARE CALLING</p>
      <h3>Your seat at the table.</h3>
      <p>Five shapes. One last card.<br />Take on up to four computer players in our Arkelo card room.</p>
      ${picker(bots)}
      <p class="soft-sky">
        ${cfgSummary(getCfg())} ·
        <button class="btn plain small" type="button" data-wa="cfg">Change</button>
      </p>
      <div><button class="btn primary" type="button" data-wa="start">Deal me in ↗</button></div>
      <small class="soft-sky">Free to play · Saved on this device</small>
    </div>
    <div class="wh-fan" aria-hidden="true">${CARDS_ON_SHOW.map((card) => faceUp(card))}</div>
  </div>`

/**
 * Used by the welcome and again by the question before a new deal. The numbers offered are the
 * range that `botCount` lets through.
 */
const picker = (bots: number) => html`
  <div class="wh-picker row-of" role="group" aria-label="Number of computer players">
    <span>Computer players</span>
    ${[1, 2, 3, 4].map(
      (n) => html`<button class="btn" type="button" data-wbots=${n} aria-pressed=${n === bots}>${n}</button>`,
    )}
  </div>`

/**
 * While a Whot waits for its shape, the market is disabled, the Last card button is left out and
 * no card counts as playable, so the member first has to choose or cancel.
 */
export function table({ round, bots, choosing, asking, result }: Table & { round: Round }) {
  const playing = round.phase === 'playing'
  const myTurn = playing && round.turn === 0
  const mine = round.hands[0]!
  // The length is asked as well because a reopened round may bring the call along with a longer
  // hand.
  const called = Boolean(round.called[0]) && mine.length <= 2
  // The Last card button appears at two cards or fewer, the same limit at which the rules accept
  // the call. Opponents are drawn from the names without the first, hence seat `i + 1`. Rematch
  // gives up its primary look while the result banner is shown, since the banner has a primary
  // button of its own.
  return html`
    <div class="wh-bar">
      <b>${round.hands.map((held, seat) => `${round.players[seat]!.toUpperCase()} ${held.length}`).join(' / ')}</b>
      <button class="btn small" type="button" data-wa="new">New round ↗</button>
    </div>
    ${asking ? fresh(bots) : nothing}
    <p class="soft">This round: ${cfgSummary(round.cfg)}</p>
    <div class="wh-room on-sky" ?data-in-play=${playing}>
      <div class="wh-others">${round.players.slice(1).map((_, i) => opponent(round, i + 1))}</div>
      ${piles({
        control: 'wa',
        mark: html`ARKELO <b>WHOT</b><br />THE TAVRO CARD ROOM`,
        top: round.discard.at(-1),
        shape: round.shape,
        pending: round.pending,
        stockCount: round.stock.length,
        myTurn,
        mayDraw: myTurn && !choosing,
      })}
      ${result ? banner(round, result) : nothing}
      ${status(
        turnTitle(round),
        round.message,
        html`
          ${
            myTurn && !choosing && !round.called[0] && mine.length <= 2
              ? html`<button class="btn primary" type="button" data-wa="lastcard">📣 Last card</button>`
              : nothing
          }
          ${playing && called ? html`<span class="tag wait">📣 Last card called</span>` : nothing}
          ${
            playing
              ? nothing
              : html`<button class=${`btn ${result ? '' : 'primary'}`} type="button" data-wa="start">Rematch ↗</button>`
          }
        `,
      )}
      ${choosing ? whotShape('Whot! Which shape do you want?', 'wa') : nothing}
      ${hand(
        'Your hand',
        playing ? 'Raised cards can be played · swipe to see your hand' : 'Ready for a rematch?',
        mine,
        (card) => myTurn && !choosing && canPlay(round, card),
      )}
    </div>`
}

function turnTitle({ phase, turn, winner, players }: Round) {
  if (phase === 'playing') return turn === 0 ? 'Your turn' : `${players[turn]}’s turn`
  if (winner === 0) return 'Your victory'
  // A finished round has a seat or a tie as its winner. Seat 0 and the tie are dealt with by now,
  // so the lookup finds a computer player.
  return winner === 'tie' ? 'A shared finish' : `You Lost · ${players[winner!]} takes the round`
}

/**
 * Works from the number of cards alone; which cards an opponent holds does not reach the markup.
 */
function opponent(round: Round, seat: number) {
  const name = round.players[seat]!
  const held = round.hands[seat]!.length
  const toMove = round.phase === 'playing' && round.turn === seat
  const won = round.winner === seat
  const doing = toMove ? 'Thinking…' : won ? 'Winner' : 'Computer'
  // The backs are capped at seven for a lone opponent and at four each in a larger company, while
  // the text keeps the true count: nine cards in a round of two show seven backs.
  return html`
    <div class=${`wh-seat ${toMove || won ? 'marked' : ''}`}>
      <span class="wh-initial" aria-hidden="true">${name[0]}</span>
      <p>
        <b>${name}</b>
        <small>${doing} · ${cards(held)}${round.called[seat] && held <= 2 ? ' · 📣' : ''}</small>
      </p>
      <span class="wh-backs" role="img" aria-label=${`${name} has ${held} hidden cards`}>
        ${faceDown(Math.min(held, round.hands.length > 2 ? 4 : 7))}
      </span>
    </div>`
}

const banner = (round: Round, result: Result) =>
  TavroWhotFX.banner(
    result,
    ending(round),
    html`
      <button class="btn" type="button" data-wa="result-close">Close</button>
      <button class="btn primary" type="button" data-wa="start">Play again ↗</button>`,
  )

/**
 * The order of the tests matters. A tie is a non-empty string and would pass as a winning seat, so
 * it goes first; after that a truthy winner is a seat above 0, and what remains is the member's
 * own win.
 */
function ending({ winner, players, hands, message }: Round) {
  if (winner === 'tie') return 'Lowest hand scores were level.'
  if (winner) return lostTo(players[winner]!, hands[0]!.length)
  // `slice` makes a new list, so reversing leaves the round's names alone. The last name is split
  // off for the "and", and the rest is turned back into seat order: "You beat Karondu, Bisi and
  // Tunde."
  const [last, ...others] = players.slice(1).reverse()
  if (others.length) return `You beat ${others.reverse().join(', ')} and ${last}.`
  // Against one opponent, cards left in the winning hand mean a finish by score, which the round's
  // own message explains.
  return hands[0]!.length ? message : 'All your cards are home.'
}

export const lostTo = (name: string, left: number) => `${name} won this round. You had ${cards(left)} left.`

/**
 * Yes sends the same `start` as the first deal and the rematch; the picker lets the number of
 * opponents be changed before that.
 */
const fresh = (bots: number) =>
  question(
    'Start a fresh round? Your current round will be replaced.',
    html`<button class="btn" type="button" data-wa="keep">Keep playing</button>`,
    html`<button class="btn danger primary" type="button" data-wa="start">Yes, deal again</button>`,
    picker(bots),
  )
