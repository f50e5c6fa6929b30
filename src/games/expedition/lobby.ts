/*
 * Draws the start screen of the game as lit-html templates, purely from the state handed to
 * `lobby`. A menu and a frame surround one of three panes: play, missions or settings. Nothing
 * here changes state or attaches a listener: buttons only carry `data-te` names with details such
 * as `data-pane` or `data-mission`, and selects carry ids, for code elsewhere to act on. After a
 * change the caller has to render again with the new state. The saved run decides the wording of
 * the play button, the objective shown and whether a question takes that button's place.
 */
import { html, nothing, svg } from 'lit-html'
import { icon } from '../../ui/icon'
import { question } from '../shared/question'
import picture from './assets/lobby.webp'
import { DIFFICULTIES, type Save } from './mission'
import { atStake, goesOn, isDone, type Journey } from './saved'
import { story } from './story'
import { COUNT, pathX, trail } from './trail'

export interface Lobby extends Journey {
  /**
   * Counted from zero, as `story.mission` and `data-mission` expect; only `twoDigits` turns it
   * into the number people read.
   */
  chapter: number
  pane: 'play' | 'missions' | 'settings'
  /** The member is asked whether the saved run may go. */
  asking: boolean
}

/**
 * Chapter 0 becomes "01" and chapter 9 becomes "10".
 */
export const twoDigits = (chapter: number) => String(chapter + 1).padStart(2, '0')

/**
 * The order here is the order in the menu. The keys are written to `data-pane` and compared with
 * `now.pane`, so they have to match the union in `Lobby`, and each needs a sign below.
 */
const PANES = { play: 'Play', missions: 'Missions', settings: 'Settings' } as const
/**
 * Path data instead of a name: `icon` is given either kind here, as with `LOCK` further down.
 */
const SLIDERS = 'M4 7h9M17 7h3M4 17h3M11 17h9M15 5v4M9 15v4'
const SIGNS = {
  play: 'play',
  missions: 'place',
  settings: SLIDERS,
  story: 'posts',
  rules: 'feedback',
} as const

/**
 * Story and Guide stand outside the `PANES` loop because they are not panes and so have no pressed
 * state. A pane that is neither play nor missions falls through to the settings.
 */
export const lobby = (now: Lobby) => html`
  <div class="te-front on-sky">
    <div class="te-rail">
      <p class="te-brand">${emblem}<span><small>TAVRO GAMES</small><b>COCOA</b> <b>GUARDIANS</b></span></p>
      <nav aria-label="Game menu">
        ${Object.entries(PANES).map(
          ([pane, name]) => html`
            <button type="button" data-te="pane" data-pane=${pane} aria-pressed=${String(pane === now.pane)}>
              ${icon(SIGNS[pane as keyof typeof PANES])}${name}
              ${pane === 'missions' ? html`<span class="te-badge">${COUNT}</span>` : nothing}
            </button>`,
        )}
        <button type="button" data-te="story" aria-label="Story journal">${icon(SIGNS.story)}Story</button>
        <button type="button" data-te="rules" aria-label="Guide: How to play">${icon(SIGNS.rules)}Guide</button>
      </nav>
      <button type="button" class="te-leave" data-te="games" data-back aria-label="Back to games">
        ${icon('back')}Back to games
      </button>
    </div>
    <div class="te-content">
      <header class="te-head"><b>THE LAST HARVEST</b><span role="status">Progress saves here</span></header>
      ${now.pane === 'play' ? play(now) : now.pane === 'missions' ? missions(now) : settings(now)}
      <footer class="te-foot">
        <small>Fictional combat · mild blood effects can be switched off</small>
        <button class="btn plain" type="button" data-te="classic">Earlier trail game ↗</button>
      </footer>
    </div>
  </div>`

// ---- Play

const play = (now: Lobby) => {
  // The question needs both: that it is being asked, and a save that would be lost. With `asking`
  // set but nothing at stake, the normal play button stays.
  const stake = now.asking ? atStake(now, now.chapter) : null
  return html`
    <section class="te-pane te-play">
      <img class="te-picture" src=${picture} width="880" height="495" alt="">
      <div class="te-title">
        <p class="kicker">AN ARKELO STORY</p>
        <h2 tabindex="-1">DEZIV EREROVIVU</h2>
        <p class="te-promise">Protect the people.<br>Bring the harvest home.</p>
      </div>
      ${mission(now)}
      <div class="te-start">
        ${stake ? replace(stake) : enter(now)}
        <p class="te-guardian">
          <span><small>YOUR GUARDIAN</small> <b>${now.hero}</b></span>
          <span><small>DIFFICULTY</small> <b>${DIFFICULTIES[now.difficulty].name}</b></span>
          <button class="btn small" type="button" data-te="pane" data-pane="settings">Change</button>
        </p>
      </div>
    </section>`
}

