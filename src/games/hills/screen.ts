import { beforeReload } from '../../ui/before-reload'
import { byId, draw } from '../../ui/draw'
import { savedGame } from '../../ui/saved-game'
import { keep, recall } from '../../ui/storage'
import { TavroHillsAudio } from '../adventures/audio'
import { takeStage } from '../adventures/stage'
import { memberId, TavroGameAccess } from '../shared/access'
import { bringUpGame } from '../shared/section'
import { TavroHillsEngine } from './engine'
import { newJourney, nextTrail, reopened } from './saved'
import { type HillsScreen, hud, menu } from './view'

// What the section shows, and what the browser keeps of it.

export const SOUND = 'tavro-hills-music'
export const place = byId('arkeloHillsAdventure')!
/** Lies over the picture of a run. */
export const overlay = document.createElement('div')

export const now: HillsScreen = {
  ...newJourney(),
  trail: 0,
  sound: recall(SOUND) !== 'off',
  asking: false,
  playing: null,
  message: '',
  card: null,
}
export const isPaused = () => now.card !== null
export const isOn = () => now.playing !== null && !place.hidden && TavroGameAccess.allowed()

/** The rescue expedition shares the section and comes first, unless the phone has loaded the page anew at the trails. */
const AT_TRAILS = 'tavro-at-trails'
let isMenuWanted = beforeReload(AT_TRAILS) !== null

function wantMenu(wanted: boolean) {
  isMenuWanted = wanted
  keep(AT_TRAILS, wanted ? 'yes' : null, 'tab')
}

export function showLobby() {
  wantMenu(false)
  renderAt('play')
}

/** Draws the menu, or what lies over the picture of a run. */
export function render() {
  if (now.playing) return draw(overlay, hud(now))
  if (window.TavroExpedition && !isMenuWanted) {
    window.TavroExpedition.menu(place, () => {
      wantMenu(true)
      renderAt('play')
      bringUpGame(place)
    })
    return
  }
  draw(place, menu(now, window.TavroExpedition !== undefined))
}

/** Draws anew where the pressed button goes away, and leads the keyboard on to the one of that action. */
export function renderAt(action: string) {
  render()
  place.querySelector<HTMLElement>(`[data-aha="${action}"]`)?.focus({ preventScroll: true })
}

/** Call it whenever the game begins, ends, rests or goes on; `pressed` when a press of the member's did it. */
export function setStage(pressed = false) {
  takeStage(place, isOn())
  TavroHillsAudio.set(isOn() && !isPaused(), now.sound, pressed)
}

// ---- The member's journey

let owner = ''
const save = savedGame(() => `tavro-hills-adventure-v1:${owner}`, reopened)
export const isSamePlayer = () => owner !== '' && owner === memberId()

save.follow(({ run, highest }) => {
  now.highest = Math.max(now.highest, highest)
  if (now.playing) return
  now.run = run
  if (isMenuWanted) render()
})

export function store() {
  if (!owner) return
  const { highest, hero, quality, cameraStyle } = now
  save.store({
    run: now.playing ? TavroHillsEngine.snapshot(now.playing) : now.run,
    highest,
    hero,
    quality,
    cameraStyle,
  })
}

/** Puts the signed-in member's own journey into the menu. */
export function openJourney() {
  owner = memberId()
  const journey = (owner && save.load()) || newJourney()
  Object.assign(now, journey, { trail: nextTrail(journey), asking: false })
  render()
}
