import './expedition.css'
import { html } from 'lit-html'
import type { Dialog } from '../../ui/dialog'
import { draw } from '../../ui/draw'
import { expose } from '../../ui/expose'
import { fullScreen } from '../../ui/full-screen'
import { savedGame } from '../../ui/saved-game'
import { TavroHillsAudio } from '../adventures/audio'
import { makeClock } from '../adventures/clock'
import { onInterruption } from '../adventures/interruptions'
import { makeCanvas, type Quality, takeStage } from '../adventures/stage'
import { memberId, TavroGameAccess } from '../shared/access'
import { onShown } from '../shared/section'
import * as cards from './cards'
import { step } from './combat'
import { type Controls, makeControls } from './controls'
import { openGuide, openJournal } from './guide'
import { CANVAS_LABEL, drawMap, hud, type Mission } from './hud'
import { type Lobby, lobby } from './lobby'
import { create, type DifficultyId, type Event as Happening, type Run, type Save, snapshot } from './mission'
import type { Hero } from './people'
import { atStake, goesOn, newJourney, nextMission, reopened } from './saved'
import type { Scene } from './scene'
import { COUNT } from './trail'

/** The rescue expedition: the lobby of its ten missions, and the mission that is played. */
export const TavroExpedition = {
  /** Draws the lobby into the section that it shares with the run over the hills, to which `onClassic` leads. */
  menu(section: HTMLElement, onClassic: () => void) {
    if (now.playing) return
    if (section !== place) settle(section)
    classic = onClassic
    isHere = true
    owner = memberId()
    const journey = (owner && save.load()) || newJourney()
    Object.assign(now, journey, { chapter: nextMission(journey), pane: 'play', asking: false })
    render()
    setStage()
  },

  /** A mission is being played. */
  get active() {
    return now.playing !== null
  },
}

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

let place: HTMLElement
let classic: () => void
let controls: Controls
let owner = ''
/** The section shows this game and not the run over the hills. */
let isHere = false
const save = savedGame(() => `tavro-cocoa-rescue-v1:${owner}`, reopened)
const now: Lobby & Mission = {
  ...newJourney(),
  chapter: 0,
  pane: 'play',
  asking: false,
  playing: null,
  card: null,
  toast: '',
  runs: false,
  aims: false,
}
let scene: Scene | null = null
let canvas: HTMLCanvasElement | null = null
const overlay = document.createElement('div')
let book: Dialog | null = null

const isPaused = () => now.card !== null
const isRunning = () => now.playing !== null && scene !== null && !isPaused() && TavroGameAccess.allowed()

function render() {
  if (!now.playing) return draw(place, lobby(now))
  Object.assign(now, { runs: controls.runs, aims: controls.aims })
  draw(overlay, hud(now, scene?.chase ?? null))
}

/** The lobby covers the page as the mission does. `pressed` when a press of the member's led here. */
function setStage(pressed = false) {
  if (!isHere) return
  const isOpen = !place.hidden && TavroGameAccess.allowed()
  const isPlaying = isOpen && now.playing !== null
  if (isPlaying || !isOpen) takeStage(place, isPlaying, 980)
  else {
    place.classList.remove('aha-active', 'aha-landscape')
    fullScreen(place, true)
  }
  TavroHillsAudio.set(isPlaying && !isPaused(), now.sound, pressed)
}

/** Lays a card over the picture, or lets the mission go on. */
function lay(card: cards.Card | null) {
  now.card = card
  controls.clear()
  render()
  setStage(card === null)
  const goal = card ? overlay.querySelector<HTMLElement>('.te-card .btn:last-child') : canvas
  goal?.focus({ preventScroll: true })
}

// ---- Beginning and ending a mission

/** Overtaken by another beginning or by leaving, a scene that was still on its way is thrown away. */
let turn = 0

async function begin(chapter: number, from: Save | null = null) {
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
    const { createScene } = await import('./scene')
    // The card with the wait is painted before the farm is built.
    await new Promise((painted) => setTimeout(painted, 50))
    if (mine !== turn) return
    const { quality, hero, blood } = now
    const made = await createScene(canvas, run, { quality, hero, blood })
    if (mine !== turn) return made.dispose()
    scene = made
    canvas.addEventListener('webglcontextlost', (event) => {
      event.preventDefault()
      if (mine === turn) lay(cards.connectionLost)
    })
    show()
    lay(cards.briefing(run))
    clock.start()
  } catch (error) {
    if (mine !== turn) return
    console.warn('The farm cannot be shown.', error)
    lay(cards.failed)
  }
}

/** Gives back all that the mission held. */
function end() {
  turn++
  clock.stop()
  controls.clear()
  book?.close()
  scene?.dispose()
  scene = canvas = null
}

function leave() {
  if (!now.playing) return
  store()
  end()
  Object.assign(now, { playing: null, card: null })
  TavroExpedition.menu(place, classic)
  place.querySelector<HTMLElement>('[data-te="begin"]')?.focus({ preventScroll: true })
}