/**
 * The button doesn't say which mission it begins; whoever handles `begin` has to take the chapter
 * from the state.
 */
const enter = (now: Lobby) => html`
  <button class="btn primary te-enter" type="button" data-te="begin">
    <span><b>${playLabel(now)}</b> <small>ENTER THE FARM</small></span>${icon('next')}
  </button>`

/**
 * A run that can go on comes before completion, so a finished mission with a saved run under way
 * says Continue, not Replay.
 */
const playLabel = (now: Lobby) =>
  goesOn(now, now.chapter) ? 'Continue' : isDone(now, now.chapter) ? 'Replay' : 'Play'

/** There is one saved mission: whoever begins another is told what would go. */
function replace({ chapter, progress, difficulty }: Save) {
  // The wording fits a save with one or two workers rescued: any progress other than 1 gets the
  // second text.
  const workers = progress === 1 ? 'one rescued worker' : 'two rescued workers'
  // Farm and difficulty come from the save, not from the mission now chosen, since the save is
  // what would go. "This farm" on the second button is the chosen one.
  return question(
    `Replace your saved mission at ${story.mission(chapter).farm} (${DIFFICULTIES[difficulty].name}), with ${workers}?`,
    html`<button class="btn" type="button" data-te="keep">Keep saved mission</button>`,
    html`<button class="btn danger primary" type="button" data-te="replace">Start this farm</button>`,
  )
}

function mission(now: Lobby) {
  const { title, act, farm, objectives } = story.mission(now.chapter)
  // Its progress picks the objective: with one worker rescued, `objectives[1]` is shown, and
  // without a saved run the first.
  const saved = goesOn(now, now.chapter)
  return html`
    <div class="te-mission" aria-live="polite">
      <div>
        <p class="kicker">MISSION ${twoDigits(now.chapter)} / ${COUNT} • ${story.acts[act]}</p>
        <h3>${title}</h3>
        <p>${farm} · 3 workers to rescue</p>
        <p class="te-objective">
          <small>YOUR OBJECTIVE</small>
          <b>${objectives[saved?.progress ?? 0]}</b>
          <span>Follow the gold trail marker</span>
        </p>
      </div>
      ${map(now.chapter)}
    </div>`
}

/** The trail as a drawing: up is up the hill. */
function map(chapter: number) {
  const { n, points } = trail(chapter)
  const line = Array.from({ length: 40 }, (_, i) => {
    // Forty points leave 39 gaps, so the first lies at 0 and the last exactly at 140.
    const t = (140 * i) / 39
    // SVG counts y downwards, hence the minus: the start lies at 204 and the end at 204 - 182 =
    // 22. Sideways the scale is 5 against 1.3 along the trail, which makes the bends easy to see.
    // The circles below use the same numbers with `z`, which is negative along the trail; change
    // both together or they leave the line.
    return `${(120 + 5 * pathX(t, n)).toFixed(1)},${(204 - 1.3 * t).toFixed(1)}`
  })
  // One path holds all the lines, 24 units apart; the last horizontal one, at 240, lies below the
  // 230 high view box.
  const grid = Array.from({ length: 11 }, (_, i) => `M${24 * i} 0V230M0 ${24 * i}H240`).join('')
  // The circles need the `svg` tag because lit-html parses each nested template by itself: under
  // `html` they would become unknown HTML elements and stay invisible.
  return html`
    <svg class="te-map" viewBox="0 0 240 230" role="img" aria-label="Schematic of this mission trail">
      <path class="te-grid" d=${grid} />
      <polyline points=${line.join(' ')} />
      ${points.map(({ x, z }, i) => {
        const [cx, cy] = [120 + 5 * x, 204 + 1.3 * z]
        return svg`<circle cx=${cx} cy=${cy} r="12" /><text x=${cx} y=${cy + 4.5}>${i + 1}</text>`
      })}
      <path class="te-here" d="M120 209l6 11h-12z" />
    </svg>`
}

// ---- Missions

