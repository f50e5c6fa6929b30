/*
 * Joins the expedition's screen to its game: one set of listeners on the shared section turns
 * clicks, choices and keys into calls on the lobby, the dialogs and the running mission. A control
 * names its action in `data-te`. The click listener looks that name up in `free`, then checks the
 * player's access, then tries `actions`, and hands what is left to `press`. Lobby and mission
 * share the state object `now`, so a handler changes it first and redraws after. Hiding the
 * section or a change of player closes the open book and leaves the mission.
 */
import './expedition.css'
import type { Dialog } from '../../ui/dialog'
import { expose } from '../../ui/expose'
import type { Quality } from '../adventures/stage'
import { TavroGameAccess } from '../shared/access'
import { onShown } from '../shared/section'
import { aimSolution, aimTarget, reload, shoot, step } from './combat'
import { openGuide, openJournal } from './guide'
import type { Lobby } from './lobby'
import { create, DIFFICULTIES, type DifficultyId, obstacleHit, snapshot, valid, world } from './mission'
import type { Hero } from './people'
import { again, begin, leave, pause, press, resume, switchSound, toCheckpoint, toPicture } from './play'
import { atStake, goesOn } from './saved'
import {
  closeLobby,
  drawLobby,
  isLobbyOpen,
  isSamePlayer,
  now,
  openLobby,
  place,
  setStage,
  store,
} from './screen'
import { story } from './story'
import { COUNT, height, pathX, road } from './trail'
import { TavroExpeditionEngine } from './walking'

/** The rescue expedition: the lobby of its ten missions, and the mission that is played. */
export const TavroExpedition = {
  /** Draws the lobby into the section that it shares with the run over the hills, to which `onClassic` leads. */
  menu(_section: HTMLElement, onClassic: () => void) {
    // During a mission the call does nothing, so the lobby is not opened over the picture and the
    // earlier `onClassic` stays in force.
    if (now.playing) return
    toTrails = onClassic
    openLobby()
  },

  /** A mission is being played. */
  get active() {
    return now.playing !== null
  },
}

/** The rules of a mission as plain functions: a run and what the player asks for in, the same run a step later out. */
const TavroRescueEngine = {
  count: COUNT,
  difficulties: DIFFICULTIES,
  world,
  create,
  valid,
  snapshot,
  step,
  aimTarget,
  aimSolution,
  obstacleHit,
  shoot,
  reload,
  height,
  pathX,
  road,
}

/**
 * Unset until `menu` has run; `classic` calls it without a check.
 */
let toTrails: () => void
let book: Dialog | null = null

type Actions = Record<string, (control: HTMLElement) => void>

/** What leads out of the game or only tells something; all else asks for a signed-in member. */
const free: Actions = {
  exit: leave,
  story() {
    // In the lobby the chosen mission may lie beyond the highest one reached. With chapter 6
    // chosen and 3 the highest, the journal stops at index 3.
    book = openJournal(now, now.playing ? now.chapter : Math.min(now.chapter, now.highest))
  },
  rules() {
    book = openGuide()
  },
  games: backToGames,
  classic() {
    closeLobby()
    toTrails()
  },
}

const actions: Actions = {
  pane({ dataset }) {
    showPane(dataset.pane as Lobby['pane'])
  },
  mission({ dataset }) {
    now.chapter = Number(dataset.mission)
    showPane('play')
  },
  begin() {
    // When `atStake` holds, nothing starts yet: the lobby is redrawn with its question, and `keep`
    // or `replace` answers it. Otherwise the mission begins at once, with `goesOn` as its second
    // argument.
    if (!atStake(now, now.chapter)) return void begin(now.chapter, goesOn(now, now.chapter))
    now.asking = true
    drawLobby()
    // The button exists only once `drawLobby` has run with `asking` set, so the focus has to come
    // last.
    place.querySelector<HTMLElement>('[data-te="keep"]')!.focus()
  },
  keep() {
    now.asking = false
    drawLobby()
    place.querySelector<HTMLElement>('[data-te="begin"]')!.focus()
  },
  replace: () => void begin(now.chapter),
  pause,
  resume,
  retry: () => void again(),
  recover: () => void again(),
  restart: () => void begin(now.chapter),
  // Chapters count from 0, so on the last farm this stays at COUNT - 1 and begins that farm again.
  next: () => void begin(Math.min(COUNT - 1, now.chapter + 1)),
  replay: () => void begin(0),
  camp: toCheckpoint,
  sound: switchSound,
}

function showPane(pane: Lobby['pane']) {
  // Changing the pane also drops a question that was still waiting for its answer.
  Object.assign(now, { pane, asking: false })
  drawLobby()
  // The heading belongs to the pane just drawn. Focus must not scroll by itself, since the next
  // line sets the scroll to the top.
  place.querySelector<HTMLElement>('.te-pane h2')!.focus({ preventScroll: true })
  place.scrollTop = 0
}

/** Back to the hub with no game chosen. */
function backToGames() {
  leave()
  window.TavroGames?.renderVisibility(false)
  window.TavroGames?.renderVisibility(true)
  setStage()
  document.querySelector<HTMLElement>('[data-game="hills"]')?.focus()
}

// The listener sits on the section itself, so buttons that are redrawn need no listeners of their
// own. `closest` finds the control even when the click lands on an icon or a text inside it.
place.addEventListener('click', (event) => {
  const control = (event.target as Element).closest<HTMLElement>('[data-te]')
  if (!control) return
  const name = control.dataset.te!
  if (free[name]) free[name](control)
  else if (!TavroGameAccess.allowed()) return
  else if (actions[name]) actions[name](control)
  else press(name, event.detail > 0)
  // A click made with the keyboard has a detail of 0, so only clicks of a pointer go on to the
  // picture.
  if (event.detail) toPicture()
})

place.addEventListener('change', ({ target }) => {
  const { id, value } = target as HTMLSelectElement
  if (id === 'teHero') now.hero = value as Hero
  else if (id === 'teDifficulty') now.difficulty = value as DifficultyId
  else if (id === 'teQuality') now.quality = value as Quality
  else if (id === 'teBlood') now.blood = value === 'on'
  else return
  store()
  drawLobby()
})

// An Escape pressed on a select is left to the select, which uses it to close its list of choices.
place.addEventListener('keydown', (event) => {
  if (event.key === 'Escape' && isLobbyOpen() && !(event.target as Element).matches('select')) backToGames()
})

function putAway() {
  book?.close()
  leave()
}

onShown(place, (shown) => {
  if (!shown) putAway()
  setStage()
})
addEventListener('pagehide', leave)
// The same player keeps the running mission; for another one it is put away before the stage is
// set anew.
addEventListener('tavro-game-access', () => {
  if (!isSamePlayer()) putAway()
  setStage()
})
expose('TavroExpedition', TavroExpedition)
expose('TavroExpeditionEngine', TavroExpeditionEngine)
expose('TavroRescueStory', story)
expose('TavroRescueEngine', TavroRescueEngine)

declare global {
  interface Window {
    TavroExpeditionEngine?: typeof TavroExpeditionEngine
    TavroRescueStory?: typeof story
    TavroRescueEngine?: typeof TavroRescueEngine
  }
}
