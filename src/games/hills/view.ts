/*
 * Turns the state of the hills game into lit-html templates: the menu before a run, and the bar,
 * buttons and cards that lie over the picture during one. Nothing here changes the state or
 * handles a click; buttons carry their action in data-aha or data-aha-control for whoever listens.
 * The menu offers either the start buttons or the question about the saved run, depending on
 * `asking`. The display during play needs a run in `playing` and looks its trail up in a list
 * built once when the module loads.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { choice, named } from '../../ui/field'
import { question } from '../shared/question'
import { type Run, TavroHillsEngine } from './engine'
import type { Journey } from './saved'

/**
 * Both are taken off the class and called as plain functions, so they must work without the class
 * as `this`.
 */
const { count, level } = TavroHillsEngine

/**
 * The action of a button ends up in its data-aha attribute, so it must be a name that the click
 * handling knows.
 */
export interface Card {
  title: string
  text: string
  /** The last one is the one that most will want. */
  buttons: [action: string, label: string][]
}

export interface HillsScreen extends Journey {
  /** The chosen trail, from 0. */
  trail: number
  sound: boolean
  /** The member is asked whether the saved run may go. */
  asking: boolean
  /**
   * The run on the screen. It is separate from the saved `run` of the journey, which is the one
   * that `waiting` looks at.
   */
  playing: Run | null
  /**
   * The display during play puts it in a status region, so screen readers announce a new text
   * without moving the focus.
   */
  message: string
  /** What lies over the picture: a pause, a result, or the wait for the first picture. */
  card: Card | null
}

/** The run that can be gone on with. */
export const waiting = ({ run }: Journey) => (run?.phase === 'playing' ? run : null)

const QUALITIES = [
  ['auto', 'Auto · recommended'],
  ['balanced', 'Balanced · faster'],
  ['high', 'High · finest detail'],
] as const
const CAMERAS = [
  ['cinematic', 'Cinematic · closer view'],
  ['classic', 'Classic · wider view'],
] as const

/**
 * While the question about the saved run stands, it takes the place of the start buttons, so a new
 * run cannot be asked for twice. The way back to the expedition shows up only for those who have
 * one.
 */
export const menu = (now: HillsScreen, hasExpedition: boolean) => html`
  <div class="stack aha-menu">
    <header class="gh-welcome">
      <p class="kicker">TAVRO PLAY · AN ARKELO ADVENTURE</p>
      <h2>Arkelo Hills <em>Adventure</em></h2>
      <p>An expedition through the hills. Cross wild terrain, discover new trails and find your way home.</p>
      <p class="soft-sky">CINEMATIC ADVENTURE · 10 STAGES · TOUCH &amp; KEYBOARD</p>
    </header>
    ${chooseTrail(now)} ${aboutTrail(now.trail)} ${now.asking ? replace(now) : start(now)}
    <div class="aha-choices">
      ${choice({ name: 'ahaHero', label: 'Choose your runner', value: now.hero, options: named(['Akin', 'Tola']) })}
      ${choice({ name: 'ahaQuality', label: 'Graphics', value: now.quality, options: QUALITIES })}
      ${choice({ name: 'ahaCamera', label: 'Camera', value: now.cameraStyle, options: CAMERAS })}
    </div>
    <p class="soft">
      Sign in to play. Collect cocoa pods for game points. No fees, cash prizes or monthly-prize points. Progress saves at
      safe checkpoints on this browser.
    </p>
    ${
      hasExpedition
        ? html`<button class="btn plain te-classic" type="button" data-aha="expedition">← Back to Deziv Ererovivu</button>`
        : nothing
    }
  </div>`

/**
 * Trails count from 0 in the values and from 1 in the labels. `highest` is itself open: with 2,
 * the stages 1 to 3 can be chosen and the rest are locked. The choice is set as a property,
 * because the attribute would only give the option's initial state.
 */
const chooseTrail = ({ trail, highest }: HillsScreen) => html`
  <div class="field">
    <label for="ahaStage">Your trail</label>
    <select id="ahaStage">
      ${Array.from({ length: count }, (_, n) => {
        const isLocked = n > highest
        return html`
          <option value=${n} .selected=${n === trail} ?disabled=${isLocked}>
            ${n + 1}. ${level(n).name}${isLocked ? ' · locked' : ''}
          </option>`
      })}
    </select>
  </div>`

/**
 * The card is a polite live region, so that choosing another trail in the list above also reads
 * out its new description.
 */
function aboutTrail(n: number) {
  const { name, mission, challenge } = level(n)
  return html`
    <div class="card" aria-live="polite">
      <h3>Stage ${n + 1} of ${count} · ${name}</h3>
      <p>${mission}</p>
      <small>${challenge}</small>
    </div>`
}

