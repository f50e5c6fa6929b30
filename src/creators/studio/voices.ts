import { bassPitch, type Pattern, stepLength } from './rules'

// The instruments: drums from noise and a falling tone, and a soft bass. They sound the same in the page and in a song that is
// mixed for saving.

export interface Beat {
  pattern: Pattern
  tempo: number
  bass: boolean
  /** From 0 to 1. */
  volume: number
}

interface Drum {
  peak: number
  /** Seconds until it has died away. */
  length: number
  /** Noise through a filter; the kick is a tone that falls. */
  filter?: BiquadFilterOptions
}

const DRUMS: Drum[] = [
  { peak: 0.75, length: 0.22 },
  { peak: 0.38, length: 0.16, filter: { type: 'bandpass', frequency: 1700 } },
  { peak: 0.13, length: 0.045, filter: { type: 'highpass', frequency: 7000 } },
  { peak: 0.1, length: 0.08, filter: { type: 'highpass', frequency: 4500 } },
]

const SILENCE = 0.001

/** All that sounds at one step. */
export function playStep(
  out: AudioNode,
  { pattern, tempo, bass, volume }: Beat,
  step: number,
  at: number,
): void {
  if (!volume) return
  for (const [row, drum] of DRUMS.entries()) if (pattern[row]![step]) hit(out, drum, at, volume)
  if (bass && step % 2 === 0) bassNote(out, bassPitch(step), at, volume, tempo)
}

function hit(out: AudioNode, { peak, length, filter }: Drum, at: number, volume: number): void {
  const { context } = out
  const gain = new GainNode(context, { gain: 0 })
  gain.gain.setValueAtTime(peak * volume, at)
  gain.gain.exponentialRampToValueAtTime(SILENCE, at + length)
  gain.connect(out)
  if (filter) {
    const noise = new AudioBufferSourceNode(context, { buffer: noiseFor(context, length) })
    noise.connect(new BiquadFilterNode(context, filter)).connect(gain)
    noise.start(at)
    return noise.stop(at + length + 0.01)
  }
  const tone = new OscillatorNode(context, { frequency: 145 })
  tone.frequency.setValueAtTime(145, at)
  tone.frequency.exponentialRampToValueAtTime(43, at + 0.14)
  tone.connect(gain)
  tone.start(at)
  tone.stop(at + length + 0.03)
}

function noiseFor(context: BaseAudioContext, seconds: number): AudioBuffer {
  const buffer = context.createBuffer(1, Math.ceil(seconds * context.sampleRate), context.sampleRate)
  const samples = buffer.getChannelData(0)
  for (let n = 0; n < samples.length; n++) samples[n] = Math.random() * 2 - 1
  return buffer
}

function bassNote(out: AudioNode, pitch: number, at: number, volume: number, tempo: number): void {
  const tone = new OscillatorNode(out.context, { type: 'triangle', frequency: pitch })
  const gain = new GainNode(out.context, { gain: 0 })
  gain.gain.setValueAtTime(SILENCE, at)
  gain.gain.linearRampToValueAtTime(0.2 * volume, at + 0.01)
  gain.gain.exponentialRampToValueAtTime(SILENCE, at + Math.min(0.3, 0.7 * 4 * stepLength(tempo)))
  tone.connect(gain).connect(out)
  tone.start(at)
  tone.stop(at + 0.4)
}
