/*
 * Turns the state of online Whot into lit-html templates: the lobby for members without an open
 * room, and the room screen for those in one. roomScreen chooses by phase between the waiting card
 * and the table, and the table serves a finished round as well. No game state is kept or changed
 * here; buttons and forms carry data attributes, and the listeners in online.ts turn them into
 * requests. To raise the cards that may be played, table recasts the view into the shape that
 * canPlay expects.
 */
import { html, nothing } from 'lit-html'
import { question } from '../shared/question'
import type { RoomRecord } from '../shared/room'
import { cards } from './card'
import { cfgSummary, getCfg } from './house-rules'
import { onlineRules } from './how-to-play'
import { type Card, type Config, canPlay, type Shape, type Table, type WaitingPick } from './rules'
import { lostTo } from './solo'
import { type Result, TavroWhotFX } from './sounds'
import { hand, heading, piles, status, whotShape } from './table'

interface Player {
  /**
   * Identifies the member; host and winner are compared with it, whereas turn, seat and called are
   * positions in the list of players.
   */
  uid: string
  name: string
  /**
   * False shows the seat as "Left game" and leaves it out of the active count. The entry stays in
   * the list, so positions keep pointing at the same players.
   */
  active: boolean
  /** How many cards they hold; which ones only they know. */
  cards: number
}

/** An online table as one member may see it. */
export interface RoomView extends RoomRecord {
  public: boolean
  phase: 'waiting' | 'playing' | 'finished'
  players: Player[]
  /** The viewer's own place in `players`. */
  seat: number
  /**
   * A position in `players`. It says whose move it is only while the phase is playing.
   */
  turn: number
  /**
   * A uid, not a position.
   */
  host: string
  /**
   * The order matters: online.ts takes the position from the pressed card, looks it up here and
   * sends the card's id.
   */
  hand: Card[]
  top: Card | null
  shape: Shape
  pending: WaitingPick | null
  /** Seats that called Last card. */
  called: number[]
  /**
   * The configuration of this room, which may differ from the one on the viewer's device.
   */
  cfg: Config
  stockCount: number
  message: string
  /** A member's id, or `tie`. */
  winner: string | null
}

interface Lobby {
  /** Signed in and registered. */
  mayPlay: boolean
  busy: boolean
  code: string
  note: string
}

/**
 * The summary comes from getCfg because "create" sends that same configuration. The code is bound
 * as a property, and lit-html writes it only when the bound value changes, so a redraw does not
 * wipe what is being typed. The pattern allows spaces around the code and small letters, since
 * online.ts trims it and turns it into capitals before joining.
 */
export const lobby = ({ mayPlay, busy, code, note }: Lobby) => html`
  <fieldset class="wh-lobby card" ?disabled=${busy}>
    <div>
      <p class="kicker">PLAY ONLINE</p>
      <h3>Play with members</h3>
      <p>Private hands. One shared table. 2–4 players online. No chat at the table — just cards.</p>
      ${
        mayPlay
          ? html`
            <div class="row-of">
              <button class="btn primary" type="button" data-wo="public">Join public match</button>
              <button class="btn" type="button" data-wo="create">Challenge a friend</button>
            </div>
            <small>
              Challenge a friend uses your Card configuration: ${cfgSummary(getCfg())}. Public matches use the standard
              rules.
            </small>`
          : html`<div><button class="btn" type="button" data-action="sign-in">Sign in for online play</button></div>`
      }
    </div>
    <form class="field" data-wo-join>
      <label for="whotCode">Accept challenge</label>
      <div class="wh-line">
        <input
          id="whotCode"
          name="text"
          .value=${code}
          placeholder="12-character code"
          pattern="\\s*[0-9A-Fa-f]{12}\\s*"
          title="The code has 12 characters: digits and the letters A to F."
          autocomplete="off"
          autocapitalize="characters"
          spellcheck="false"
          required
        />
        <button class="btn" type="submit">Accept</button>
      </div>
      <small>Enter the code a friend sent you. Or continue your computer game below.</small>
    </form>
    <p class="status" role="status">${note}</p>
  </fieldset>
  ${onlineRules()}`

/**
 * What the screen needs besides the room itself. online.ts holds these values, and they concern
 * this viewer alone.
 */
