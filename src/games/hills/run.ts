/*
 * Takes a run on the trails from its start to its end: it loads the 3D scene late, steps the
 * engine with the player's input, shows each picture and lays cards over it for waiting, pause,
 * failure and finish. The shared state is now, and a card in it is what pauses the run. So the
 * card has to be changed before the stage is set or the clock started, as both go by it. The clock
 * calls goOn to move the run and show to draw it.
 */
import { html } from 'lit-html'
import { draw } from '../../ui/draw'
import { TavroHillsAudio } from '../adventures/audio'
import { makeClock } from '../adventures/clock'
import { AWAY, HIDDEN, onInterruption } from '../adventures/interruptions'
import { lateCode } from '../adventures/late-code'
import { makeCanvas, settle } from '../adventures/stage'
import * as cards from './cards'
import { makeControls } from './controls'
import { type Event as Happening, type SavedRun, TavroHillsEngine } from './engine'
import { furthest } from './saved'
import type { Scene } from './scene'
import { isOn, isPaused, now, overlay, place, render, setStage, store } from './screen'
import { CANVAS_LABEL, type Card, progressOf } from './view'

const { create, step, snapshot, level } = TavroHillsEngine
const MESSAGES: Partial<Record<Happening, string>> = {
  checkpoint: 'Checkpoint reached · your safe return point.',
  respawn: 'Back at your safe point. Keep going!',
  hurt: 'Careful! One heart lost.',
  heart: 'A heart restored.',
  grow: 'Mushroom power! You grew bigger.',
  shrink: 'Power used · you are small again.',
  enter: 'Welcome home! Entering the house…',
}

let scene: Scene | null = null
let canvas: HTMLCanvasElement | null = null
/** Grows with every start and end: what was begun before and arrives later counts no more. */
let turn = 0

const loadScene = lateCode(() => import('./scene'))

export async function begin(trail: number, saved: SavedRun | null = null) {
  end()
  // Read after end, which has just raised it; read earlier, this start would count itself as
  // outdated.
  const mine = turn
  Object.assign(now, { playing: create(trail, saved), trail, asking: false, message: '' })
  // Compared with the run's own time. Left at 90 from a longer run, it would keep a run that
  // starts at 0 from being stored until 93.
  lastSave = 0
  canvas = makeCanvas(CANVAS_LABEL)
  draw(place, html`${canvas}${overlay}`)
  lay(cards.loading)
  // The press that starts the run lets the music begin.
  TavroHillsAudio.set(true, now.sound, true)

  // Stays true until the scene's code is there, so that the card of a failure can tell a failed
  // load from a failed build.
  let isLine = true
  try {
    const { TavroHills3D } = await loadScene()
    // The card with the wait is painted before the hills are built.
    await new Promise((painted) => setTimeout(painted, 50))
    // Another start or an end may have come during the waits; canvas and now.playing then belong
    // to someone else or are gone.
    if (mine !== turn) return
    isLine = false
    const { quality, hero, cameraStyle: camera } = now
    scene = TavroHills3D.create(canvas, now.playing!, { quality, hero, camera })
    canvas.addEventListener('webglcontextlost', (event) => {
      // A browser restores a lost WebGL context only if the default is prevented.
      event.preventDefault()
      // What has ended needs no picture: its card leads on.
      if (mine === turn && isUnderWay()) lay(cards.connectionLost)
    })
    scene.render(now.playing!, 0)
    tell(level(trail).mission)
    // A tab hidden during the load could not pause the run, as canRest wants a scene, so that is
    // made up for here.
    lay(document.hidden ? cards.pause(HIDDEN, camera) : null)
    setStage(true)
    clock.start()
  } catch (error) {
    if (mine !== turn) return
    console.warn('The hills cannot be shown.', error)
    lay(cards.failed(isLine))
  }
}

/** Gives back all that the run held, also while it was still loading. */
export function end() {
  turn++
  clock.stop()
  controls.clear()
  scene?.dispose()
  scene = canvas = null
  TavroHillsAudio.stop()
}

/**
 * Sets the card first, because setStage judges by it whether the music plays. The focus then goes
 * to the card's main button, or to the picture if there is no card.
 */
