import { nowTalks } from '../../ui/playing'
import { playNote, shake, startSound } from '../../ui/sound'
import ringtone from './tavro-ringtone.wav'

// What is heard while a call rings: a tune on the spot for the caller, a file in a loop for whoever is called. Where the
// browser holds the file back, the phone shakes and plays a tune of its own.

type Kind = 'out' | 'in'

const TUNES: Record<
  Kind,
  { every: number; length: number; peak: number; notes: [at: number, pitch: number][] }
> = {
  out: {
    every: 3400,
    length: 0.25,
    peak: 0.09,
    notes: [
      [0, 392],
      [0.22, 523.25],
      [0.44, 659.25],
      [0.72, 523.25],
    ],
  },
  in: {
    every: 2800,
    length: 0.32,
    peak: 0.16,
    notes: [
      [0, 523.25],
      [0.18, 659.25],
      [0.36, 783.99],
      [0.64, 1046.5],
      [1, 783.99],
      [1.18, 659.25],
    ],
  },
}

let kind: Kind | null = null
let silenced = () => {}
/** Changes with every start and stop, so that nothing late makes a sound. */
let turn = 0
let timer: ReturnType<typeof setInterval> | undefined
let sounding: (OscillatorNode | null)[] = []
let player: HTMLAudioElement | undefined
/** The file plays, or is about to. */
let hasFile = false
/** Takes the line about the sound. */
let told: (line: string) => void = () => {}

export const isRinging = () => kind !== null
export const ringTurn = () => turn

/** `tell` gets a line for the member about the sound. */
export function ring(next: Kind, tell: (line: string) => void = () => {}): void {
  if (kind === next) return
  stopRinging()
  kind = next
  told = tell
  silenced = nowTalks()
  if (next === 'in') void playFile()
  void playTune()
  timer = setInterval(playTune, TUNES[next].every)
}

export function stopRinging(): void {
  turn++
  kind = null
  hasFile = false
  silenced()
  clearInterval(timer)
  player?.pause()
  if (player) player.currentTime = 0
  for (const note of sounding) note?.stop()
  sounding = []
  shake(0)
}

async function playFile(): Promise<void> {
  const mine = turn
  hasFile = true
  player ??= Object.assign(new Audio(ringtone), { loop: true, volume: 0.9 })
  try {
    await player.play()
    if (mine !== turn) return
    told('Ringtone playing · check your phone volume if silent.')
  } catch {
    if (mine !== turn) return
    hasFile = false
    told('Sound is blocked. Tap Play ringtone to enable it.')
  }
}

// A phone may have stopped it while another app was in front.
document.addEventListener('visibilitychange', () => {
  if (!document.hidden && kind === 'in') void playFile()
})

let tunes = 0
async function playTune(): Promise<void> {
  if (!kind || (kind === 'in' && hasFile)) return
  const [mine, tune] = [turn, ++tunes]
  if (kind === 'in') shake([250, 100, 250])
  // A browser may hold the sound back for long; only the latest tune is still wanted then.
  await startSound()
  if (mine !== turn || tune !== tunes || !kind) return
  const { length, peak, notes } = TUNES[kind]
  sounding = notes.map(([at, from]) => playNote({ at, length, from, peak, wave: 'sine' }))
}
