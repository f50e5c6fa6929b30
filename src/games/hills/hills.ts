import './hills.css'
import { html } from 'lit-html'
import { type Dialog, openDialog } from '../../ui/dialog'
import { byId, draw } from '../../ui/draw'
import { expose } from '../../ui/expose'
import { savedGame } from '../../ui/saved-game'
import { keep, recall } from '../../ui/storage'
import { TavroHillsAudio } from '../adventures/audio'
import { HIDDEN, onInterruption } from '../adventures/interruptions'
import { type Quality, takeStage } from '../adventures/stage'
import { memberId, TavroGameAccess } from '../shared/access'
import { bringUpGame, onShown } from '../shared/section'
import * as cards from './cards'
import { makeControls } from './controls'
import { type Event as Happening, type SavedRun, TavroHillsEngine } from './engine'
import { howToPlay } from './how-to-play'
import type { Hero } from './runner'
import { furthest, newJourney, nextTrail, reopened } from './saved'
import type { Scene, View } from './scene'
import { CANVAS_LABEL, type Card, type HillsScreen, hud, menu, progressOf, waiting } from './view'

const { create, step, snapshot, level, count } = TavroHillsEngine
const STEP = 1 / 60
const SOUND = 'tavro-hills-music'
const MESSAGES: Partial<Record<Happening, string>> = {
  checkpoint: 'Checkpoint reached · your safe return point.',
  respawn: 'Back at your safe point. Keep going!',
  hurt: 'Careful! One heart lost.',
  heart: 'A heart restored.',
  grow: 'Mushroom power! You grew bigger.',
  shrink: 'Power used · you are small again.',
  enter: 'Welcome home! Entering the house…',
}

const place = byId('arkeloHillsAdventure')!
let owner = ''
const save = savedGame(() => `tavro-hills-adventure-v1:${owner}`, reopened)
const now: HillsScreen = {
  ...newJourney(),
  trail: 0,
  sound: recall(SOUND) !== 'off',
  asking: false,
  playing: null,
  message: '',
  card: null,
}
/** The rescue expedition shares the section and comes first, once it is there. */
let isMenuWanted = false
let rules: Dialog | null = null

const isPaused = () => now.card !== null
const isOn = () => now.playing !== null && !place.hidden && TavroGameAccess.allowed()

/** Draws the menu, or what lies over the picture of a run. */
function render() {
  if (now.playing) return draw(overlay, hud(now))
  if (window.TavroExpedition && !isMenuWanted) {
    window.TavroExpedition.menu(place, () => {
      isMenuWanted = true
      render()
      bringUpGame(place)
    })
    return
  }
  draw(place, menu(now, window.TavroExpedition !== undefined))
}

/** Call it whenever the game begins, ends, rests or goes on; `pressed` when a press of the member's did it. */
function setStage(pressed = false) {
  takeStage(place, isOn())
  TavroHillsAudio.set(isOn() && !isPaused(), now.sound, pressed)
}

function lay(card: Card | null) {
  now.card = card
  controls.clear()
  render()
  setStage()
  const goal = card ? overlay.querySelector<HTMLElement>('.aha-card .primary') : canvas
  goal?.focus({ preventScroll: true })
}

// ---- Beginning and ending a run

let scene: Scene | null = null
let canvas: HTMLCanvasElement | null = null
const overlay = document.createElement('div')
/** Grows with every start and end: what was begun before and arrives later counts no more. */
let turn = 0
let frame = 0

