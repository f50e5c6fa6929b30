import { STEPS, songLength, stepLength, TAIL } from './rules'
import { startVoice, type Take } from './take'
import { type Beat, playStep } from './voices'

const RATE = 44_100

/** Mixes beat and voice into a WAV file, much faster than it sounds. */
export async function mixSong(
  beat: Beat,
  bars: number,
  voice?: { take: Take; volume: number },
): Promise<Blob> {
  if (!('OfflineAudioContext' in window)) throw new Error('Song export is unavailable in this browser.')
  const step = stepLength(beat.tempo)
  const sung = voice ? voice.take.sound.duration - voice.take.lead : 0
  const length = songLength(bars, beat.tempo, sung)

  const sound = new OfflineAudioContext(2, Math.ceil((length + TAIL) * RATE), RATE)
  const out = new GainNode(sound)
  out.connect(new DynamicsCompressorNode(sound)).connect(sound.destination)

  // A slow phone takes minutes over thousands of drums at once. One bar is mixed, and played again and again.
  const steps = Math.ceil(length / step - 1e-6)
  const bar = await mixBar(beat, STEPS)
  const play = (buffer: AudioBuffer, from: number) => {
    const source = new AudioBufferSourceNode(sound, { buffer })
    source.connect(out)
    source.start(from * step)
  }
  const whole = Math.floor(steps / STEPS)
  for (let n = 0; n < whole; n++) play(bar, n * STEPS)
  if (steps % STEPS) play(await mixBar(beat, steps % STEPS), whole * STEPS)

  if (voice) {
    const source = new AudioBufferSourceNode(sound, { buffer: voice.take.sound })
    source.connect(new GainNode(sound, { gain: voice.volume })).connect(out)
    startVoice(source, voice.take, 0)
  }
  return wavOf(await sound.startRendering())
}

/** The first steps of a bar, with what still sounds after them. */
function mixBar(beat: Beat, steps: number): Promise<AudioBuffer> {
  const step = stepLength(beat.tempo)
  const sound = new OfflineAudioContext(1, Math.ceil((steps * step + TAIL) * RATE), RATE)
  for (let n = 0; n < steps; n++) playStep(sound.destination, beat, n, n * step)
  return sound.startRendering()
}

/** So many frames are written before the page gets its turn: it must answer a tap within a tenth of a second. */
const AT_ONCE = 1 << 15

/** Stereo, 16 bits a sample. */
async function wavOf(song: AudioBuffer): Promise<Blob> {
  const { length, sampleRate, numberOfChannels } = song
  const bytes = length * 4
  const head = new DataView(new ArrayBuffer(44))
  const word = (at: number, text: string) => {
    for (const [n, letter] of [...text].entries()) head.setUint8(at + n, letter.charCodeAt(0))
  }
  word(0, 'RIFF')
  head.setUint32(4, bytes + 36, true)
  word(8, 'WAVE')
  word(12, 'fmt ')
  head.setUint32(16, 16, true)
  head.setUint16(20, 1, true)
  head.setUint16(22, 2, true)
  head.setUint32(24, sampleRate, true)
  head.setUint32(28, sampleRate * 4, true)
  head.setUint16(32, 4, true)
  head.setUint16(34, 16, true)
  word(36, 'data')
  head.setUint32(40, bytes, true)

  const left = song.getChannelData(0)
  const right = numberOfChannels > 1 ? song.getChannelData(1) : left
  const pieces: BlobPart[] = [head.buffer]
  for (let from = 0; from < length; from += AT_ONCE) {
    const until = Math.min(length, from + AT_ONCE)
    const frames = new Int16Array((until - from) * 2)
    for (let n = from; n < until; n++) {
      frames[(n - from) * 2] = whole(left[n]!)
      frames[(n - from) * 2 + 1] = whole(right[n]!)
    }
    // Handed over at once, 30 MB would hold the page up for longer than all the rest.
    pieces.push(new Blob([frames]))
    await new Promise((done) => setTimeout(done))
  }
  return new Blob(pieces, { type: 'audio/wav' })
}

/** The array cuts what stands behind the point. */
const whole = (sample: number) => (sample < 0 ? Math.max(-1, sample) * 32_768 : Math.min(1, sample) * 32_767)
