/*
 * Gives the end of a round its sounds and its banner, and keeps the member's choice of sound in
 * storage. Both tunes pass through `sound`, which looks up that choice on every call, so a change
 * counts from the next tune on. The same object is handed to `expose`, and the `Window`
 * declaration gives it a type there.
 */
import { html, nothing } from 'lit-html'
import { styleMap } from 'lit-html/directives/style-map.js'
import { expose } from '../../ui/expose'
import { prefersStill } from '../../ui/motion'
import { type Note, playNote, startSound } from '../../ui/sound'
import { keep, recall } from '../../ui/storage'

const KEY = 'tavro-whot-sound'

export type Result = 'win' | 'lose' | 'tie'

/** How a round ends: what is heard and what is shown, on the device and online. */
export const TavroWhotFX = {
  // Only a stored `off` mutes; anything else, also a choice never made, leaves the sound on.
  on: () => recall(KEY) !== 'off',
  set: (on: boolean) => keep(KEY, on ? 'on' : 'off'),
  /** Browsers let sound start only from a press. */
  unlock: () => void startSound(),
  // The note lists are constants further down, so they may be read only when this is called, not
  // while the object is built.
  win: () => sound(WIN),
  lose: () => sound(LOSE),

  banner(kind: Result, detail: string, actions: unknown) {
    const { icon, name, title } = BANNERS[kind]
    return html`
      <div class="wh-banner cloth" role="alertdialog" aria-label=${name} tabindex="-1">
        ${kind === 'win' && !prefersStill() ? CONFETTI : nothing}
        <div class="plate stack">
          <p class="glyph" aria-hidden="true">${icon}</p>
          <h3>${title}</h3>
          <p>${detail}</p>
          <div class="actions">${actions}</div>
        </div>
      </div>`
  },
}

const BANNERS = {
  win: { icon: '🏆', name: 'You win', title: '🎉 You win!' },
  lose: { icon: '😞', name: 'You Lost', title: 'You Lost' },
  tie: { icon: '🤝', name: 'Draw', title: 'A shared finish' },
}

/**
 * Confetti picks by remainder of 6, the length of this list; a seventh colour would go unused
 * unless that number grows too.
 */
const COLOURS = ['--pod', '--leaf-wash', '--earth-wash', '--act-wash', '--pod-wash', '--on-sky-soft']
/**
 * Built once and shared by the win banners. 37 has no factor in common with 100, nor 53 with 360,
 * so no two pieces share a place or an angle: the first four stand at 0, 37, 74 and 11 percent.
 */
const CONFETTI = html`
  <div class="wh-confetti" aria-hidden="true">
    ${Array.from({ length: 36 }, (_, i) => {
      const piece = {
        left: `${(i * 37) % 100}%`,
        rotate: `${(i * 53) % 360}deg`,
        background: `var(${COLOURS[i % 6]})`,
        'animation-delay': `${(i % 7) * 0.12}s`,
      }
      return html`<i style=${styleMap(piece)}></i>`
    })}
  </div>`

const rising = [523.25, 659.25, 783.99, 1046.5]
const sparkle = [1567.98, 2093, 1760, 2349.3]
/**
 * The rising notes start at 0, 0.13, 0.26 and 0.39, a longer one at 0.55, and the sparkle from
 * 0.75 to 0.96 lies over its end.
 */
const WIN: Note[] = [
  ...rising.map((from, i) => ({ from, at: i * 0.13, length: 0.22, peak: 0.18 })),
  { from: 1318.5, at: 0.55, length: 0.5, peak: 0.14 },
  ...sparkle.map((from, i) => ({
    from,
    at: 0.75 + i * 0.07,
    length: 0.12,
    peak: 0.07,
    wave: 'sine' as const,
  })),
]
const falling = { peak: 0.07, wave: 'sawtooth' } as const
/**
 * The second and third notes take up the pitch where the one before ended, each 0.02 after it; the
 * last starts lower and lasts longest.
 */
const LOSE: Note[] = [
  { ...falling, from: 392, to: 370, at: 0, length: 0.36 },
  { ...falling, from: 370, to: 349.2, at: 0.38, length: 0.36 },
  { ...falling, from: 349.2, to: 329.6, at: 0.76, length: 0.36 },
  { ...falling, from: 311.1, to: 220, at: 1.14, length: 0.9 },
]

function sound(notes: Note[]) {
  if (TavroWhotFX.on()) for (const note of notes) playNote(note)
}

export const soundBtn = () => {
  const on = TavroWhotFX.on()
  return html`
    <button
      class="icon-btn"
      type="button"
      data-wa="sound"
      aria-label=${on ? 'Sound on: tap to mute' : 'Sound off: tap to turn on'}
    >
      <span class="glyph">${on ? '🔊' : '🔇'}</span>
    </button>`
}

declare global {
  interface Window {
    TavroWhotFX?: typeof TavroWhotFX
  }
}

expose('TavroWhotFX', TavroWhotFX)
