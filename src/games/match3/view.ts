import { html, nothing } from 'lit-html'
import { question } from '../shared/question'
import { picture, sheet } from './art'
import { howToPlay } from './how-to-play'
import { type Frame, goalOf, type Level, layersLeft, movesOf, places, start } from './level'
import type { Sweet } from './sweets'

export interface SweetScreen {
  level: Level | null
  /** The moment of a move that is being shown. */
  frame: Frame | null
  /** The furthest stop that is open. */
  highest: number
  /** The stop that the next level starts at. */
  stop: number
  selected: number | null
  hint: number[]
  /** The cell that the keyboard stands on. */
  cursor: number
  sound: boolean
  /** The level fills the screen. */
  open: boolean
  /** A move may be made. */
  free: boolean
  asking: boolean
  rulesOpen: boolean
  message: string
}

export const screen = (now: SweetScreen) => html`
  ${sheet}
  ${now.open ? playView(now) : page(now)}`

const page = (now: SweetScreen) => html`
  <div class="stack arsm">
    ${title} ${route(now)} ${tools(now)} ${now.asking ? replace : nothing}
    <div class="arsm-table">
      ${counters(now)} ${board(now)} ${status(now)}
      <p class="soft">${instruction(now)}</p>
    </div>
    ${result(now)}
    <details class="card gh-rules" id="arsmRules" ?open=${now.rulesOpen}>
      <summary>Rules &amp; special combinations</summary>
      ${howToPlay}
    </details>
  </div>`

const playView = (now: SweetScreen) => html`
  <div class="arsm arsm-play on-sky">
    <header class="arsm-bar">
      <button class="btn small" type="button" data-arsm="exit">← Exit</button>
      <p><b>Rovor Ozadu</b><span>Level ${now.level!.level} · ${stopOf(now)}</span></p>
    </header>
    ${counters(now)} ${board(now)} ${status(now)} ${tools(now)}
  </div>
  ${now.asking ? html`<div class="arsm-over">${replace}</div>` : result(now)}`

const stopOf = ({ level, stop }: SweetScreen) => places[(level?.level ?? stop) - 1]!

const title = html`
  <header class="gh-title">
    <div>
      <p class="kicker">TAVRO PLAY · A TASTE OF HOME</p>
      <h2>Arkelo Rovor Ozadu</h2>
      <p>Little sweets. Big combinations.<br />A colourful journey through Arkelo.</p>
    </div>
    <p class="arsm-card" aria-hidden="true">ARKELO HILLS</p>
  </header>`

const route = ({ highest, stop, frame }: SweetScreen) => html`
  <div class="field">
    <label for="arsmLevel">Your next stop</label>
    <select id="arsmLevel" ?disabled=${frame !== null}>
      ${places.map(
        (place, i) => html`
          <option value=${i + 1} .selected=${i + 1 === stop} ?disabled=${i >= highest}>
            ${i + 1}. ${place}${i >= highest ? ' · locked' : ''}
          </option>`,
      )}
    </select>
    <small>${highest === 12 ? 'All stops unlocked' : 'Complete levels to unlock all 12 stops'}</small>
  </div>`

const tools = (now: SweetScreen) => html`
  <div class="arsm-tools">
    <button
      class="btn ${now.open || now.level?.phase === 'won' ? '' : 'primary'}" type="button" data-arsm="start"
      ?disabled=${now.frame !== null}
    >${mainButton(now)}</button>
    <button class="btn" type="button" data-arsm="hint" ?disabled=${!now.free}>Show a move</button>
    <button class="btn" type="button" data-arsm="sound" aria-pressed=${String(now.sound)}>
      ${now.sound ? 'Sound on' : 'Sound off'}
    </button>
    <button class="btn" type="button" data-arsm="rules">How to play</button>
  </div>`

function mainButton({ level, open }: SweetScreen) {
  if (!level) return 'Start level'
  if (open) return 'Restart level'
  return level.phase === 'playing' ? 'Resume level' : 'Play again'
}

const replace = question(
  'Start this level again? Your current level progress will be replaced.',
  html`<button class="btn" type="button" data-arsm="no">Keep playing</button>`,
  html`<button class="btn danger primary" type="button" data-arsm="yes">Start fresh</button>`,
)

