/*
 * Turns the state of the game into lit-html templates and keeps none of its own. screen shows the
 * setup without a game and the table with one; table first works out whether this device may act,
 * which tokens may move and how both dice stand, then hands these results to the board and the
 * controls so that they agree. The game's buttons and forms carry data-la markers and their
 * values, which ludo.ts reads when an event arrives.
 */
import { html, nothing } from 'lit-html'
import { mayPlayOnline } from '../shared/access'
import { question } from '../shared/question'
import { COLOURS, HOME, HOUSES } from './board'
import { board } from './board-view'
import { centreDice, type DieButton, type Tumble } from './dice'
import { type LudoGame, legal, pending } from './rules'
import { rules } from './rules-text'

interface LudoScreen {
  house: string
  colour: number
  /**
   * Null before a game. During a tumble it is the position before the throw, while tumble holds
   * the faces being shown.
   */
  game: LudoGame | null
  practice: boolean
  /** Whom this device plays for. */
  me: string
  busy: boolean
  tumble: Tumble | null
  selectedDie: number
  leaving: boolean
  note: string
  /**
   * Fills the join field through defaultValue, which leaves alone whatever the player has typed
   * since.
   */
  code: string
}

/**
 * The note and the rules stay outside the fieldset, so they remain usable while busy switches off
 * everything inside it.
 */
export const screen = (now: LudoScreen) => html`
  <div class="stack tl">
    <header class="gh-title">
      <div>
        <p class="kicker">TAVRO PLAY · FOUR HOUSES</p>
        <h2>Arkelo Ludo</h2>
        <p>Choose your house. Bring your people to the board.</p>
      </div>
      <span class="tag">${now.practice ? 'On this device' : now.game ? 'Online room' : '2–4 players'}</span>
    </header>
    <fieldset class="stack" ?disabled=${now.busy}>
      ${now.game ? table(now, now.game) : setup(now)}
    </fieldset>
    <p class="status gh-note tl-note" role="status">${now.note}</p>
    ${rules}
  </div>`

// ---- Before a game

const setup = ({ house, colour, code }: LudoScreen) => html`
  <div class="stack tl-setup">
    <div class="tl-houses" role="group" aria-label="Choose your house">
      ${HOUSES.map(
        (name) => html`
          <button type="button" data-la="house" data-house=${name} aria-pressed=${String(name === house)}>
            <span class="tl-hills" role="img" aria-label="Rocky Arkelo hills"></span>
            <b>${name}</b><small>${name === house ? 'Selected' : 'Choose house'}</small>
          </button>`,
      )}
    </div>
    <div class="tl-colours" role="group" aria-label="Choose your colour">
      ${COLOURS.map(
        (name, i) => html`
          <button class="btn" type="button" data-la="colour" data-colour=${i} aria-pressed=${String(i === colour)}>
            <i class="tl-swatch tl-c${i}"></i>${name}${i === colour ? ' ✓' : ''}
          </button>`,
      )}
    </div>
    <div class="tl-ways">
      <section class="card stack">
        <h3>Create an online room</h3>
        <p>Invite up to three other registered members.</p>
        ${
          mayPlayOnline()
            ? html`<button class="btn primary" type="button" data-la="create">Create room</button>`
            : html`<button class="btn primary" type="button" data-action="sign-in">Sign in to play online</button>`
        }
      </section>
      <form class="card stack" data-la="join" data-ludo-join>
        <h3>Have a room code?</h3>
        <div class="field">
          <label for="tl-code">12-character room code</label>
          <input
            id="tl-code" name="code" .defaultValue=${code} required minlength="12" maxlength="12"
            pattern="[0-9A-Fa-f]{12}" title="12 characters: 0 to 9 and A to F" placeholder="E.g. 4F0A91C7D2B8"
            autocomplete="off" autocapitalize="characters" spellcheck="false"
          />
        </div>
        <button class="btn">Join room</button>
      </form>
    </div>
    <button class="btn" type="button" data-la="practice">Practice on this device</button>
  </div>`

// ---- A game

const table = (now: LudoScreen, game: LudoGame) => {
  // In practice me is the uid of the player to act, so this holds for each house in turn. It is
  // false while busy, which leaves no token movable and the roll button off.
  const mine = game.phase === 'playing' && game.players[game.turn]!.uid === now.me && !now.busy
  // A used die is null and fits nothing, so the list is empty until another die is selected.
  const movable = mine ? legal(game.players[game.turn]!.tokens, pending(game)[now.selectedDie]) : []
  const dice = diceOf(now, game, mine)
  return html`
    <div class="tl-bar" ?data-in-play=${game.phase === 'waiting'}>
      <b>${now.practice ? 'Practice · pass and play' : `Room ${game.code}`}</b>
      <span class="soft">${game.players.length} / 4 players · ${game.phase}</span>
      <button class="btn small" type="button" data-la="leave">${now.practice ? 'End practice' : 'Leave room'}</button>
    </div>
    ${now.leaving ? confirmation(now.practice) : nothing}
    <div class="tl-table">
      <ul class="tl-seats">${game.players.map((_, seat) => panel(game, seat))}</ul>
      ${board(game, movable, centreDice(dice, now.tumble))}
      <div class="tl-play stack">
        ${controls(now, game, mine, movable, dice)}
      </div>
    </div>`
}

const panel = (game: LudoGame, seat: number) => {
  const { house, name, colour, active, tokens } = game.players[seat]!
  // Unlike mine, this marks the house to act for everyone who is looking, even while busy.
  const acts = game.phase === 'playing' && seat === game.turn
  return html`
    <li class="tl-seat tl-c${colour}" aria-current=${acts ? 'true' : nothing}>
      <b>${house}</b>
      <span>${tokens.filter((at) => at === HOME).length} / 4 home</span>
      <span>${name} · ${COLOURS[colour]}${active ? '' : ' · left'}</span>
    </li>`
}