interface Situation {
  busy: boolean
  note: string
  /** A Whot of the hand waits for its shape. */
  choosing: boolean
  /** The member was asked whether to leave. */
  leaving: boolean
  /**
   * Stays null for someone who opens a room that is already finished; they read the outcome in the
   * status but get no banner.
   */
  result: Result | null
}

/**
 * While a request runs, the disabled fieldset switches off all the buttons and inputs inside it.
 * The bar carries data-in-play only in the waiting phase, because in the other phases the table
 * carries it; so one element has the mark at a time.
 */
export const roomScreen = (view: RoomView, now: Situation) => html`
  <fieldset class="stack wh-online" ?disabled=${now.busy}>
    ${heading(
      'TAVRO PLAY / ONLINE CARD ROOM',
      'Bring your people to the table.',
      `${view.players.length} / 4 MEMBERS · ${view.phase.toUpperCase()}`,
    )}
    <div class="wh-bar" ?data-in-play=${view.phase === 'waiting'}>
      <p>
        <small>${view.public ? 'PUBLIC MATCH' : 'ROOM CODE'}</small>
        <b class="wh-code">${view.code}</b>
      </p>
      <div class="row-of">
        <button class="btn small" type="button" data-wo="copy">Copy invitation</button>
        <button class="btn small" type="button" data-wo="refresh">Refresh room</button>
        <button class="btn small danger" type="button" data-wo="leave">Leave room</button>
      </div>
    </div>
    ${now.leaving ? leaveQuestion : nothing}
    <p class="soft">Table rules: ${cfgSummary(view.cfg)}</p>
    ${view.phase === 'waiting' ? html`${seats(view)} ${waiting(view)}` : table(view, now)}
    <p class="status gh-note" role="status">${now.note}</p>
    ${onlineRules()}
  </fieldset>`

/**
 * Built once at load, as nothing in it depends on the room. "leave-no" just takes the question
 * away, while "leave-yes" resigns the seat.
 */
const leaveQuestion = question(
  'Leave this room? Leaving a started round forfeits your seat.',
  html`<button class="btn" type="button" data-wo="leave-no">Keep playing</button>`,
  html`<button class="btn danger primary" type="button" data-wo="leave-yes">Leave game</button>`,
)

/**
 * The 📣 needs both a call and at most two cards: a seat in `called` whose hand has grown to three
 * shows none.
 */
const seats = ({ players, phase, turn, seat, host, called }: RoomView) => html`
  <ul class="wh-others">
    ${players.map((player, index) => {
      const toMove = phase === 'playing' && index === turn
      const doing = player.active ? `${cards(player.cards)}${toMove ? ' · playing' : ''}` : 'Left game'
      return html`
        <li class=${`wh-seat ${toMove ? 'marked' : ''}`}>
          <span class="wh-initial" aria-hidden="true">${player.name[0]}</span>
          <p>
            <b>${player.name}${index === seat ? ' (you)' : ''}</b>
            <small>
              ${doing}${player.uid === host ? ' · host' : ''}${called.includes(index) && player.cards <= 2 ? ' · 📣' : ''}
            </small>
          </p>
        </li>`
    })}
  </ul>`

function waiting(view: RoomView) {
  // Shared by both kinds of room. One player alone finds the button disabled; from two on it
  // works.
  const start = html`
    <div>
      <button class="btn primary" type="button" data-wo="start" ?disabled=${view.players.length < 2}>Start game</button>
    </div>`
  // In a public room everyone seated gets the start button; in a private one the host alone gets
  // it, along with the invitation form.
  if (view.public) {
    return html`
      <div class="card stack">
        <h3>Public table</h3>
        <p>Waiting for members to join. Any player can start once 2–4 are seated.</p>
        ${start}
      </div>`
  }
  return html`
    <div class="card stack">
      <h3>Your table is open</h3>
      <p>Waiting for friends. The host starts when 2–4 members have joined.</p>
      ${
        view.players[view.seat]?.uid === view.host
          ? html`
            <form class="field" data-wo-invite>
              <label for="whotInvite">Invite a registered member by email</label>
              <div class="wh-line">
                <input id="whotInvite" name="text" type="email" placeholder="friend@example.com" required />
                <button class="btn" type="submit">Send invitation</button>
              </div>
            </form>
            ${start}`
          : html`<p>Your host will start the game shortly.</p>`
      }
    </div>`
}

