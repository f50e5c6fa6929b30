import { html } from 'lit-html'
import { draw } from '../../ui/draw'
import { TavroHillsAudio } from '../adventures/audio'
import { makeClock } from '../adventures/clock'
import { onInterruption } from '../adventures/interruptions'
import { lateCode } from '../adventures/late-code'
import { makeCanvas, settle } from '../adventures/stage'
import { TavroGameAccess } from '../shared/access'
import * as cards from './cards'
import { step } from './combat'
import { makeControls } from './controls'
import { CANVAS_LABEL, drawMap, hud, signsOf } from './hud'
import { create, type Event as Happening, type Run, type Save, snapshot } from './mission'
import type { View } from './scene'
import { isPaused, now, openLobby, place, setStage, store } from './screen'
import { COUNT } from './trail'

/** Seconds for which a message stays. */
const TOLD = 3
const MESSAGES: Partial<Record<Happening, string>> = {
  far: 'Move closer to the gold farm marker.',
  guarded: 'Make this area safe before rescuing the worker.',
  'no-weapon': 'Collect the weapon from the marked camp supply case.',
  empty: 'Ammunition empty · look for a green supply box.',
  health: 'Health restored.',
  life: 'Extra life collected!',
  ammo: 'Ammunition collected.',
  alert: 'Armed thieves ahead! Use the rocks as cover.',
}
const KEPT: Happening[] = ['weapon', 'health', 'life', 'ammo', 'enemy-down']

let view: View | null = null
let canvas: HTMLCanvasElement | null = null
const overlay = document.createElement('div')

const isRunning = () => now.playing !== null && view !== null && !isPaused() && TavroGameAccess.allowed()

/** Draws what lies over the picture. */
function render() {
  Object.assign(now, { runs: controls.runs, aims: controls.aims })
  draw(overlay, hud(now, view))
  showSigns()
}

function showSigns() {
  for (const [name, isOn] of Object.entries(signsOf(now.playing, now.blood)))
    place.classList.toggle(name, isOn)
}

let settling: Animation | undefined

/** Lays a card over the picture, or lets the mission go on: then every press counts at once. */
function lay(card: cards.Card | null) {
  now.card = card
  controls.clear()
  render()
  if (canvas) canvas.inert = card !== null
  setStage(card === null)
  settling?.cancel()
  settling = card ? settle(place) : undefined
  const goal = card ? overlay.querySelector<HTMLElement>('.te-card .btn:last-child') : canvas
  goal?.focus({ preventScroll: true })
}

// ---- Beginning and ending a mission

const loadView = lateCode(() => import('./scene'))

/** Overtaken by another beginning or by leaving, a scene that was still on its way is thrown away. */
let turn = 0

export async function begin(chapter: number, from: Save | null = null) {
  end()
  const mine = turn
  const run = create(chapter, from, now.difficulty)
  Object.assign(now, { chapter, playing: run, toast: '', asking: false })
  toldUntil = 0
  controls.runs = false
  canvas = makeCanvas(CANVAS_LABEL)
  draw(place, html`${canvas}${overlay}`)
  // The press that starts the mission unlocks the sound; the music waits for the briefing's end.
  TavroHillsAudio.set(true, now.sound, true)
  lay(cards.loading)

  try {
    const { TavroExpeditionView } = await loadView()
    // The card with the wait is painted before the farm is built.
    await new Promise((painted) => setTimeout(painted, 50))
    if (mine !== turn) return
    const { quality, hero, blood } = now
    canvas.addEventListener('webglcontextlost', (event) => {
      event.preventDefault()
      // What has ended needs no picture: its card leads on.
      if (mine === turn && now.playing!.phase === 'playing') lay(cards.connectionLost)
    })
    const made = await TavroExpeditionView.create(canvas, run, { quality, hero, blood })
    if (mine !== turn) return made.dispose()
    view = made
    show()
    // A phone may take the graphics card away while the farm is built.
    if (now.card !== cards.connectionLost) lay(cards.briefing(run))
    clock.start()
  } catch (error) {
    if (mine !== turn) return
    console.warn('The farm cannot be shown.', error)
    end()
    if (now.card !== cards.connectionLost) lay(cards.failed)
  }
}

