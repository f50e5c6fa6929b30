import { recordingType } from '../lib/media'

/** Some browsers cannot film at all. */
export const canFilm = () =>
  Boolean(navigator.mediaDevices?.getUserMedia) && typeof MediaRecorder === 'function'

interface Watcher {
  /** Something that the member sees has changed. */
  changed(): void
  /** Whether the member still sees the panel in which the camera's picture stands. */
  inSight(): boolean
  /** Takes the finished clip. */
  keep(clip: File): void
  /** The filming could not begin, or broke off. */
  failed(what: 'refused' | 'broken'): void
  /** What a clip is called: "recording.mp4", or ".webm". */
  name?: string
  facing: 'user' | 'environment'
  /** What a clip may weigh. It ends a little below, so that the last second still fits. */
  mostBytes: number
  mostSeconds?: number
  bitsPerSecond?: { video: number; audio: number }
}

/** Films a clip with the device's camera and microphone. They run no longer than their panel shows. */
export function makeCamera({ changed, inSight, keep, failed, ...film }: Watcher) {
  let asking = false
  let recorder: MediaRecorder | null = null
  let stream: MediaStream | null = null
  let began = 0
  let clock: ReturnType<typeof setInterval> | undefined
  let discarded = false

  /** Turns the camera on, and films at once unless the member is to say when. */
  async function start({ films = true } = {}): Promise<void> {
    asking = true
    changed()
    try {
      const camera = await navigator.mediaDevices.getUserMedia({
        video: { facingMode: film.facing, width: { ideal: 1280 }, height: { ideal: 720 } },
        audio: true,
      })
      stream = camera
      if (!inSight()) release()
      else if (films) record()
    } catch {
      release()
      failed('refused')
    } finally {
      asking = false
      changed()
    }
  }

  function record(): void {
    const mimeType = recordingType(true, (type) => MediaRecorder.isTypeSupported(type))
    const mine = new MediaRecorder(stream!, {
      ...(mimeType && { mimeType }),
      videoBitsPerSecond: film.bitsPerSecond?.video,
      audioBitsPerSecond: film.bitsPerSecond?.audio,
    })
    const chunks: Blob[] = []
    let bytes = 0
    mine.addEventListener('dataavailable', ({ data }) => {
      if (data.size) chunks.push(data)
      bytes += data.size
      if (bytes >= film.mostBytes * 0.96) stop()
    })
    mine.addEventListener('stop', () => {
      release()
      if (chunks.length && !discarded) keep(clipOf(chunks, mine.mimeType || chunks[0]!.type, film.name))
      // Some browsers offer a format that they cannot write.
      else if (!discarded) failed('broken')
      changed()
    })
    mine.addEventListener('error', () => {
      stop(true)
      failed('broken')
    })
    mine.start(1000)
    recorder = mine
    discarded = false
    began = Date.now()
    clock = setInterval(() => {
      const isFull = (Date.now() - began) / 1000 >= (film.mostSeconds ?? Number.POSITIVE_INFINITY)
      if (!inSight() || isFull) stop()
      else changed()
    }, 1000)
    changed()
  }

  /** Ends the filming. The clip is kept unless it is to be discarded. */
  function stop(discard = false): void {
    discarded ||= discard
    if (recorder?.state === 'recording') recorder.stop()
    turnOff()
    if (!recorder) stream = null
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
    record,
    stop,
    /** The camera was asked for, films, or its clip is being finished. */
    get busy() {
      return asking || recorder !== null
    },
    get films() {
      return recorder !== null
    },
    get picture() {
      return stream
    },
    get seconds() {
      return Math.floor((Date.now() - began) / 1000)
    },
  }
}

function clipOf(chunks: Blob[], recorded: string, name = `Tavro-story-${Date.now()}`): File {
  const type = recorded.split(';')[0]!
  return new File(chunks, `${name}.${type === 'video/mp4' ? 'mp4' : 'webm'}`, { type })
}
