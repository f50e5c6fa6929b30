import { expose } from '../../ui/expose'
import { isTalking, nowPlays } from '../../ui/playing'
import { playNote, runningSound, startSound } from '../../ui/sound'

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
const BEAT = 360
/** A bell is its note with a little of the two above it. */
const OVERTONES = [1, 0.18, 0.055]

let wanted = false
let unlocked = false
let master: GainNode | undefined
let beat: ReturnType<typeof setInterval> | undefined
let step = 0
let ended = () => {}
const sounding = new Set<OscillatorNode>()

/** A quiet melody while a level is being played, and a few notes for what happens in it. */
export const TavroSweetAudio = {
  /** Says whether the game is open and sound is on; `gesture` when this comes straight from a press. */
  set(open: boolean, sound: boolean, gesture = false) {
    wanted = open && sound
    if (master) master.gain.value = sound ? 0.55 : 0
    if (gesture && wanted) void unlock()
    keepInStep()
  },

  effect(kind: keyof typeof EFFECTS = 'match') {
    if (!mayPlay()) return
    const { notes, volume } = EFFECTS[kind]
    notes.forEach((number, i) => {
      ring(number, i * 0.065, 0.28, volume)
    })
  },

  stop() {
    ended()
    clearInterval(beat)
    beat = undefined
    for (const voice of sounding) voice.stop()
    sounding.clear()
  },
}

const mayPlay = () => wanted && unlocked && !document.hidden && !isTalking() && runningSound() !== null

async function unlock() {
  const sound = await startSound()
  if (!sound) return
  if (!master) {
    master = new GainNode(sound, { gain: wanted ? 0.55 : 0 })
    master.connect(sound.destination)
  }
  unlocked = true
  keepInStep()
}

function keepInStep() {
  if (!mayPlay()) TavroSweetAudio.stop()
  else if (!beat) {
    beat = setInterval(playBeat, BEAT)
    ended = nowPlays(TavroSweetAudio.stop)
    playBeat()
  }
}

function playBeat() {
  if (!mayPlay()) return
  const note = MELODY[step % MELODY.length]
  if (note) ring(note, 0.025, 0.75, 0.038)
  if (step % 8 === 0)
    CHORDS[(step / 8) % 4]!.forEach((number, i) => {
      ring(number, 0.025 + i * 0.012, 2.1, 0.015)
    })
  step++
}

function ring(number: number, at: number, length: number, volume: number) {
  const hertz = 440 * 2 ** ((number - 69) / 12)
  OVERTONES.forEach((share, i) => {
    const note = {
      at,
      length,
      from: hertz * (i + 1),
      peak: volume * share,
      rise: 0.009,
      wave: 'sine',
    } as const
    const voice = playNote(note, master)
    if (!voice) return
    sounding.add(voice)
    voice.onended = () => sounding.delete(voice)
  })
}

document.addEventListener('visibilitychange', () => {
  if (!document.hidden && wanted && unlocked) void unlock()
  keepInStep()
})
addEventListener('pagehide', TavroSweetAudio.stop)
expose('TavroSweetAudio', TavroSweetAudio)

declare global {
  interface Window {
    TavroSweetAudio?: typeof TavroSweetAudio
  }
}