const missions = (now: Lobby) => html`
  <section class="te-pane">
    <p class="kicker">YOUR JOURNEY</p>
    <h2 tabindex="-1">Choose a mission</h2>
    <p>Ten farms. One connected story. Complete a mission to open the next.</p>
    <div class="te-cards">${story.missions.map((_, chapter) => card(now, chapter))}</div>
    ${toPlay('Back to Play →', now.campaignComplete ? 'Campaign complete · replay any mission' : 'Your progress is saved automatically')}
  </section>`

function card(now: Lobby, chapter: number) {
  const { title, farm } = story.mission(chapter)
  // With `highest` at 3, chapters 0 to 3 can be chosen and from 4 on the cards are disabled.
  const isLocked = chapter > now.highest
  const state = isLocked ? 'LOCKED' : isDone(now, chapter) ? 'COMPLETE' : 'READY'
  const sign = isLocked ? LOCK : chapter < now.highest ? 'check' : 'play'
  return html`
    <button
      type="button"
      data-te="mission"
      data-mission=${chapter}
      aria-pressed=${String(chapter === now.chapter)}
      ?disabled=${isLocked}
    >
      <span class="te-number">${twoDigits(chapter)}</span>
      <span><b>${title}</b><small>${farm}</small></span>
      <span class="te-state">${icon(sign)}${state}</span>
    </button>`
}

/**
 * Declared after `card`, which is fine as long as nothing renders while the module is still
 * loading.
 */
const LOCK = 'M6 11h12v9H6zM8.5 11V8a3.5 3.5 0 0 1 7 0v3'

/**
 * Uses the same `data-te` and `data-pane` pair as the menu, so one handler serves both.
 */
const toPlay = (label: string, note: string) => html`
  <div class="te-done">
    <button class="btn primary" type="button" data-te="pane" data-pane="play">${label}</button>
    <span>${note}</span>
  </div>`

// ---- Settings

const settings = (now: Lobby) => html`
  <section class="te-pane">
    <p class="kicker">MAKE IT YOURS</p>
    <h2 tabindex="-1">Game settings</h2>
    <p>Choose your guardian and the way you want to play.</p>
    <div class="te-settings">
      ${setting('01', 'Your guardian', 'Who will bring the workers home?', 'teHero', now.hero, {
        Akin: 'Akin',
        Tola: 'Tola',
      })}
      ${setting(
        '02',
        'Difficulty',
        'Hard and Veteran demand cover, precision and careful reloading.',
        'teDifficulty',
        now.difficulty,
        Object.fromEntries(Object.entries(DIFFICULTIES).map(([id, { name }]) => [id, name])),
      )}
      ${setting(
        '03',
        'Graphics quality',
        'Choose Balanced if your device feels slow.',
        'teQuality',
        now.quality,
        {
          auto: 'Auto',
          balanced: 'Balanced',
          high: 'High detail',
        },
      )}
      ${setting(
        '04',
        'Hit effects',
        'Brief mild blood effects can be switched off.',
        'teBlood',
        now.blood ? 'on' : 'off',
        {
          on: 'Mild blood',
          off: 'Sparks only',
        },
      )}
    </div>
    ${toPlay('Done · back to Play →', '')}
  </section>`

/**
 * `id` ties label, select and hint together and must be unique on the page. `chosen` is compared
 * as text, so the caller turns `blood` into "on" or "off" first. `.selected` sets the property,
 * because the attribute gives only the default and would no longer count once somebody has picked
 * an option.
 */
const setting = (
  number: string,
  name: string,
  hint: string,
  id: string,
  chosen: string,
  choices: Record<string, string>,
) => html`
  <div class="te-setting">
    <span class="te-number">${number}</span>
    <label for=${id}>${name}</label>
    <small id="${id}Hint">${hint}</small>
    <select id=${id} aria-describedby="${id}Hint">
      ${Object.entries(choices).map(
        ([value, text]) => html`<option value=${value} .selected=${value === chosen}>${text}</option>`,
      )}
    </select>
  </div>`

/**
 * Built once and used in every render; a template result only describes markup, so it can be
 * shared.
 */
const emblem = html`
  <svg viewBox="0 0 48 52" width="44" height="48" aria-hidden="true">
    <path d="M24 2l20 11.5v25L24 50 4 38.5v-25z" fill="none" stroke="currentColor" stroke-width="2" />
    <path d="M9 36c3-11 7-15 10-15s5 4 7 8c2-3 4-4 6-4 3 0 5 4 7 11L24 45z" fill="currentColor" />
    <circle cx="32" cy="16" r="3.5" fill="currentColor" />
  </svg>`
