/**
 * Plays the songs of the demo town into the folder of its music library, where the development server finds them:
 *
 *   npx tsx supabase/demo/songs.ts
 *
 * Needed only after a change to the songs. It uses `lame`, which writes the MP3 files.
 */
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'

const RATE = 22_050

interface Song {
  /** Its number in `seeds/music.sql`, and that of the member who uploaded it. */
  number: number
  by: number
  beatsAMinute: number
  /** The lowest string, in hertz. */
  key: number
  /** The chord of each bar, in half tones above the key, and the tune over it by eighths; a point is a rest. */
  chords: number[]
  tune: string[]
  /** When the drum is struck, by eighths: low, high or not at all. */
  drum: string
}

const songs: Song[] = [
  {
    number: 1,
    by: 8,
    beatsAMinute: 108,
    key: 98,
    chords: [0, 5, 7, 0],
    tune: ['0.4.7.4.', '5.9.7.5.', '7.b.9.7.', '4.2.0...'],
    drum: 'l.hhl.h.',
  },
  {
    number: 2,
    by: 25,
    beatsAMinute: 84,
    key: 110,
    chords: [0, 9, 5, 7],
    tune: ['7...4.2.', '4...0...', '5.4.2.0.', '2.....b.'],
    drum: 'l...h...',
  },
  {
    number: 3,
    by: 16,
    beatsAMinute: 126,
    key: 87,
    chords: [0, 0, 5, 7],
    tune: ['0.0.4.5.', '7.5.4.0.', '5.5.9.7.', '7.4.2.7.'],
    drum: 'lhhlhhlh',
  },
  {
    number: 4,
    by: 23,
    beatsAMinute: 96,
    key: 104,
    chords: [0, 7, 5, 0],
    tune: ['4.4.5.7.', '7.5.4.2.', '0.0.2.4.', '4..22...'],
    drum: 'l.h.lhh.',
  },
]

const pitch = (key: number, halfTones: number) => key * 2 ** (halfTones / 12)

/** A string that was plucked: noise that runs round and grows softer and rounder. */
function pluck(sound: Float32Array, at: number, hertz: number, volume: number, seconds: number): void {
  const string = Float32Array.from({ length: Math.round(RATE / hertz) }, () => Math.random() * 2 - 1)
  for (let n = 0; n < seconds * RATE; n++) {
    const here = n % string.length
    const next = (here + 1) % string.length
    sound[(at + n) % sound.length]! += string[here]! * volume
    string[here] = (string[here]! + string[next]!) * 0.4985
  }
}

/** A talking drum: its tone falls as the strings are let go. */
function strike(sound: Float32Array, at: number, hertz: number): void {
  let turn = 0
  for (let n = 0; n < RATE / 4; n++) {
    const since = n / RATE
    turn += (hertz * (1 - since * 1.6) * 2 * Math.PI) / RATE
    sound[(at + n) % sound.length]! += Math.sin(turn) * Math.exp(-since * 16) * 0.5
  }
}

function play({ beatsAMinute, key, chords, tune, drum }: Song): Float32Array {
  const eighth = Math.round((RATE * 30) / beatsAMinute)
  const sound = new Float32Array(eighth * 8 * chords.length * 3)
  for (let bar = 0; bar < chords.length * 3; bar++) {
    const chord = chords[bar % chords.length]!
    for (let step = 0; step < 8; step++) {
      const at = (bar * 8 + step) * eighth
      const struck = drum[step]
      if (struck !== '.') strike(sound, at, struck === 'l' ? 130 : 230)
      if (step % 4 === 0) pluck(sound, at, pitch(key, chord) / 2 + 20, 0.35, 0.7)
      if (step % 2) for (const tone of [0, 4, 7]) pluck(sound, at, pitch(key * 2, chord + tone), 0.1, 0.3)
      const note = Number.parseInt(tune[bar % tune.length]![step]!, 16)
      // The tune waits for the second round.
      if (bar >= chords.length && !Number.isNaN(note)) pluck(sound, at, pitch(key * 4, note), 0.3, 0.9)
    }
  }
  return sound
}

const id = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`
const root = join(import.meta.dirname, 'tavro-viveverove')
function folderOf(by: number, number: number): string {
  const folder = join(root, id(by), id(number))
  mkdirSync(folder, { recursive: true })
  return folder
}

for (const song of songs) {
  const sound = play(song)
  const loudest = sound.reduce((most, one) => Math.max(most, Math.abs(one)), 0)
  const samples = Int16Array.from(sound, (one) => (one / loudest) * 30_000)
  const raw = ['-r', '--bitwidth', '16', '--signed', '--little-endian', '-s', '22.05', '-m', 'm', '-b', '48']
  const file = join(folderOf(song.by, song.number), 'media.mp3')
  execFileSync('lame', ['--quiet', ...raw, '-', file], { input: Buffer.from(samples.buffer) })
}
copyFileSync(
  join(import.meta.dirname, 'photos', id(16), 'drum-practice.webm'),
  join(folderOf(16, 5), 'media.webm'),
)