/** Gives back all that the mission held. */
function end() {
  turn++
  clock.stop()
  controls.clear()
  view?.dispose()
  view = canvas = null
}

/** Saves the mission, also for a member who has just signed out, and goes back to the lobby. */
export function leave() {
  if (!now.playing) return
  store()
  end()
  Object.assign(now, { playing: null, card: null })
  showSigns()
  openLobby()
  place.querySelector<HTMLElement>('[data-te="begin"]')?.focus({ preventScroll: true })
}

// ---- The clock

let toldUntil = 0

const clock = makeClock({ isRunning, step: goOn, show }, 0.07)

function goOn(dt: number) {
  const run = now.playing!
  const aimRay = view!.aimRay(run)
  step(run, { ...controls.next(run.weapon !== 'none'), aimRay }, dt)
  for (const event of run.events) {
    hear(event, run)
    if (isPaused()) return
  }
}

function show(dt = 0) {
  const run = now.playing!
  if (run.t > toldUntil) now.toast = ''
  // The picture first: it asks for the canvas' size, which is dear once the words over it have changed.
  view!.render(run, dt)
  drawMap(overlay.querySelector('canvas')!, run, view!.getYaw())
  render()
}

function hear(event: Happening, run: Run) {
  TavroHillsAudio.effect(event)
  const message = event === 'weapon' ? collected(run) : MESSAGES[event]
  if (message) {
    now.toast = message
    toldUntil = run.t + TOLD
  }
  if (KEPT.includes(event)) store()
  if (event === 'down' || event === 'over') {
    store()
    lay(cards.defeat(run))
  }
  if (event === 'discover') celebrate(run)
}

const collected = ({ weapon }: Run) =>
  weapon === 'carbine' ? 'Carbine collected · 24-round magazine.' : 'Sidearm collected · F or Fire to shoot.'

function celebrate(run: Run) {
  const isWon = run.phase === 'won'
  if (isWon) {
    now.highest = Math.min(COUNT - 1, Math.max(now.highest, run.chapter + 1))
    now.campaignComplete ||= run.chapter === COUNT - 1
  }
  store()
  lay(cards.rescued(run))
  TavroHillsAudio.effect(isWon ? 'win' : 'checkpoint', true)
}

// ---- Pause

const canRest = () => view !== null && now.playing?.phase === 'playing' && now.card !== cards.connectionLost

export function pause() {
  if (canRest() && !isPaused()) lay(cards.pause(now.playing!))
}

export function resume() {
  if (!canRest()) return
  lay(null)
  clock.start()
}

/** Back to the last worker that was rescued, with all that is in hand. */
export function toCheckpoint() {
  now.playing = create(now.chapter, snapshot(now.playing!, now.highest), now.difficulty)
  toldUntil = 0
  view!.resetLook()
  resume()
}

export const again = () => begin(now.chapter, snapshot(now.playing!, now.highest))

export function switchSound() {
  now.sound = !now.sound
  render()
  setStage(true)
  store()
}

/** A button of the pad. A finger on Fire has fired already. */
export function press(button: string, byPointer: boolean) {
  if (isRunning() && !(button === 'shoot' && byPointer)) controls.press(button)
}

/** After a click or a tap the keys belong to the game again: Space jumps and does not press the button once more. */
export function toPicture() {
  if (isRunning()) canvas!.focus({ preventScroll: true })
}

const controls = makeControls(place, {
  isOpen: () => now.playing !== null && !place.hidden,
  isRunning,
  camera: () => view,
  togglePause: () => (isPaused() ? resume() : pause()),
})
onInterruption(pause)
addEventListener('resize', () => {
  setStage()
  if (now.playing && view) show()
})