/**
 * Draws a round in play or finished. For the rules the viewer is seat 0: if they sit at seat 2 and
 * turn is 2, `mine` gets turn 0, and at another's turn it gets 1. handLen has to be the true size
 * of the hand, since canPlay uses it to refuse a last card that may not win.
 */
function table(view: RoomView, { busy, choosing, result }: Situation) {
  const playing = view.phase === 'playing'
  // The phase is tested too, because turn still holds a number after the round has ended.
  const myTurn = playing && view.turn === view.seat
  const toMove = view.players[view.turn]?.name ?? 'Another player'
  // Swaps the button for the tag. With two cards on their own turn the viewer sees the button
  // until they call; afterwards the tag shows, also while others play. With three cards neither
  // appears.
  const called = view.called.includes(view.seat)
  // A Whot waiting for its shape blocks drawing, just as it hides the call button and lowers the
  // cards, so the choice is settled first.
  const mayAct = myTurn && !choosing && !busy
  // The rules see the viewer as seat 0, and know no other hand.
  const mine: Table = {
    phase: playing ? 'playing' : 'finished',
    shape: view.shape,
    turn: myTurn ? 0 : 1,
    discard: view.top ? [view.top] : [],
    pending: view.pending,
    cfg: view.cfg,
    handLen: view.hand.length,
  }
  return html`
    <div class="wh-room on-sky" data-in-play>
      <div class="wh-seat">
        <span class="wh-initial" aria-hidden="true">${toMove[0]}</span>
        <p>
          <b>${playing ? (myTurn ? 'Your turn' : `${toMove}’s turn`) : 'Round complete'}</b>
          <small>Online · ${view.players.filter((player) => player.active).length} active players</small>
        </p>
      </div>
      ${seats(view)}
      ${piles({
        control: 'wo',
        mark: html`ARKELO <b>WHOT</b>`,
        top: view.top,
        shape: view.shape,
        pending: view.pending,
        stockCount: view.stockCount,
        myTurn,
        mayDraw: mayAct,
      })}
      ${result ? banner(view, result) : nothing}
      ${status(
        playing ? (myTurn ? 'Your turn' : `${toMove} is playing`) : outcome(view),
        view.message,
        html`
          ${
            myTurn && !choosing && !called && view.hand.length <= 2
              ? html`<button class="btn primary" type="button" data-wo="lastcard">📣 Last card</button>`
              : nothing
          }
          ${playing && called && view.hand.length <= 2 ? html`<span class="tag wait">📣 Last card called</span>` : nothing}
        `,
      )}
      ${choosing ? whotShape('Whot! Choose the next shape', 'wo') : nothing}
      ${hand(
        'Your private hand',
        myTurn ? 'Tap a raised card · swipe to see all cards' : playing ? 'Waiting for your turn' : '',
        view.hand,
        (card) => myTurn && !choosing && canPlay(mine, card),
      )}
    </div>
    ${
      playing
        ? html`<div><button class="btn small" type="button" data-wo="skip">Skip inactive turn (2 min)</button></div>`
        : nothing
    }`
}

/**
 * A tie matches no uid and ends in the fallback name.
 */
const winnerName = ({ players, winner }: RoomView) =>
  players.find(({ uid }) => uid === winner)?.name ?? 'Another player'

/**
 * The tie has to be tested first; "tie" is nobody's uid and would otherwise read as a loss.
 */
function outcome(view: RoomView) {
  if (view.winner === 'tie') return 'A shared finish'
  return view.winner === view.players[view.seat]?.uid ? 'You win!' : `You Lost · ${winnerName(view)} wins`
}

/**
 * All three texts are built before one is picked, so lostTo also runs after a win or a tie and has
 * to cope with the viewer's own name or the fallback.
 */
function banner(view: RoomView, result: Result) {
  const detail = {
    // The others may also have left, or nobody could draw any more.
    win: view.hand.length ? view.message : 'You emptied your hand first. Well played!',
    lose: lostTo(winnerName(view), view.hand.length),
    tie: 'Lowest hand scores were level.',
  }[result]
  return TavroWhotFX.banner(
    result,
    detail,
    html`<button class="btn" type="button" data-wo="result-close">Close</button>`,
  )
}
