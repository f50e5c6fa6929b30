import type { OwnTrack } from './own-track'

const LOUD = 0.02
/** A breath between two words does not end a sentence. */
const PAUSE = 1200

/** Says when the member begins and ends to speak. */
export function voiceLevel(microphone: OwnTrack, tell: (speaking: boolean) => void): { stop(): void } {
  const sound = new AudioContext()
  // Hears nearly all of the time between two looks, so no short word falls between them.
  const listening = new AnalyserNode(sound, { fftSize: 8192 })
  const samples = new Float32Array(listening.fftSize)
  sound.createMediaStreamSource(new MediaStream([microphone.media])).connect(listening)
  let spokenAt = 0
  let speaking = false
  const timer = setInterval(() => {
    listening.getFloatTimeDomainData(samples)
    const level = Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length)
    if (level > LOUD) spokenAt = Date.now()
    const speaks = !microphone.muted && Date.now() - spokenAt < PAUSE
    if (speaks !== speaking) tell(speaks)
    speaking = speaks
  }, 200)
  return {
    stop() {
      clearInterval(timer)
      void sound.close()
    },
  }
}
