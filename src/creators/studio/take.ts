import { quickToStart } from '../../lib/quick-start'
import { isTalking } from '../../ui/playing'
import { levelOf, openSingersMicrophone, soundIsFor } from '../sound'
import type { Player } from './player'
import { LONGEST } from './rules'

/** What was sung over the beat. */
export interface Take {
  file: Blob
  sound: AudioBuffer
  /** Seconds in it before the first beat was heard. They are left out, so that the voice is in time. */
  lead: number
}

export interface Recording {
  readonly begun: number
  /** How loud the singer is now. */
  level(): number
  /** Ends it; the take comes to `ended`. */
  finish(): void
  /** Ends it without a take. */
  drop(): void
}

const FORMATS = ['audio/webm;codecs=opus', 'audio/mp4', 'audio/webm']

export const canRecord = () => 'mediaDevices' in navigator && 'MediaRecorder' in window

/** Records the voice while the beat plays from its first step. The take is null when nothing of it can be heard. */
export async function recordTake(player: Player, ended: (take: Take | null) => void): Promise<Recording> {
  let microphone: MediaStream | undefined
  const release = () => {
    for (const track of microphone?.getTracks() ?? []) track.stop()
    player.isRecording = false
    // A call that came in needs the microphone for itself.
    if (!isTalking()) soundIsFor('playback')
  }
  player.isRecording = true
  try {
    const sound = await player.ready()
    microphone = await openSingersMicrophone()
    const meter = new AnalyserNode(sound, { fftSize: 256 })
    sound.createMediaStreamSource(microphone).connect(meter)
    const mimeType = FORMATS.find((type) => MediaRecorder.isTypeSupported(type))
    const recorder = new MediaRecorder(microphone, mimeType ? { mimeType } : {})
    const pieces: Blob[] = []
    recorder.ondataavailable = ({ data }) => data.size && pieces.push(data)

    const first = await player.play()
    recorder.start(1000)
    // The singer follows what comes out of the loudspeaker, and wireless headphones are late by a beat.
    const lead = first - sound.currentTime + (sound.outputLatency || 0)

    const limit = setTimeout(() => finish(), LONGEST * 1000)
    const finish = () => {
      clearTimeout(limit)
      player.stop()
      if (recorder.state !== 'inactive') recorder.stop()
    }
    recorder.onerror = finish
    recorder.onstop = async () => {
      finish()
      release()
      // Without its length nobody could go to a later second of it.
      const file = await quickToStart(new Blob(pieces, { type: recorder.mimeType }))
      ended(await takeOf(file, lead).catch(() => null))
    }
    return {
      begun: Date.now(),
      level: () => levelOf(meter),
      finish,
      drop() {
        recorder.onstop = null
        finish()
        release()
      },
    }
  } catch (error) {
    release()
    player.stop()
    throw error
  }
}

/** Decoded without a tap, in the rate of the finished song. */
export async function takeOf(file: Blob, lead: number): Promise<Take> {
  const reader = new OfflineAudioContext(1, 1, 44_100)
  return { file, lead, sound: await reader.decodeAudioData(await file.arrayBuffer()) }
}

/** Lets the voice sound so that the first beat which the singer heard falls on `at`. */
export const startVoice = (source: AudioBufferSourceNode, { lead }: Take, at: number) =>
  // On a page that stood still, the recording began after that beat.
  source.start(at + Math.max(0, -lead), Math.max(0, lead))
