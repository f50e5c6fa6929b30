import { noChange, nothing } from 'lit-html'
import { AsyncDirective, directive, type ElementPart } from 'lit-html/async-directive.js'

/** What somebody sends into a room, by the names that passes and the room server use as well. */
export type Source = 'microphone' | 'camera' | 'screen_share' | 'screen_share_audio'

export const isSound = (source: Source) => source === 'microphone' || source === 'screen_share_audio'

/** Seconds by which music is heard later, so that what got lost on the way can come again. Voices never wait. */
export const MUSIC_WAITS = 0.3

/** What stands by a picture that is paused. */
export const WEAK_LINE = 'Your connection is weak. The picture comes back when it can.'

/** One sound or picture in a room: the member's own or somebody else's. */
export interface Track {
  readonly source: Source
  /** Held back for now; it stays in the room. */
  readonly muted: boolean
  /** The member's line is too narrow for this picture now. It goes on by itself. */
  readonly paused?: boolean
  /**
   * What the browser plays, for mixers and recorders. It is another one after a broken line or a turned camera, and the
   * picture of somebody else may stand still while no element shows it.
   */
  readonly media: MediaStreamTrack | undefined
  attach(video: HTMLVideoElement): void
  detach(video: HTMLVideoElement): void
}

/** Shows a plain media track, and leaves a picture alone that shows it already. */
export function showMedia(video: HTMLVideoElement, media: MediaStreamTrack | undefined): void {
  const shown = video.srcObject instanceof MediaStream ? video.srcObject.getTracks()[0] : undefined
  if (shown === media) return
  video.srcObject = media ? new MediaStream([media]) : null
  // Refused only while the element is on its way out.
  if (media) void video.play().catch(() => {})
}

/**
 * Shows a picture of the room in a video element of a template, and goes on showing it through every redraw:
 *
 *     html`<video ${picture(track)}></video>`
 *
 * Sound is played by the room itself, so the element is silent.
 */
export const picture = directive(
  class extends AsyncDirective {
    private video?: HTMLVideoElement
    private track?: Track

    override update(part: ElementPart, [track]: [Track | undefined]) {
      this.video = part.element as HTMLVideoElement
      Object.assign(this.video, { muted: true, autoplay: true, playsInline: true })
      if (track !== this.track) this.track?.detach(this.video)
      this.track = track
      track?.attach(this.video)
      return noChange
    }

    override render(_track: Track | undefined) {
      return nothing
    }

    override disconnected() {
      this.track?.detach(this.video!)
    }

    override reconnected() {
      this.track?.attach(this.video!)
    }
  },
)

/** A track whose picture can be replaced while videos show it. */
export class ShownTrack<Media extends MediaStreamTrack | undefined> {
  private shownIn = new Set<HTMLVideoElement>()

  constructor(public media: Media) {}

  carry(media: Media): void {
    this.media = media
    for (const video of this.shownIn) showMedia(video, media)
  }

  attach(video: HTMLVideoElement): void {
    this.shownIn.add(video)
    showMedia(video, this.media)
  }

  detach(video: HTMLVideoElement): void {
    this.shownIn.delete(video)
    showMedia(video, undefined)
  }
}
