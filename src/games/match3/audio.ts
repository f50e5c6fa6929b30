import { expose } from '../../ui/expose'
import { accompaniment } from '../shared/accompaniment'

// Notes are numbered by semitones; 69 is A at 440 Hz, 0 is a rest.
const MELODY = [
  72, 76, 79, 0, 81, 79, 76, 0, 74, 77, 81, 0, 79, 76, 72, 0, 76, 79, 84, 81, 79, 0, 76, 0, 74, 72, 67, 0, 72,
  0, 0, 0,
]
const CHORDS = [
  [48, 55, 60],
  [50, 57, 62],
  [53, 60, 65],
  [48, 55, 60],
]
const EFFECTS = {
  match: { notes: [76, 79, 84], volume: 0.075 },
  win: { notes: [72, 76, 79, 84, 88], volume: 0.075 },
  invalid: { notes: [60], volume: 0.035 },
}
/** A bell is its note with a little of the two above it. */
const OVERTONES = [1, 0.18, 0.055]

const music = accompaniment({ every: 360, volume: 0.55, beat: playBeat })

/** A quiet melody while a level is being played, and a few notes for what happens in it. */
export const TavroSweetAudio = {
  set: music.set,
  stop: music.stop,

  effect(kind: keyof typeof EFFECTS = 'match') {
    if (!music.mayPlay()) return
    const { notes, volume } = EFFECTS[kind]
    notes.forEach((number, i) => {
      ring(number, i * 0.065, 0.28, volume)
    })
  },
}

function playBeat(step: number) {
  const note = MELODY[step % MELODY.length]
  if (note) ring(note, 0.025, 0.75, 0.038)
  if (step % 8 === 0)
    CHORDS[(step / 8) % 4]!.forEach((number, i) => {
      ring(number, 0.025 + i * 0.012, 2.1, 0.015)
    })
}

function ring(number: number, at: number, length: number, volume: number) {
  const hertz = 440 * 2 ** ((number - 69) / 12)
  OVERTONES.forEach((share, i) => {
    music.play({
      at,
      length,
      from: hertz * (i + 1),
      peak: volume * share,
      rise: 0.009,
      rest: 0.02,
      wave: 'sine',
    })
  })
}

expose('TavroSweetAudio', TavroSweetAudio)

declare global {
  interface Window {
    TavroSweetAudio?: typeof TavroSweetAudio
  }
}
