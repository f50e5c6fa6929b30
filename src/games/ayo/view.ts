/*
 * Turns one AyoScreen value into the lit-html templates for the whole game page, from the choices
 * before a game to the words at its end. Nothing is remembered between renders, so a change shows
 * once screen is called with a new value. While a frame is present, its board, score and message
 * stand in for those of the state, and no pit can be chosen. The buttons built here carry data-ayo
 * or data-ayo-pit values instead of handlers, so whoever listens for clicks depends on those
 * names.
 */
import { html, nothing, svg } from 'lit-html'
import { choice, named } from '../../ui/field'
import { question } from '../shared/question'
import { howToPlay } from './how-to-play'
import { type AyoFrame, type AyoState, legal, owner, type Player, type Rule, seeds } from './rules'
import { type Mode, QUARTERS, type Quarter } from './saved'

export interface AyoScreen {
  state: AyoState | null
  mode: Mode
  quarter: Quarter
  /**
   * Counts until a game exists; from then on the rule inside the state is the one shown.
   */
  rule: Rule
  /** The moment of a move that is being shown. */
  frame: AyoFrame | null
  sound: boolean
  asking: boolean
  message: string
}

/**
 * Each pair holds the stored value and then its label. The values here and in RULES must stay as
 * the rules and the check of saved games spell them.
 */
const MODES = [
  ['computer', 'Computer · on this device'],
  ['friend', 'A friend · share this device'],
] as const
const RULES = [
  ['relay', 'Four-seed relay'],
  ['abapa', 'Two-or-three capture'],
] as const

/**
 * The place in the pair is the player's number, so names(now)[owner(pit)] and names(now)[winner]
 * work without a lookup. The chosen quarter is player 0 in both modes.
 */
export const names = ({ mode, quarter }: Pick<AyoScreen, 'mode' | 'quarter'>): [string, string] =>
  mode === 'computer'
    ? [`${quarter} · You`, 'Dabrin · Computer']
    : [`${quarter} · Player 1`, 'Arkelo · Player 2']

/** Whether the member, or the friend beside them, may choose a pit now. */
export const mayChoose = ({ state, mode, frame }: AyoScreen) =>
  state !== null && !state.ended && !frame && !(mode === 'computer' && state.turn === 1)

export const screen = (now: AyoScreen) => html`
  <div class="stack ayo ${now.state ? '' : 'ayo-free'}">
    ${title} ${choices(now)} ${tools(now)}
    ${now.asking ? replace : nothing}
    <div class="ayo-table stack" ?data-in-play=${now.state && !now.state.ended}>${scores(now)} ${board(now)} ${words(now)}</div>
    ${howToPlay}
  </div>`

const title = html`
  <header class="gh-title">
    <div>
      <p class="kicker">TAVRO PLAY · MADE FOR ARKELO</p>
      <h2>Ayò Ọlọ́pọ́n</h2>
      <p>A wooden board. Forty-eight seeds. A good mind.</p>
    </div>
    <p class="ayo-mark" aria-hidden="true">ARKELO<br />ỌLỌ́PỌ́N</p>
  </header>`

// ---- Before a game

const choices = ({ state, mode, quarter, rule }: AyoScreen) => html`
  <fieldset class="ayo-choices" ?disabled=${state !== null}>
    ${choice({ name: 'ayoMode', label: 'Play with', value: mode, options: MODES })}
    ${choice({ name: 'ayoQuarter', label: 'Your Arkelo side', value: quarter, options: named(QUARTERS) })}
    ${choice({ name: 'ayoRule', label: 'Rules', value: state?.rule ?? rule, options: RULES })}
  </fieldset>`

/**
 * Starting is the primary action before a game and after one has ended, but not while one runs.
 * The sound button spells out true or false because aria-pressed needs the word, where a boolean
 * attribute would be absent when off.
 */
const tools = ({ state, sound }: AyoScreen) => html`
  <div class="gh-tools">
    <button class="btn ${state && !state.ended ? '' : 'primary'}" type="button" data-ayo="start">
      ${state ? 'New game' : 'Start game'}
    </button>
    <button class="btn" type="button" data-ayo="sound" aria-pressed=${String(sound)}>
      ${sound ? 'Sound on' : 'Sound off'}
    </button>
    <button class="btn" type="button" data-ayo="rules">How to play</button>
  </div>`

/**
 * Nothing in it depends on the screen, so one template is built at load and reused whenever asking
 * is set.
 */
const replace = question(
  'Replace your current game? Your saved progress will be lost.',
  html`<button class="btn" type="button" data-ayo="no">Keep playing</button>`,
  html`<button class="btn danger primary" type="button" data-ayo="yes">Start new game</button>`,
)

// ---- The table

const scores = (now: AyoScreen) => {
  // The running score comes from the frame if there is one, so captures appear as the sowing
  // reaches them, while the turn mark still follows the state.
  const { state, frame } = now
  return html`
    <ul class="ayo-scores">
      ${names(now).map((name, player) => {
        const moves = state !== null && !state.ended && state.turn === player
        return html`
          <li aria-current=${moves ? 'true' : nothing}>
            <b>${name}</b> <span>${(frame ?? state)?.score[player] ?? 0} captured</span>
          </li>`
      })}
    </ul>`
}

/**
 * The far row is laid out from 11 down to 6, which puts pit 6 above pit 5 and pit 11 above pit 0.
 * Sowing by rising number therefore runs right along the bottom and back left along the top.
 */