const counters = ({ level, frame, stop }: SweetScreen) => {
  const shown = frame ?? level
  const score = shown?.score ?? 0
  const goal = level?.target ?? goalOf(stop)
  const glass = layersLeft(shown?.jelly ?? [])
  return html`
    <div class="arsm-tally"><dl>
      <div><dt>Score</dt><dd>${score.toLocaleString()}</dd><dd>Goal ${goal.toLocaleString()}</dd></div>
      <div><dt>Moves left</dt><dd>${shown?.moves ?? movesOf(stop)}</dd><dd>No time limit</dd></div>
      <div><dt>Sugar glass</dt><dd>${glass}</dd><dd>${glass ? 'Clear every layer' : 'All clear'}</dd></div>
    </dl>
    <progress aria-label="Score target progress" max="100" .value=${Math.min(100, Math.round((score / goal) * 100))}></progress></div>`
}

// ---- The board

/** What lies there before the first level. */
const onShow = start(1, 59823)

const NAMES = ['Cocoa drop', 'Golden toffee', 'Green lozenge', 'Blue mint', 'Purple gem', 'Red sweet']
const SPECIALS = { row: 'row stripe', col: 'column stripe', wrap: 'burst sweet', orb: 'colour globe' }

const nameOf = (sweet: Sweet | null) => {
  if (!sweet) return 'empty'
  return sweet.s ? SPECIALS[sweet.s] : NAMES[sweet.c]
}

const board = (now: SweetScreen) => {
  const { board, jelly } = now.frame ?? now.level ?? onShow
  return html`
    <div class="arsm-board" role="group" aria-label="8 by 8 sweet-match board">
      ${board.map((sweet, cell) => square(now, cell, sweet, jelly[cell]!))}
    </div>`
}

function square(now: SweetScreen, cell: number, sweet: Sweet | null, glass: number) {
  const marks = [
    glass && `arsm-glass${glass}`,
    cell === now.selected && 'arsm-selected',
    now.hint.includes(cell) && 'arsm-hint',
    now.frame?.clear.includes(cell) && 'arsm-pops',
  ]
  const layers = glass ? `, ${glass} sugar-glass ${glass === 1 ? 'layer' : 'layers'}` : ''
  return html`
    <button
      type="button" class=${marks.filter(Boolean).join(' ')} data-sweet=${cell} ?disabled=${!now.free}
      tabindex=${cell === now.cursor ? 0 : -1}
      aria-label="Row ${(cell >> 3) + 1}, column ${(cell & 7) + 1}, ${nameOf(sweet)}${layers}"
    >${sweet ? picture(sweet, now.frame?.travel?.[cell]) : nothing}${glass ? html`<i>${glass === 2 ? 'Ⅱ' : 'Ⅰ'}</i>` : nothing}</button>`
}

// ---- What is said below it

const status = ({ frame, message }: SweetScreen) => html`
  <p class="arsm-status" role="status" tabindex="-1">${frame?.message ?? message}</p>`

function instruction({ level, frame }: SweetScreen) {
  if (!level) return 'Sign in, then start a level.'
  if (frame) return 'Let the sweets settle…'
  return level.phase === 'playing'
    ? 'Tap two neighbouring sweets, or swipe one into its neighbour. Match 3 or more.'
    : 'Your level has finished.'
}

function result(now: SweetScreen) {
  const { level, frame } = now
  if (!level || frame || level.phase === 'playing') return nothing
  return html`
    <div class="cloth arsm-over arsm-result"><div class="plate stack on-sky">
      ${level.phase === 'won' ? won(level, stopOf(now)) : lost}
    </div></div>`
}

const won = ({ level }: Level, stop: string) => html`
  <h3>Sweet success in ${stop}!</h3>
  <p>Score goal reached. All sugar glass cleared.</p>
  ${
    level === 12
      ? html`<p>You completed all twelve Arkelo stops. Beautifully played!</p>`
      : html`<div class="actions"><button class="btn primary" type="button" data-arsm="next">Next stop →</button></div>`
  }`

const lost = html`
  <h3>So close. Try again!</h3>
  <p>Reach the score goal and clear every sugar-glass layer before the moves run out. Retries are free.</p>
  <div class="actions"><button class="btn primary" type="button" data-arsm="retry">Try this level again</button></div>`
