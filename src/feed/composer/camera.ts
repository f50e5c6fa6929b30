import { recordingType } from '../../lib/media'
import { toast } from '../../ui/toast'

/** A little below what a clip may weigh, so that the last second still fits. */
const FULL = 48 * 1024 * 1024

/** Phones film better with their own camera; some browsers cannot film at all. */
export const filmsInPage = () =>
  !/android|iphone|ipad|ipod/i.test(navigator.userAgent) &&
  Boolean(navigator.mediaDevices?.getUserMedia) &&
  typeof MediaRecorder === 'function'

interface Watcher {
  /** Something that the member sees has changed. */
  changed(): void
  /** Whether the member still sees the panel in which the camera's picture stands. */
  inSight(): boolean
  /** Takes the finished clip. */
  keep(clip: File): void
}

/** Films a clip with the device's camera and microphone. They run no longer than their panel shows. */
export function makeCamera({ changed, inSight, keep }: Watcher) {
  let asking = false
  let recorder: MediaRecorder | null = null
  let stream: MediaStream | null = null
  let began = 0
  let clock: ReturnType<typeof setInterval> | undefined
  let discarded = false

  async function start(): Promise<void> {
    asking = true
    changed()
    try {
      const camera = await navigator.mediaDevices.getUserMedia({
        video: { facingMode: 'environment', width: { ideal: 1280 } },
        audio: true,
      })
      stream = camera
      if (inSight()) record(camera)
      else release()
    } catch {
      release()
      toast('Camera or microphone unavailable. Allow camera access, or use Add photos or video.')
    } finally {
      asking = false
      changed()
    }
  }

  function record(camera: MediaStream): void {
    const mimeType = recordingType(true, (type) => MediaRecorder.isTypeSupported(type))
    const mine = new MediaRecorder(camera, mimeType ? { mimeType } : {})
    const chunks: Blob[] = []
    let bytes = 0
    mine.addEventListener('dataavailable', ({ data }) => {
      if (data.size) chunks.push(data)
      bytes += data.size
      if (bytes >= FULL) stop()
    })
    mine.addEventListener('stop', () => {
      release()
      if (!discarded && chunks.length) keep(clipOf(chunks, mine.mimeType || chunks[0]!.type))
      changed()
    })
    mine.addEventListener('error', () => {
      stop(true)
      toast('Recording stopped. Please try again or choose a video.')
    })
    mine.start(1000)
    recorder = mine
    discarded = false
    began = Date.now()
    clock = setInterval(() => (inSight() ? changed() : stop()), 1000)
  }

  /** Ends the filming. The clip is kept unless it is to be discarded. */
  function stop(discard = false): void {
    discarded ||= discard
    if (recorder?.state === 'recording') recorder.stop()
    turnOff()
  }

  function turnOff(): void {
    clearInterval(clock)
    for (const track of stream?.getTracks() ?? []) track.stop()
  }

  function release(): void {
    turnOff()
    stream = recorder = null
  }

  return {
    start,
    stop,
    /** The camera was asked for, films, or its clip is being finished. */
    get busy() {
      return asking || recorder !== null
    },
    get picture() {
      return recorder && stream
    },
    get seconds() {
      return Math.floor((Date.now() - began) / 1000)
    },
  }
}

function clipOf(chunks: Blob[], recorded: string): File {
  const type = recorded.split(';')[0]!
  return new File(chunks, `Tavro-story-${Date.now()}.${type === 'video/mp4' ? 'mp4' : 'webm'}`, { type })
}