const board = (now: AyoScreen) => {
  const [near, far] = names(now)
  const rule = now.state?.rule ?? now.rule
  // The assertion holds because mayChoose is false for a null state. Calling legal here keeps the
  // glowing pits the same as those that play accepts.
  const open = mayChoose(now) ? legal(now.state!) : []
  const row = (pits: number[]) => pits.map((pit) => pitButton(now, pit, open.includes(pit)))
  return html`
    <div class="ayo-board">
      <p class="ayo-rim" aria-hidden="true">
        <span>AYÒ · ARKELO</span><span>${rule === 'abapa' ? '2 & 3 CAPTURE' : 'FOUR-SEED RELAY'}</span>
      </p>
      <p class="ayo-way">${far} · ← sow this way</p>
      <div class="ayo-pits" role="group" aria-label="Twelve carved pits. Six per player.">
        ${row([11, 10, 9, 8, 7, 6])} ${row([0, 1, 2, 3, 4, 5])}
      </div>
      <p class="ayo-way">${near} · sow this way →</p>
      <p class="ayo-carving" aria-hidden="true"><span>DABRIN · OUR ROOTS, OUR PLAY</span></p>
    </div>`
}

function pitButton(now: AyoScreen, pit: number, open: boolean) {
  // Before a game each pit shows 4, as start will fill it. An empty pit stays 0, because ??
  // replaces just null and undefined.
  const count = (now.frame ?? now.state)?.board[pit] ?? 4
  // Pits are numbered 1 to 6 in sowing order for each player: pit 8 belongs to player 1 and is
  // read out as pit 3.
  const label = `${names(now)[owner(pit)]}, pit ${(pit % 6) + 1}, ${seeds(count)}${open ? ', choose this pit' : ''}`
  const marks = `${open ? 'ayo-legal' : ''} ${now.frame?.active === pit ? 'ayo-working' : ''}`
  return html`
    <button
      class="ayo-pit ayo-side${owner(pit)} ${marks}" type="button" data-ayo-pit=${pit} aria-label=${label}
      ?disabled=${!open}
    >
      <svg viewBox="0 0 100 100" aria-hidden="true"><circle class="ayo-hollow" cx="50" cy="50" r="47"></circle>${pile(pit, count)}</svg>
      <b>${count}</b>
    </button>`
}

/** Seeds lie in a loose spiral; above eighteen the number beside the pit tells the rest. */
const pile = (pit: number, count: number) => {
  // The drawing uses no random numbers, so the same pit and count give the same pile at each
  // render.
  const shown = Math.min(count, 18)
  return Array.from({ length: shown }, (_, seed) => {
    // A step of 2.399 radians is about 137 degrees, which keeps neighbouring seeds from lining up;
    // the share of the pit number turns each pile differently.
    const angle = seed * 2.399 + pit * 0.6
    // The square root spreads seeds evenly over the area. With four seeds the first lies 11.3 from
    // the centre and the last 29.9. The minimum of 4 keeps a lone seed at 11.3 too, where dividing
    // by 1 would push it out to 22.6.
    const away = Math.sqrt((seed + 0.5) / Math.max(4, shown)) * 32
    const x = (50 + Math.cos(angle) * away).toFixed(1)
    const y = (50 + Math.sin(angle) * away * 0.78).toFixed(1)
    const turned = (seed * 53 + pit * 29) % 180
    // The svg tag is needed because this is a fragment inside an svg element; html would create
    // the ellipses in the wrong namespace and they would not be drawn.
    return svg`<ellipse class="ayo-seed${seed % 3}" rx="8.5" ry="7" transform="translate(${x} ${y}) rotate(${turned})"></ellipse>`
  })
}

// ---- What is said below it

const words = (now: AyoScreen) => html`
  <div class="ayo-words">
    <p class="ayo-status" role="status" tabindex="-1">${now.frame?.message ?? now.message}</p>
    ${now.state && !now.state.ended ? html`<p class="soft">${help(now, now.state)}</p>` : nothing}
  </div>
  ${now.state?.ended ? ending(now, now.state) : nothing}`

function help(now: AyoScreen, { turn }: AyoState) {
  // A hand of 0 adds nothing, just as a missing frame does.
  const inHand = now.frame?.hand ? ` ${seeds(now.frame.hand)} in hand.` : ''
  return turnLine(now, turn) + inHand
}

function turnLine(now: AyoScreen, turn: Player) {
  const computer = now.mode === 'computer' && turn === 1
  // The frame is tested before the mode, so nobody is invited to choose while seeds are still
  // being sown.
  if (now.frame) return computer ? 'Computer is thinking / sowing…' : 'Sowing seeds…'
  if (now.mode === 'friend') return `${names(now)[turn]}: choose a glowing pit on your row.`
  return computer ? 'Computer’s turn.' : 'Your turn: tap a glowing pit on the bottom row.'
}

/**
 * The winner is compared with null because player 0 is a falsy value and would otherwise be
 * announced as a draw.
 */
const ending = (now: AyoScreen, { winner, score, reason }: AyoState) => html`
  <div class="cloth ayo-end">
    <div class="plate stack">
      <h3>${winner === null ? 'An even match!' : `${names(now)[winner]} wins!`}</h3>
      <p>${score[0]}–${score[1]} · ${reason}</p>
      <p>Well played. Start a new game to play again.</p>
    </div>
  </div>`
