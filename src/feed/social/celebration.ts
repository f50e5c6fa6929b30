import { html, render } from 'lit-html'
import { SECOND } from '../../lib/time'
import { runningSound, startSound } from '../../ui/sound'
import { keep, recall } from '../../ui/storage'

const MUTED = 'tavro-media-sound-muted'
const LASTS = 3 * SECOND
const SIGNS: Record<string, string | undefined> = { woman: '😘', man: '👍' }

let muted = recall(MUTED) === '1'
export const isMuted = () => muted

export function unlockSound(): void {
  if (!muted) void startSound()
}

let chime: OscillatorNode | undefined

export function setMuted(on: boolean): void {
  muted = on
  keep(MUTED, on ? '1' : '0')
  if (on) chime?.stop()
  else void startSound()
  if (shown) draw(shown)
}

let layer: HTMLElement | undefined
let shown: string | null = null
let ending: ReturnType<typeof setTimeout> | undefined

/** A moment of joy after a member has published photos or a video. Taps go through it to the page. */
export function celebrate(gender: string): void {
  if (!layer) {
    layer = document.createElement('div')
    layer.className = 'celebration'
    layer.setAttribute('role', 'status')
    document.body.append(layer)
  }
  render(null, layer)
  shown = gender
  draw(gender)
  if (!muted) ring()
  clearTimeout(ending)
  ending = setTimeout(() => {
    shown = null
    render(null, layer!)
  }, LASTS)
}

const draw = (gender: string) =>
  render(
    html`<span class="sr">Your photo or video update was posted.</span>
      <span class="celebration-sign" aria-hidden="true">${SIGNS[gender] ?? '✨'}</span>
      <button class="btn small" type="button" data-social-mute>${muted ? 'Sound muted' : 'Mute celebration sound'}</button>`,
    layer!,
  )

/** Three rising notes of one soft voice. */
function ring(): void {
  const sound = runningSound()
  if (!sound) return
  const start = sound.currentTime
  chime = new OscillatorNode(sound, { type: 'sine' })
  const volume = new GainNode(sound, { gain: 0.0001 })
  for (const [at, pitch] of [
    [0, 523],
    [0.3, 659],
    [0.6, 784],
  ] as const) {
    chime.frequency.setValueAtTime(pitch, start + at)
  }
  volume.gain.setValueAtTime(0.0001, start)
  volume.gain.exponentialRampToValueAtTime(0.045, start + 0.05)
  volume.gain.exponentialRampToValueAtTime(0.0001, start + 2.7)
  chime.connect(volume).connect(sound.destination)
  chime.start(start)
  chime.stop(start + 2.8)
}