async function begin(trail: number, saved: SavedRun | null = null) {
  end()
  const mine = turn
  Object.assign(now, { playing: create(trail, saved), trail, asking: false, message: '' })
  lastSave = 0
  canvas = document.createElement('canvas')
  canvas.className = 'aha-canvas'
  canvas.tabIndex = 0
  canvas.setAttribute('role', 'img')
  canvas.setAttribute('aria-label', CANVAS_LABEL)
  draw(place, html`${canvas}${overlay}`)
  lay(cards.loading)
  // The press that starts the run lets the music begin.
  TavroHillsAudio.set(true, now.sound, true)

  let isLine = true
  try {
    const { TavroHills3D } = await import('./scene')
    // The card with the wait is painted before the hills are built.
    await new Promise((painted) => setTimeout(painted, 50))
    if (mine !== turn) return
    isLine = false
    const { quality, hero, cameraStyle: camera } = now
    scene = TavroHills3D.create(canvas, now.playing!, { quality, hero, camera })
    canvas.addEventListener('webglcontextlost', (event) => {
      event.preventDefault()
      if (mine === turn) lay(cards.connectionLost)
    })
    scene.render(now.playing!, 0)
    tell(level(trail).mission)
    lay(document.hidden ? cards.pause(HIDDEN, camera) : null)
    setStage(true)
    startClock()
  } catch (error) {
    if (mine !== turn) return
    console.warn('The hills cannot be shown.', error)
    lay(cards.failed(isLine))
  }
}

/** Gives back all that the run held, also while it was still loading. */
function end() {
  turn++
  cancelAnimationFrame(frame)
  controls.clear()
  scene?.dispose()
  scene = canvas = null
  TavroHillsAudio.stop()
}

function leave() {
  if (!now.playing) return
  const left = snapshot(now.playing)
  store()
  now.run = left.phase === 'over' ? null : left
  end()
  rules?.close()
  Object.assign(now, { playing: null, card: null, asking: false })
  isMenuWanted = false
  setStage()
  render()
  place.querySelector<HTMLElement>('[data-aha="play"]')?.focus({ preventScroll: true })
}

// ---- The clock

let last = 0
let owed = 0
let lastSave = 0
let messageTime = 0
/** What the last picture said in words and figures. */
let shown = ''

function startClock() {
  last = performance.now()
  owed = 0
  cancelAnimationFrame(frame)
  frame = requestAnimationFrame(tick)
}

/** The run goes on in even steps, whatever the screen's pace; a slow phone slows it instead of skipping a step. */
function tick(time: number) {
  frame = requestAnimationFrame(tick)
  const dt = Math.min(0.08, Math.max(0, time - last) / 1000 || 0.016)
  last = time
  const run = now.playing
  if (!run || !scene || isPaused()) return
  owed += dt
  for (let steps = 0; owed >= STEP && steps < 6; steps++) {
    step(run, controls.input, STEP)
    owed -= STEP
    for (const event of run.events) {
      TavroHillsAudio.effect(event)
      if (MESSAGES[event]) tell(MESSAGES[event])
      if (event === 'checkpoint') store()
    }
    if (run.phase === 'won' || run.phase === 'over') {
      finish()
      break
    }
  }
  owed = Math.min(owed, STEP)
  messageTime -= dt
  if (messageTime < 0) now.message = ''
  if (run.t - lastSave > 3) {
    lastSave = run.t
    store()
  }
  const shows = [run.score, run.health, run.coinsCollected.size, progressOf(run), now.message].join()
  if (shows !== shown) render()
  shown = shows
  scene.render(run, dt)
}

function tell(message: string) {
  now.message = message
  messageTime = 2.8
}

function finish() {
  const run = now.playing!
  const isWon = run.phase === 'won'
  if (isWon) now.highest = furthest(now.highest, run)
  now.run = isWon ? snapshot(run) : null
  store()
  now.card = isWon ? cards.won(run) : cards.heartsOut
  controls.clear()
  render()
  overlay.querySelector<HTMLElement>('.aha-card .primary')?.focus({ preventScroll: true })
  // The last sound is heard out before the music rests.
  setTimeout(() => isPaused() && setStage(), 400)
}

// ---- Pause

const canRest = () =>
  scene !== null && /playing|entering/.test(now.playing?.phase ?? '') && now.card !== cards.connectionLost