function lay(card: Card | null) {
  now.card = card
  controls.clear()
  render()
  setStage()
  if (card) settle(place)
  const goal = card ? overlay.querySelector<HTMLElement>('.aha-card .primary') : canvas
  goal?.focus({ preventScroll: true })
}

// ---- The clock

let lastSave = 0
let messageTime = 0
/** What the last picture said in words and figures. */
let shown = ''

const isRunning = () => now.playing !== null && scene !== null && !isPaused()
const clock = makeClock({ isRunning, step: goOn, show }, 0.08)

function goOn(dt: number) {
  const run = now.playing!
  step(run, controls.input, dt)
  for (const event of run.events) {
    TavroHillsAudio.effect(event)
    if (MESSAGES[event]) tell(MESSAGES[event])
    if (event === 'checkpoint') store()
  }
  // Finishing lays a card, and with it isRunning turns false.
  if (run.phase === 'won' || run.phase === 'over') finish()
}

function show(dt: number) {
  const run = now.playing!
  messageTime -= dt
  if (messageTime < 0) now.message = ''
  // Stores about every 3 seconds of the run's own time, so a pause does not count.
  if (run.t - lastSave > 3) {
    lastSave = run.t
    store()
  }
  // The overlay is drawn anew only when this text changes, not with every picture. Cards are
  // missing from it because whoever sets one calls render too.
  const shows = [run.score, run.health, run.coinsCollected.size, progressOf(run), now.message].join()
  if (shows !== shown) render()
  shown = shows
  scene!.render(run, dt)
}

function tell(message: string) {
  now.message = message
  messageTime = 2.8
}

function finish() {
  const run = now.playing!
  const isWon = run.phase === 'won'
  // Has to precede store, which writes the highest trail. A win on trail 3 makes it at least 4,
  // unless 3 is the last.
  if (isWon) now.highest = furthest(now.highest, run)
  // For a lost run this is null, yet store still takes its snapshot from now.playing, so the
  // browser keeps the run with its phase 'over'.
  now.run = isWon ? snapshot(run) : null
  store()
  // The same steps as in lay, but without setStage, which would silence the music at once.
  now.card = isWon ? cards.won(run) : cards.heartsOut
  controls.clear()
  render()
  settle(place)
  overlay.querySelector<HTMLElement>('.aha-card .primary')?.focus({ preventScroll: true })
  // The last sound is heard out before the music rests.
  setTimeout(() => isPaused() && setStage(), 400)
}

// ---- Pause

const isUnderWay = () => /playing|entering/.test(now.playing?.phase ?? '')
const canRest = () => scene !== null && isUnderWay() && now.card !== cards.connectionLost

/**
 * Does nothing before the scene stands or once the run is decided. A card that is already there
 * stays, except that HIDDEN may replace AWAY.
 */
function pause(reason = 'Take a breath. The hills can wait.') {
  // A tab that is hidden has lost the focus just before.
  const isAway = reason === HIDDEN && now.card?.text === AWAY
  if (canRest() && (!isPaused() || isAway)) lay(cards.pause(reason, now.cameraStyle))
}

export function resume() {
  if (!canRest()) return
  lay(null)
  setStage(true)
  clock.start()
}

/** After a click or a tap the keys belong to the run again. */
export function toPicture() {
  if (isRunning()) canvas!.focus({ preventScroll: true })
}

export const togglePause = () => (isPaused() ? resume() : pause())

/**
 * Listening goes on during a pause, so that the toggle can also end it; moving does not.
 */
const controls = makeControls(place, { listen: isOn, move: () => isOn() && !isPaused() }, togglePause)
onInterruption(pause)

export function changeView() {
  now.cameraStyle = now.cameraStyle === 'classic' ? 'cinematic' : 'classic'
  scene?.setCamera(now.cameraStyle)
  store()
  // The pause card is made for one camera style, so it is built again with the text it had.
  if (now.card) now.card = cards.pause(now.card.text, now.cameraStyle)
  render()
  redrawStill()
}

/**
 * Under a card the clock brings no new pictures, so a new size or view would not be seen without
 * this one of no duration.
 */
function redrawStill() {
  if (!now.playing) return
  setStage()
  scene?.render(now.playing, 0)
}

addEventListener('resize', redrawStill)