// ---- The clock

let toldUntil = 0

const clock = makeClock({ isRunning, step: goOn, show }, 0.07)

function goOn(dt: number) {
  const run = now.playing!
  const aimRay = scene!.chase.aimRay(run)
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
  scene!.render(run, dt)
  drawMap(overlay.querySelector('canvas')!, run, scene!.chase.yaw)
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

const canRest = () => scene !== null && now.playing?.phase === 'playing' && now.card !== cards.connectionLost

function pause() {
  if (canRest() && !isPaused()) lay(cards.pause(now.playing!))
}

function resume() {
  if (!canRest()) return
  lay(null)
  clock.start()
}

// ---- What the buttons do

const again = () => void begin(now.chapter, snapshot(now.playing!, now.highest))

/** What leads out of the game or only tells something; all else asks for a signed-in member. */
const free: Record<string, (control: HTMLElement) => void> = {
  exit: leave,
  story() {
    const isLobby = now.playing === null
    book = openJournal(now, isLobby ? Math.min(now.chapter, now.highest) : now.chapter)
  },
  rules() {
    book = openGuide()
  },
  games: backToGames,
  classic() {
    isHere = false
    fullScreen(place, false)
    classic()
  },
}

const actions: Record<string, (control: HTMLElement) => void> = {
  pane({ dataset }) {
    now.pane = dataset.pane as Lobby['pane']
    now.asking = false
    render()
    place.querySelector<HTMLElement>('.te-pane h2')!.focus({ preventScroll: true })
    place.scrollTop = 0
  },
  mission({ dataset }) {
    now.chapter = Number(dataset.mission)
    actions.pane!(place.querySelector<HTMLElement>('[data-pane="play"]')!)
  },
  begin() {
    if (!atStake(now, now.chapter)) return void begin(now.chapter, goesOn(now, now.chapter))
    now.asking = true
    render()
    place.querySelector<HTMLElement>('[data-te="keep"]')!.focus()
  },
  keep() {
    now.asking = false
    render()
    place.querySelector<HTMLElement>('[data-te="begin"]')!.focus()
  },
  replace: () => void begin(now.chapter),
  pause,
  resume,
  retry: again,
  recover: again,
  restart: () => void begin(now.chapter),
  next: () => void begin(Math.min(COUNT - 1, now.chapter + 1)),
  replay: () => void begin(0),
  camp() {
    now.playing = create(now.chapter, snapshot(now.playing!, now.highest), now.difficulty)
    toldUntil = 0
    scene!.chase.resetLook()
    resume()
  },
  sound() {
    now.sound = !now.sound
    render()
    setStage(true)
    store()
  },
}

function press(event: Event) {
  const control = (event.target as Element).closest<HTMLElement>('[data-te]')
  if (!control) return
  const name = control.dataset.te!
  if (free[name]) return free[name](control)
  if (!TavroGameAccess.allowed()) return
  if (actions[name]) return actions[name](control)
  // A finger on Fire has fired already.
  if (isRunning() && !(name === 'shoot' && (event as PointerEvent).detail)) controls.press(name)
}

function choose({ target }: Event) {
  const { id, value } = target as HTMLSelectElement
  if (id === 'teHero') now.hero = value as Hero
  else if (id === 'teDifficulty') now.difficulty = value as DifficultyId
  else if (id === 'teQuality') now.quality = value as Quality
  else if (id === 'teBlood') now.blood = value === 'on'
  else return
  store()
  render()
}

/** Back to the hub with no game chosen. */
function backToGames() {
  leave()
  window.TavroGames?.renderVisibility(false)
  window.TavroGames?.renderVisibility(true)
  setStage()
  document.querySelector<HTMLElement>('[data-game="hills"]')?.focus()
}

// ---- The member and the page

function store() {
  if (!owner) return
  const { highest, quality, difficulty, hero, sound, blood, campaignComplete } = now
  const run = now.playing ? snapshot(now.playing, highest) : now.run
  save.store({ run, highest, quality, difficulty, hero, sound, blood, campaignComplete })
}

/** Listens to the section, once. */
function settle(section: HTMLElement) {
  place = section
  controls = makeControls(place, {
    isOpen: () => now.playing !== null && !place.hidden,
    isRunning,
    camera: () => scene?.chase,
    togglePause: () => (isPaused() ? resume() : pause()),
  })
  place.addEventListener('click', press)
  place.addEventListener('change', choose)
  place.addEventListener('keydown', (event) => {
    const isFree = isHere && !now.playing && !(event.target as Element).matches('select')
    if (event.key === 'Escape' && isFree) backToGames()
  })
  onShown(place, (shown) => {
    if (!shown) leave()
    setStage()
  })
  addEventListener('resize', () => {
    setStage()
    if (now.playing && scene) show()
  })
  addEventListener('pagehide', leave)
  addEventListener('tavro-game-access', () => {
    if (owner !== memberId()) leave()
    setStage()
  })
  onInterruption(pause)
}

expose('TavroExpedition', TavroExpedition)