/**
 * Shown once leave is pressed. Either answer, like any other action, clears the leaving flag, so
 * the question closes by itself.
 */
const confirmation = (practice: boolean) => html`
  <div data-ludo-leave>
    ${question(
      practice ? 'End this practice game?' : 'Leave this room? Leaving a started game forfeits your place.',
      html`<button class="btn" type="button" data-la="leave-no">Keep playing</button>`,
      html`<button class="btn danger primary" type="button" data-la="leave-yes">Leave game</button>`,
    )}
  </div>`

/**
 * Only the host gets the buttons, and start needs a second player. Open email reads the invitation
 * form's address field but stands outside the form, so the field's required check does not hold it
 * back.
 */
const waiting = (now: LudoScreen, game: LudoGame) => html`
  <p>Waiting for friends. Each house and colour can be chosen only once.</p>
  ${
    game.host !== now.me
      ? html`<p>The host will start the game once everyone has joined.</p>`
      : html`
        <form class="stack" data-la="invite" data-ludo-invite>
          <div class="field">
            <label for="tl-email">Invite a registered member by email</label>
            <input id="tl-email" name="email" type="email" required placeholder="friend@example.com" autocomplete="off" />
          </div>
          <button class="btn">Send invitation</button>
        </form>
        <div class="row-of">
          <button class="btn" type="button" data-la="copy">Copy invitation</button>
          <button class="btn" type="button" data-la="email">Open email</button>
          <button class="btn primary" type="button" data-la="start" ?disabled=${game.players.length < 2}>
            Start game
          </button>
        </div>`
  }`

const controls = (
  now: LudoScreen,
  game: LudoGame,
  mine: boolean,
  movable: number[],
  dice: DieButton[],
) => html`
  ${game.phase === 'playing' ? thrown(now, game, dice) : nothing}
  <h3>${heading(now, game)}</h3>
  <p class="tl-message">${game.message}</p>
  ${game.phase === 'waiting' ? waiting(now, game) : nothing}
  ${game.phase === 'playing' ? moves(now, game, mine, movable) : nothing}
  ${game.phase === 'finished' ? html`<p>Leave this room to create or join a new game.</p>` : nothing}`

/**
 * The buttons appear after the first throw and take their faces from lastRoll, so a used die keeps
 * its number: after playing the 6 of 6 and 2 they read Die 1 · 6 · used and Die 2 · 2.
 */
const thrown = (now: LudoScreen, game: LudoGame, dice: DieButton[]) => html`
  <p class="soft" role="status">${summary(now, game)}</p>
  ${
    game.lastRoll.length
      ? html`<div class="tl-row">
          ${dice.map(
            ({ index, value, used, available, pressed }) => html`
              <button
                class="btn" type="button" data-la="die" data-die=${index}
                aria-pressed=${String(pressed)} ?disabled=${!available}
              >Die ${index + 1} · ${value}${used ? ' · used' : ''}</button>`,
          )}
        </div>`
      : nothing
  }`

/**
 * Rolling waits until dice is back at 0, which happens when no die of the throw is left to play.
 * The skip button does not depend on mine, because it serves somebody waiting on another player.
 */
const moves = (now: LudoScreen, game: LudoGame, mine: boolean, movable: number[]) => html`
  <button class="btn primary wide" type="button" data-la="roll" ?disabled=${!mine || game.dice !== 0}>
    Roll dice
  </button>
  <div class="tl-row tl-four">
    ${[0, 1, 2, 3].map(
      (token) => html`
        <button class="btn" type="button" data-la="move" data-token=${token} ?disabled=${!movable.includes(token)}>
          Token ${token + 1}
        </button>`,
    )}
  </div>
  ${
    now.practice
      ? nothing
      : html`<button class="btn plain small" type="button" data-la="skip">Skip inactive turn (2 min)</button>`
  }`

function heading(now: LudoScreen, game: LudoGame) {
  if (game.phase === 'waiting') return 'Your board is ready'
  if (game.phase === 'finished') return 'Game finished'
  const { uid, house } = game.players[game.turn]!
  // Practice has to be tested separately for the time of a tumble: the game shown is still the one
  // before the throw, while me may already name the next player. With all tokens in the yard, a 3
  // and a 4 pass the turn from practice-0 to practice-1.
  return uid === now.me || now.practice ? `${house} · your turn` : `${house}’s turn`
}

function summary({ tumble }: LudoScreen, { lastRoll: [a, b] }: LudoGame) {
  // Comes first because lastRoll still belongs to the earlier throw while the dice tumble.
  if (tumble) return 'Both dice are rolling in the centre…'
  if (!a || !b) return 'Roll both dice in the middle of the board.'
  return `Rolled ${a} + ${b} = ${a + b}. Choose a die, then a token.`
}

/** The two dice as the buttons under the board and in its middle both show them. */
function diceOf({ selectedDie }: LudoScreen, game: LudoGame, mine: boolean): DieButton[] {
  return [0, 1].map((index) => {
    // Undefined when the throw is over or the record offers only one die; legal then finds no
    // token, so the button is off and, after a throw, marked as used.
    const left = pending(game)[index]
    // With 3 and 6 thrown and every token in the yard, only the second die is available.
    const available = mine && legal(game.players[game.turn]!.tokens, left).length > 0
    return {
      index,
      value: game.lastRoll[index],
      used: game.lastRoll.length > 0 && !left,
      available,
      pressed: available && index === selectedDie,
    }
  })
}
