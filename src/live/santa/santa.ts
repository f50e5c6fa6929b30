import { html, nothing } from 'lit-html'
import { isCovered } from '../../core/page/focus'
import { state } from '../../core/state'
import { SECOND } from '../../lib/time'
import { draw } from '../../ui/draw'
import { expose } from '../../ui/expose'
import { prefersStill } from '../../ui/motion'
import { isPlaying, isTalking, nowPlays } from '../../ui/playing'
import { isInRoom } from '../../ui/room/here'
import { playNote, runningSound, startSound } from '../../ui/sound'
import { keep, recall, recallJson } from '../../ui/storage'
import { toVisits, withVisit } from './rules'
import './santa.css'
import sheet from './santa-sprites-clean.png'
import { MUTED, rest, VISITS } from './watch'

// Santa walks along the foot of the page, or stops there and greets the town.

let muted = recall(MUTED) === '1'

const TavroSanta = { play }

declare global {
  interface Window {
    TavroSanta: typeof TavroSanta
  }
}
expose('TavroSanta', TavroSanta)

/** Shows him now, in any season. Resolves to false when the member became busy meanwhile. */
export async function play({ sound = false } = {}): Promise<boolean> {
  if (isBusy()) {
    throw new Error(
      'Close open forms, menus or notifications before playing Santa. Live calls and chats are left undisturbed.',
    )
  }
  if (sound) mute(false)
  void startSound()
  await loadSheet()
  if (isBusy()) return false
  leave()
  come()
  return true
}

/** He comes by himself, unless the member is busy. */
export async function visit(): Promise<void> {
  if (figure || isBusy()) return
  await loadSheet().catch(() => {})
  if (isLoaded && !figure && !isBusy()) come()
}

/** What the member does goes first: a call or class, a talk, a form, a menu, a picture that fills the screen, a paid advert. */
function isBusy(): boolean {
  return Boolean(
    document.hidden ||
      document.fullscreenElement ||
      isCovered() ||
      ['live', 'session', 'chat'].includes(state.view) ||
      document.querySelector('.scroll-sponsor') ||
      isInRoom() ||
      isTalking() ||
      document.activeElement?.matches('input, textarea, select'),
  )
}

// ---- The pictures: four rows of four, first the walk, then the greeting

let isLoaded = false
let loading: Promise<void> | null = null

function loadSheet(): Promise<void> {
  loading ??= new Promise<void>((done, fail) => {
    const picture = new Image()
    picture.onload = () => {
      isLoaded = true
      done()
    }
    picture.onerror = () => {
      loading = null
      fail(new Error('Santa artwork could not load. Please try again.'))
    }
    picture.src = sheet
  })
  return loading
}

const WALK = 0
const GREETING = 8

/** Shows the eight pictures from this one on in turn. */
function animate(first: number, pause: number): void {
  clearInterval(frames)
  const sprite = figure!.querySelector<HTMLElement>('.santa-sprite')!
  let step = 0
  const show = () => {
    const frame = first + (step++ % 8)
    sprite.style.backgroundPosition = `${((frame % 4) * 100) / 3}% ${(Math.floor(frame / 4) * 100) / 3}%`
  }
  show()
  if (!prefersStill()) frames = setInterval(show, pause)
}

// ---- A visit

let figure: HTMLElement | null = null
let frames: ReturnType<typeof setInterval> | undefined
let next: ReturnType<typeof setTimeout> | undefined
/** The chime has sounded in this visit. */
let chimed = false

function come(): void {
  keep(VISITS, JSON.stringify(withVisit(toVisits(recallJson(VISITS)), Date.now())))
  chimed = false
  const greets = Math.random() < 0.5
  figure = document.createElement('aside')
  figure.ariaLabel = 'Christmas greeting'
  figure.className = `santa${Math.random() < 0.45 ? ' green' : ''}`
  document.body.append(figure)
  paint(false)
  const { clientWidth: width } = figure
  const end = greets ? Math.max(0, innerWidth - width - 18) : innerWidth + width + 24

  animate(WALK, greets ? 125 : 120)
  const still = prefersStill()
  figure.animate(
    [{ transform: `translateX(${still ? end : -width - 8}px)` }, { transform: `translateX(${end}px)` }],
    {
      duration: still ? 0 : 7 * SECOND,
      fill: 'forwards',
    },
  )
  if (greets) next = setTimeout(greet, still ? 0 : 7 * SECOND)
  else next = setTimeout(leave, still ? 1.5 * SECOND : 7.3 * SECOND)
}

function greet(): void {
  paint(true)
  animate(GREETING, 125)
  void startSound()
  // Where the browser wants a tap first, it stays silent.
  setTimeout(chime, 50)
  next = setTimeout(leave, 3 * SECOND)
}

function leave(): void {
  if (!figure) return
  ended()
  clearInterval(frames)
  clearTimeout(next)
  figure.remove()
  figure = null
  rest()
}
document.addEventListener('visibilitychange', () => document.hidden && leave())

const paint = (greets: boolean) =>
  draw(
    figure,
    html`<div class="santa-sprite" style="background-image: url(${sheet})"></div>
      ${
        greets
          ? html`<div class="santa-bubble" role="status">
              <p><b>Merry Christmas, Arkelo!</b></p>
              <p>Warm wishes to our people, at home and around the world.</p>
              <button
                class="icon-btn"
                type="button"
                aria-label=${muted ? 'Enable Christmas sound' : 'Mute Christmas sound'}
                @click=${turnSound}
              >
                ${muted ? '♪ off' : '♫'}
              </button>
              <button class="icon-btn" type="button" aria-label="Close Christmas greeting" @click=${close}>×</button>
            </div>`
          : nothing
      }`,
  )

// ---- Sound

const MELODY = [659, 659, 659, 659, 659, 659, 659, 784, 523, 587, 659]

function chime(): void {
  // Whoever listens to something hears no bells.
  if (muted || !figure || !runningSound() || isPlaying()) return
  chimed = true
  ended = nowPlays(hush)
  notes = MELODY.map((from, place) =>
    playNote({ at: place * 0.22, length: 0.2, from, peak: 0.035, rise: 0.015, wave: 'sine' }),
  )
  if (!('speechSynthesis' in window)) return
  const words = new SpeechSynthesisUtterance('Ho ho ho! Merry Christmas, Arkelo!')
  speechSynthesis.speak(Object.assign(words, { lang: 'en-GB', rate: 0.9, pitch: 0.7, volume: 0.55 }))
}

let notes: (OscillatorNode | null)[] = []
let ended = () => {}

function hush(): void {
  ended()
  for (const note of notes) note?.stop()
  notes = []
  window.speechSynthesis?.cancel()
}

function mute(on: boolean): void {
  muted = on
  keep(MUTED, on ? '1' : '0')
  if (on) hush()
}

/** The first tap may be what the browser was waiting for; the next ones turn the sound off and on. */
function turnSound(): void {
  void startSound()
  if (chimed || muted) mute(!muted)
  else setTimeout(chime, 100)
  paint(true)
}

function close(): void {
  hush()
  leave()
}
