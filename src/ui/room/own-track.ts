import { ShownTrack, type Source, type Track } from './tracks'

export type Facing = 'user' | 'environment'

/**
 * A microphone, camera or screen of this device, or a picture and sound that the page makes itself. Whoever opened it
 * stops it: no room does, except when the member's right to send it is taken away.
 */
export class OwnTrack extends ShownTrack<MediaStreamTrack> implements Track {
  muted = false
  /** Nothing brings it back; open another one. */
  ended = false
  /** It ended by itself: the device went away, or the browser's own "stop sharing" was tapped. */
  lost = false
  /** Which side the camera looks to. */
  facing: Facing = 'user'
  /** The room that it is sent to. */
  listener?: { trackChanged(track: OwnTrack): void }

  constructor(
    readonly source: Source,
    media: MediaStreamTrack,
    /** Opens the camera again, as it is let go while it is off. */
    private readonly open?: (facing: Facing) => Promise<MediaStreamTrack>,
  ) {
    super(media)
    this.watch()
  }

  /** Holds the sound or picture back. The light of a camera goes out. */
  async mute(): Promise<void> {
    if (this.muted || this.ended) return
    this.muted = true
    if (this.open) this.media.stop()
    else this.media.enabled = false
    this.listener?.trackChanged(this)
  }

  async unmute(): Promise<void> {
    if (!this.muted || this.ended) return
    if (this.open) await this.reopen(this.facing)
    else this.media.enabled = true
    this.muted = false
    this.listener?.trackChanged(this)
  }

  /** Turns to the camera on the other side. Without one the picture stays as it is, and the promise fails. */
  async flip(): Promise<void> {
    const before = this.facing
    const after = before === 'user' ? 'environment' : 'user'
    if (this.muted) {
      this.facing = after
      return
    }
    // Phones open one camera at a time.
    this.media.stop()
    try {
      await this.reopen(after)
    } catch (error) {
      await this.reopen(before).catch(() => this.end())
      throw error
    } finally {
      if (!this.ended) this.listener?.trackChanged(this)
    }
  }

  stop(): void {
    this.media.stop()
    this.end()
  }

  private async reopen(facing: Facing): Promise<void> {
    const media = await this.open!(facing)
    if (this.ended) return media.stop()
    this.facing = facing
    this.carry(media)
    this.watch()
  }

  /** The browser tells only of an end that the page did not bring about. */
  private watch(): void {
    const { media } = this
    media.addEventListener('ended', () => {
      if (media !== this.media || this.ended) return
      this.lost = true
      this.end()
    })
  }

  private end(): void {
    if (this.ended) return
    this.ended = true
    this.listener?.trackChanged(this)
  }
}

const CLEAR_VOICE = { echoCancellation: true, noiseSuppression: true, autoGainControl: true }

/** Fails with the browser's own error: `NotAllowedError`, `NotFoundError`, `NotReadableError`. */
export async function openMicrophone(): Promise<OwnTrack> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: CLEAR_VOICE })
  return new OwnTrack('microphone', stream.getAudioTracks()[0]!)
}

/** How high the picture is; it is 16:9. */
type Height = 180 | 360 | 540 | 720
const picture = (height: Height, facingMode: Facing) => ({
  facingMode,
  width: (height * 16) / 9,
  height,
  frameRate: 30,
})

/** Fails like the microphone. */
export async function openCamera(height: Height): Promise<OwnTrack> {
  const stream = await navigator.mediaDevices.getUserMedia({ video: picture(height, 'user') })
  return cameraOf(stream, height)
}

/** Both, with one question to the member. */
export async function openMicrophoneAndCamera(height: Height, facing: Facing = 'user'): Promise<OwnTrack[]> {
  const wanted = { audio: CLEAR_VOICE, video: picture(height, facing) }
  const stream = await navigator.mediaDevices.getUserMedia(wanted)
  const camera = Object.assign(cameraOf(stream, height), { facing })
  return [new OwnTrack('microphone', stream.getAudioTracks()[0]!), camera]
}

function cameraOf(stream: MediaStream, height: Height): OwnTrack {
  const open = async (side: Facing) => {
    const other = await navigator.mediaDevices.getUserMedia({ video: picture(height, side) })
    return other.getVideoTracks()[0]!
  }
  return new OwnTrack('camera', stream.getVideoTracks()[0]!, open)
}

/** The screen, and its sound where the member lets the browser share that. */
export async function openScreen(options: DisplayMediaStreamOptions): Promise<OwnTrack[]> {
  const stream = await navigator.mediaDevices.getDisplayMedia(options)
  return stream
    .getTracks()
    .map((media) => new OwnTrack(media.kind === 'audio' ? 'screen_share_audio' : 'screen_share', media))
}

/** Switches everything off that is still on. */
export const stopAll = (tracks: Iterable<OwnTrack>) => {
  for (const track of tracks) track.stop()
}
