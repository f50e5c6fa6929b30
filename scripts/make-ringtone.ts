/**
 * Writes the sound of an incoming call: a thumb piano over two soft drum beats, made to be played in a loop.
 *
 *     npx tsx scripts/make-ringtone.ts
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'

const RATE = 12_000
const LENGTH = 2.8
const D = 293.66
/** Steps above D, in half tones, and the time of each pluck. */
const PLUCKS = [
  [0, 0],
  [0.2, 7],
  [0.4, 12],
  [0.6, 9],
  [0.9, 12],
  [1.1, 16],
  [1.3, 14],
  [1.5, 12],
] as const
const DRUMS = [0, 0.9]

const samples = new Float32Array(RATE * LENGTH)
function sound(at: number, length: number, wave: (seconds: number) => number) {
  for (let n = 0; n < length * RATE; n++) {
    // What rings on past the end goes on at the start.
    samples[(Math.round(at * RATE) + n) % samples.length]! += wave(n / RATE)
  }
}
const tone = (pitch: number, time: number) => Math.sin(2 * Math.PI * pitch * time)
for (const [at, step] of PLUCKS) {
  const pitch = D * 2 ** (step / 12)
  sound(at, 1.1, (time) => {
    const body = tone(pitch, time) * Math.exp(-4 * time) + 0.35 * tone(pitch * 2, time) * Math.exp(-7 * time)
    return (body + 0.2 * tone(pitch * 5.4, time) * Math.exp(-40 * time)) * Math.min(1, time / 0.004)
  })
}
for (const at of DRUMS) {
  sound(
    at,
    0.4,
    (time) => 0.7 * tone(95 - 60 * time, time) * Math.exp(-11 * time) * Math.min(1, time / 0.003),
  )
}

const loudest = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
const file = Buffer.alloc(44 + samples.length * 2)
file.write('RIFF')
file.writeUInt32LE(file.length - 8, 4)
file.write('WAVEfmt ', 8)
file.writeUInt32LE(16, 16)
// Plain samples, one channel, 16 bits each.
for (const [place, value] of [
  [20, 1],
  [22, 1],
  [32, 2],
  [34, 16],
] as const)
  file.writeUInt16LE(value, place)
file.writeUInt32LE(RATE, 24)
file.writeUInt32LE(RATE * 2, 28)
file.write('data', 36)
file.writeUInt32LE(samples.length * 2, 40)
for (const [n, sample] of samples.entries())
  file.writeInt16LE(Math.round((sample / loudest) * 29_000), 44 + n * 2)
writeFileSync(join(import.meta.dirname, '../src/messaging/calls/tavro-ringtone.wav'), file)
