/*
 * Clicks and select changes inside place are turned into steps of the hill run, with now as the
 * state they all share. A click finds its entry in actions by the control's data-aha name; a
 * changed select writes its value to now, then stores and renders. Leaving the section, the page
 * or the player's name goes through leave, which takes a snapshot before the run is ended.
 */
import './hills.css'
import { html } from 'lit-html'
import { type Dialog, openDialog } from '../../ui/dialog'
import { expose } from '../../ui/expose'
import { keep } from '../../ui/storage'
import type { Quality } from '../adventures/stage'
import { TavroGameAccess } from '../shared/access'
import { onShown } from '../shared/section'
import { TavroHillsEngine } from './engine'
import { howToPlay } from './how-to-play'
import { begin, changeView, end, resume, togglePause, toPicture } from './run'
import type { Hero } from './runner'
import type { View } from './scene'
import {
  isSamePlayer,
  now,
  openJourney,
  place,
  render,
  renderAt,
  SOUND,
  setStage,
  showLobby,
  store,
} from './screen'
import { waiting } from './view'

const { snapshot, count } = TavroHillsEngine
/**
 * Kept so that the Back button and leave can close the dialog; null until the rules are first
 * opened.
 */
let rules: Dialog | null = null

const actions: Record<string, () => void> = {
  play() {
    // A kept run on the chosen trail, or none at all, starts at once. One from another trail is
    // only given up after a question, since 'confirm-fresh' sets now.run to null.
    const saved = waiting(now)
    if (!saved || saved.level === now.trail) return void begin(now.trail, saved)
    now.asking = true
    renderAt('cancel-fresh')
  },
  fresh() {
    now.asking = true
    renderAt('cancel-fresh')
  },
  'confirm-fresh'() {
    now.run = null
    void begin(now.trail)
  },
  'cancel-fresh'() {
    now.asking = false
    renderAt('play')
  },
  rules() {
    const back = html`
      ${howToPlay}
      <div class="actions"><button class="btn primary" type="button" @click=${() => rules?.close()}>Back</button></div>`
    rules = openDialog({ title: 'How to play', label: 'Vezer Uzidudave instructions' }, back)
    rules.element.id = 'ahaRules'
  },
  expedition: showLobby,
  exit: leave,
  pause: togglePause,
  resume,
  camera: changeView,
  sound() {
    now.sound = !now.sound
    keep(SOUND, now.sound ? 'on' : 'off')
    render()
    setStage(true)
  },
  retry: () => void begin(now.playing!.level),
  // Works only after a win. On the last trail, count - 1, the limit makes it start that trail
  // again.
  next: () => now.playing?.phase === 'won' && void begin(Math.min(count - 1, now.playing.level + 1)),
  replay: () => void begin(0),
  reload: () => void begin(now.playing!.level, snapshot(now.playing!)),
}

place.addEventListener('click', (event) => {
  // The tap may land on something inside the button, so the nearest marked parent counts.
  const control = (event.target as Element).closest<HTMLElement>('[data-aha]')
  if (!control || !TavroGameAccess.allowed()) return
  actions[control.dataset.aha!]?.()
  // A click made with the keyboard has detail 0 and stays where it is.
  if (event.detail) toPicture()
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

/** Ends a run and keeps it; the next time it goes on from its safe point. */
function leave(next = showLobby) {
  // With no run being played this does nothing, so a second call, say on pagehide after the
  // section was hidden, cannot overwrite what the first one kept.
  if (!now.playing) return
  const left = snapshot(now.playing)
  store()
  // A run that is over has nothing to go on from, so none is kept.
  now.run = left.phase === 'over' ? null : left
  end()
  rules?.close()
  Object.assign(now, { playing: null, card: null, asking: false })
  setStage()
  next()
}

// Whose phone loads the page anew goes on at the trails.
addEventListener('pagehide', () => leave(render))
addEventListener('tavro-game-access', () => {
  if (isSamePlayer()) return
  // The run of the last member is kept under their name.
  leave()
  openJourney()
})
onShown(place, (shown) => (shown ? render() : leave()))
expose('TavroHillsEngine', TavroHillsEngine)
openJourney()

declare global {
  interface Window {
    TavroHillsEngine?: typeof TavroHillsEngine
    /** The rescue expedition, whose lobby is the section's first screen once it is there. */
    TavroExpedition?: { menu(section: HTMLElement, onClassic: () => void): void; active: boolean }
  }
}