const start = (now: HillsScreen) => {
  // Only a saved run on the chosen trail can be continued. If the saved run is on trail 2 and
  // trail 4 is chosen, the button says "Play this trail" and "Start fresh" is left out. Without a
  // saved run the left side is undefined, which equals no trail number.
  const goesOn = waiting(now)?.level === now.trail
  return html`
    <div class="actions">
      <button class="btn" type="button" data-aha="rules">How to play</button>
      ${goesOn ? html`<button class="btn" type="button" data-aha="fresh">Start fresh</button>` : nothing}
      <button class="btn primary" type="button" data-aha="play">${goesOn ? 'Continue trail →' : 'Play this trail →'}</button>
    </div>`
}

/** There is one saved run: whoever begins another trail is told which one would go. */
function replace(now: HillsScreen) {
  // `asking` may be set only while a run in play is saved; otherwise this is null and reading its
  // level throws.
  const saved = waiting(now)!
  // On the same trail the question need not name it. On another one it does, counted from 1: level
  // 3 is shown as stage 4.
  const isHere = saved.level === now.trail
  return question(
    isHere
      ? 'Replace the saved run on this trail?'
      : `Replace the saved run on ${saved.level + 1}. ${level(saved.level).name}?`,
    html`<button class="btn" type="button" data-aha="cancel-fresh">Keep saved run</button>`,
    html`<button class="btn danger primary" type="button" data-aha="confirm-fresh">Start a new run</button>`,
  )
}

// ---- The run

const trails = Array.from({ length: count }, (_, n) => level(n))

/** How much of the trail lies behind the runner, in hundredths. */
export const progressOf = ({ x, level }: Run) =>
  Math.min(100, Math.max(0, Math.round((100 * x) / trails[level]!.end)))

/** All but the canvas, which stays as it is. */
export const hud = (now: HillsScreen) => {
  // May be called only while `playing` holds a run. Its health must lie between 0 and 3, because
  // the hearts are made with `repeat`, which throws on a negative count: a health of 2 gives two
  // full hearts and one empty.
  const run = now.playing!
  const { name, coins } = trails[run.level]!
  return html`
    <header class="aha-bar on-sky">
      <button class="btn small" type="button" data-aha="exit">← Exit</button>
      <p class="aha-title"><b>Arkelo Vezer Uzidudave</b><span>Stage ${run.level + 1}/${count} · ${name}</span></p>
      <p class="aha-hearts" data-aha-hearts role="img" aria-label="${run.health} of 3 hearts">
        ${'♥'.repeat(run.health)}${'♡'.repeat(3 - run.health)}
      </p>
      <p><span>◉ Coins</span> <b data-aha-pods>${run.coinsCollected.size}/${coins.length}</b></p>
      <p><span>Points</span> <b data-aha-points>${run.score.toLocaleString()}</b></p>
      <button class="btn small" type="button" data-aha="sound">♫ ${now.sound ? 'On' : 'Off'}</button>
      <button class="btn small" type="button" data-aha="pause">Pause</button>
      <i class="aha-progress" data-aha-progress style="width:${progressOf(run)}%"></i>
    </header>
    <p class="aha-message" role="status">${now.message}</p>
    <div class="aha-pad">
      <button type="button" data-aha-control="left" aria-label="Run left">←</button>
      <button type="button" data-aha-control="right" aria-label="Run right">→</button>
      <button type="button" data-aha-control="jump" aria-label="Jump">Jump ↑</button>
    </div>
    <p class="aha-keys"><span>← → / A D: run</span><span>Space / ↑: jump</span><span>P: pause</span></p>
    ${now.card ? dialog(now.card) : nothing}`
}

/**
 * Emphasis goes by position, not by action, so the order of the buttons matters; a single button
 * is the last one too and gets it.
 */
const dialog = ({ title, text, buttons }: Card): TemplateResult => html`
  <div class="aha-over">
    <div class="aha-card on-sky" role="group" aria-label=${title}>
      <p class="kicker">TAVRO · ARKELO HILLS</p>
      <h3>${title}</h3>
      <p role="status">${text}</p>
      <div class="actions">
        ${buttons.map(
          ([action, label], i) => html`
            <button class="btn ${i === buttons.length - 1 ? 'primary' : ''}" type="button" data-aha=${action}>${label}</button>`,
        )}
      </div>
    </div>
  </div>`

/**
 * Describes the canvas to those who cannot see it. The keys named here are also listed in the hint
 * below the touch buttons, so a change of keys touches both texts.
 */
export const CANVAS_LABEL =
  'Arkelo Vezer Uzidudave 3D scene. Use arrow keys or A and D to move. Space to jump.'