function pause(reason = 'Take a breath. The hills can wait.') {
  if (canRest() && !isPaused()) lay(cards.pause(reason, now.cameraStyle))
}

function resume() {
  if (!canRest()) return
  lay(null)
  setStage(true)
  startClock()
}

const togglePause = () => (isPaused() ? resume() : pause())

const controls = makeControls(place, { listen: isOn, move: () => isOn() && !isPaused() }, togglePause)
onInterruption(pause)

// ---- What the buttons do

const actions: Record<string, () => void> = {
  play() {
    const saved = waiting(now)
    if (!saved || saved.level === now.trail) return void begin(now.trail, saved)
    now.asking = true
    render()
  },
  fresh() {
    now.asking = true
    render()
  },
  'confirm-fresh'() {
    now.run = null
    void begin(now.trail)
  },
  'cancel-fresh'() {
    now.asking = false
    render()
  },
  rules() {
    const back = html`
      ${howToPlay}
      <div class="actions"><button class="btn primary" type="button" @click=${() => rules?.close()}>Back</button></div>`
    rules = openDialog({ title: 'How to play', label: 'Vezer Uzidudave instructions' }, back)
    rules.element.id = 'ahaRules'
  },
  expedition() {
    isMenuWanted = false
    render()
  },
  exit: leave,
  pause: togglePause,
  resume,
  camera() {
    now.cameraStyle = now.cameraStyle === 'classic' ? 'cinematic' : 'classic'
    scene?.setCamera(now.cameraStyle)
    scene?.render(now.playing!, 0)
    store()
    if (now.card) now.card = cards.pause(now.card.text, now.cameraStyle)
    render()
  },
  sound() {
    now.sound = !now.sound
    keep(SOUND, now.sound ? 'on' : 'off')
    render()
    setStage(true)
  },
  retry: () => void begin(now.playing!.level),
  next: () => now.playing?.phase === 'won' && void begin(Math.min(count - 1, now.playing.level + 1)),
  replay: () => void begin(0),
  reload: () => void begin(now.playing!.level, snapshot(now.playing!)),
}

place.addEventListener('click', (event) => {
  const control = (event.target as Element).closest<HTMLElement>('[data-aha]')
  if (control && TavroGameAccess.allowed()) actions[control.dataset.aha!]?.()
})

place.addEventListener('change', ({ target }) => {
  const { id, value } = target as HTMLSelectElement
  if (id === 'ahaStage') Object.assign(now, { trail: Number(value), asking: false })
  else if (id === 'ahaHero') now.hero = value as Hero
  else if (id === 'ahaQuality') now.quality = value as Quality
  else if (id === 'ahaCamera') now.cameraStyle = value as View
  else return
  store()
  render()
})

// ---- The member and the page

function store() {
  if (!owner) return
  const { highest, hero, quality, cameraStyle } = now
  save.store({ run: now.playing ? snapshot(now.playing) : now.run, highest, hero, quality, cameraStyle })
}

/** Puts the signed-in member's own journey into the menu; a run of the last one is saved under their name. */
function open() {
  if (owner === memberId() && owner) return
  leave()
  owner = memberId()
  const journey = (owner && save.load()) || newJourney()
  Object.assign(now, journey, { trail: nextTrail(journey), asking: false })
  render()
}

function redrawStill() {
  if (!now.playing) return
  setStage()
  scene?.render(now.playing, 0)
}

addEventListener('resize', redrawStill)
addEventListener('pagehide', leave)
addEventListener('tavro-game-access', open)
onShown(place, (shown) => (shown ? render() : leave()))
expose('TavroHillsEngine', TavroHillsEngine)
open()
render()

declare global {
  interface Window {
    TavroHillsEngine?: typeof TavroHillsEngine
    /** The rescue expedition, whose lobby is the section's first screen once it is there. */
    TavroExpedition?: { menu(section: HTMLElement, onClassic: () => void): void; active: boolean }
  }
}
