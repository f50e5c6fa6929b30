import { inTime } from '../lib/in-time'
import { SECOND } from '../lib/time'

// What the booth and the studio ask of the device's sound.

/**
 * Tells a phone what the page does with sound, where the browser lets it: one that only plays is heard with the phone set to
 * silent, and one that records keeps its loudspeaker.
 */
export function soundIsFor(use: 'playback' | 'play-and-record' | 'auto'): void {
  const { audioSession } = navigator as { audioSession?: { type: string } }
  try {
    if (audioSession) audioSession.type = use
  } catch {}
}

/** The microphone as it hears, for music: a clear voice would lose its song. */
export const openSingersMicrophone = (more: MediaTrackConstraints = {}): Promise<MediaStream> =>
  navigator.mediaDevices
    .getUserMedia({
      audio: { echoCancellation: false, noiseSuppression: false, autoGainControl: false, ...more },
    })
    .catch((error: DOMException) => {
      throw new Error(REFUSALS[error.name] ?? 'The microphone could not start. Please try again.')
    })

const REFUSALS: Record<string, string> = {
  NotAllowedError: 'Microphone access was declined. Allow it in your browser settings, then try again.',
  NotFoundError: 'No microphone was found on this device.',
  NotReadableError: 'Another app is using your microphone. Close it and try again.',
}

/** How loud it is, from 0 to 1, by the samples of this moment. */
export function levelOf(meter: AnalyserNode): number {
  const samples = new Uint8Array(256)
  meter.getByteTimeDomainData(samples)
  const power = samples.reduce((sum, sample) => sum + ((sample - 128) / 128) ** 2, 0) / samples.length
  return Math.min(1, Math.sqrt(power) * 3)
}

/** Waits until the browser plays; fails with the sentence when it wants a tap first. */
export async function resumed(sound: AudioContext, seconds: number, sentence: string): Promise<void> {
  await inTime(sound.resume(), seconds * SECOND, new Error(sentence))
}
