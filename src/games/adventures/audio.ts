import { expose } from '../../ui/expose'
import { type Note, runningSound } from '../../ui/sound'
import { accompaniment } from '../shared/accompaniment'

// Hertz; 0 is a rest.
const BELL = [523, 0, 659, 0, 784, 0, 659, 0, 587, 0, 698, 784, 0, 659, 587, 0]
const KICKS = [0, 6, 8, 14]
const DRUMS = [3, 7, 10, 15]

const music = accompaniment({ every: 190, volume: 0.5, beat: playStep })

/** Drum, shaker and bell under both adventures, and a sound for what happens in them. */
export const TavroHillsAudio = {
  set: music.set,
  stop: music.stop,

  /** The sound of an event; without one of its own it passes in silence. */
  effect(kind: string, allowPaused = false) {
    if (!music.mayPlay(allowPaused)) return
    if (!Object.hasOwn(EFFECTS, kind)) return
    for (const note of EFFECTS[kind]!) music.play({ wave: 'sine', rise: 0.008, rest: 0.01, ...note })
    if (kind.endsWith('shoot')) shaker()
  },
}

function playStep(step: number) {
  const i = step % 16
  const at = 0.025
  const tone = (note: Omit<Note, 'at' | 'rise'>) => music.play({ at, rise: 0.008, rest: 0.01, ...note })
  if (KICKS.includes(i)) tone({ from: 150, to: 53, length: 0.19, peak: 0.13, wave: 'sine' })
  if (DRUMS.includes(i)) {
    const glide = i === 7 ? { from: 310, to: 155 } : { from: 230, to: 350 }
    tone({ ...glide, length: 0.12, peak: 0.065 })
  }
  if (BELL[i]) tone({ from: BELL[i], length: 0.18, peak: 0.024, wave: 'sine' })
  shaker(at)
}

/** A short burst of noise that fades. */
function shaker(at = 0) {
  const sound = runningSound()
  const out = music.out()
  if (!sound || !out) return
  const length = Math.floor(sound.sampleRate * 0.045)
  const buffer = new AudioBuffer({ length, sampleRate: sound.sampleRate })
  const samples = buffer.getChannelData(0)
  for (let i = 0; i < length; i++) samples[i] = (Math.random() * 2 - 1) * (1 - i / length) * 0.3
  const voice = new AudioBufferSourceNode(sound, { buffer })
  const sieve = new BiquadFilterNode(sound, { type: 'highpass', frequency: 4500 })
  voice
    .connect(sieve)
    .connect(new GainNode(sound, { gain: 0.08 }))
    .connect(out)
  voice.start(sound.currentTime + at)
  music.hold(voice)
}

const row = (every: number, length: number, peak: number, tones: number[]): Note[] =>
  tones.map((from, i) => ({ at: i * every, from, length, peak }))

const taken: Note[] = [{ from: 740, to: 1100, length: 0.13, peak: 0.075 }]
const found: Note[] = [{ from: 620, to: 990, length: 0.16, peak: 0.06 }]
const hurt: Note[] = [{ from: 180, to: 55, length: 0.3, peak: 0.08, wave: 'triangle' }]
const fanfare = row(0.09, 0.25, 0.065, [523, 659, 784, 1047])

const EFFECTS: Record<string, Note[]> = {
  pod: taken,
  heart: taken,
  coin: taken,
  grow: row(0.07, 0.16, 0.06, [330, 440, 660, 880]),
  shrink: [{ from: 660, to: 180, length: 0.3, peak: 0.06 }],
  enter: [{ from: 440, to: 660, length: 0.35, peak: 0.05 }],
  shoot: [{ from: 150, to: 40, length: 0.07, peak: 0.11, wave: 'sawtooth' }],
  'enemy-shoot': [{ from: 110, to: 40, length: 0.07, peak: 0.055, wave: 'sawtooth' }],
  reload: [{ from: 600, to: 280, length: 0.07, peak: 0.035, wave: 'square' }],
  weapon: found,
  health: found,
  life: found,
  ammo: found,
  discover: found,
  'enemy-down': [{ from: 220, to: 100, length: 0.12, peak: 0.04 }],
  jump: [{ from: 230, to: 510, length: 0.13, peak: 0.045, wave: 'triangle' }],
  stomp: [{ from: 170, to: 58, length: 0.14, peak: 0.09 }],
  hurt,
  over: hurt,
  checkpoint: fanfare,
  win: fanfare,
}

expose('TavroHillsAudio', TavroHillsAudio)

declare global {
  interface Window {
    TavroHillsAudio?: typeof TavroHillsAudio
  }
}
