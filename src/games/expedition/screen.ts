import { byId, draw } from '../../ui/draw'
import { fullScreen } from '../../ui/full-screen'
import { savedGame } from '../../ui/saved-game'
import { TavroHillsAudio } from '../adventures/audio'
import { markStage, settle } from '../adventures/stage'
import { memberId, TavroGameAccess } from '../shared/access'
import type { Mission } from './hud'
import { type Lobby, lobby } from './lobby'
import { snapshot } from './mission'
import { newJourney, nextMission, reopened } from './saved'

/** The section, which the run over the hills shares. */
export const place = byId('arkeloHillsAdventure')!

/** All that the expedition shows. */
export const now: Lobby & Mission = {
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

export const isPaused = () => now.card !== null

let owner = ''
const save = savedGame(() => `tavro-cocoa-rescue-v1:${owner}`, reopened)
save.follow(({ run, highest, campaignComplete }) => {
  now.highest = Math.max(now.highest, highest)
  now.campaignComplete ||= campaignComplete
  if (now.playing) return
  now.run = run
  if (isLobbyOpen()) drawLobby()
})
/** The section shows this game and not the run over the hills. */
let isHere = false

/** Shows the lobby with what the signed-in member has reached. */
export function openLobby() {
  isHere = true
  owner = memberId()
  const journey = (owner && save.load()) || newJourney()
  Object.assign(now, journey, { chapter: nextMission(journey), pane: 'play', asking: false })
  drawLobby()
  setStage()
  settle(place)
}

export const drawLobby = () => draw(place, lobby(now))

/** Leaves the section to the run over the hills. */
export function closeLobby() {
  isHere = false
  fullScreen(place, false)
  markLobby(false, false)
}

/** The section tells whether it is the lobby's, and the page too while that lies over it. */
function markLobby(isLobby: boolean, isShown: boolean) {
  place.classList.toggle('te-lobby', isLobby)
  for (const element of [place, document.body]) element.classList.toggle('te-shell-open', isShown)
}

export const isLobbyOpen = () => isHere && !now.playing
export const isSamePlayer = () => owner === memberId()

export function store() {
  if (!owner) return
  const { highest, quality, difficulty, hero, sound, blood, campaignComplete } = now
  const run = now.playing ? snapshot(now.playing, highest) : now.run
  save.store({ run, highest, quality, difficulty, hero, sound, blood, campaignComplete })
}

/** The lobby covers the page as the mission does. `pressed` when a press of the member's led here. */
export function setStage(pressed = false) {
  if (!isHere) return
  const isOpen = !place.hidden && TavroGameAccess.allowed()
  const isPlaying = isOpen && now.playing !== null
  markStage(place, isPlaying, 979)
  fullScreen(place, isOpen)
  place.classList.toggle('te-active', isPlaying)
  markLobby(!isPlaying, isOpen && !isPlaying)
  TavroHillsAudio.set(isPlaying && !isPaused(), now.sound, pressed)
}
