import {
  AudioPresets,
  type Room as HostedRoom,
  LocalAudioTrack,
  LocalVideoTrack,
  type TrackPublishOptions,
  VideoPreset,
} from 'livekit-client'
import type { OwnTrack } from './own-track'
import type { Sending } from './room'
import { isSound } from './tracks'

/**
 * A shared screen for those who have little: 400 kbit/s hold it beside a voice, and letters stay readable on a phone.
 * Without it, whoever is too slow asks for a whole new picture again and again, and everybody pays for it.
 */
const SMALL_SCREEN = new VideoPreset(960, 540, 250_000, 10)
/** Only beside a screen that is clearly larger. */
const MIDDLE_SCREEN = new VideoPreset(1280, 720, 900_000, 15)

interface Sent {
  /** Stays the same when the client publishes it anew, as it does after a break; the publication does not. */
  media: LocalAudioTrack | LocalVideoTrack
  options: TrackPublishOptions
  /** It was in the room at least once. */
  isOut: boolean
}

/** What this page sends into a room of the hosted service. */
export class Published {
  private sent = new Map<OwnTrack, Sent>()

  constructor(private readonly room: HostedRoom) {}

  async publish(track: OwnTrack, sending: Sending): Promise<void> {
    const media = new (isSound(track.source) ? LocalAudioTrack : LocalVideoTrack)(
      track.media,
      undefined,
      true,
    )
    const sent: Sent = { media, options: optionsOf(track, sending), isOut: false }
    this.sent.set(track, sent)
    try {
      await this.room.localParticipant.publishTrack(media, sent.options)
    } catch (error) {
      this.sent.delete(track)
      throw error
    }
    sent.isOut = true
    // Both may have changed on the way.
    if (this.sent.get(track) === sent) await this.update(track)
    else await this.withdraw(media)
  }

  async unpublish(track: OwnTrack): Promise<void> {
    const sent = this.sent.get(track)
    this.sent.delete(track)
    if (sent?.isOut) await this.withdraw(sent.media)
  }

  /** It was muted, or its media are others now. Without a line this is done once there is one. */
  async update(track: OwnTrack): Promise<void> {
    const { media, isOut } = this.sent.get(track) ?? {}
    if (!media || !isOut) return
    try {
      if (!track.muted && media.mediaStreamTrack !== track.media) await media.replaceTrack(track.media, true)
      await (track.muted ? media.mute() : media.unmute())
    } catch (error) {
      console.warn('The room does not know yet what has changed.', error)
    }
  }

  /**
   * After a break the client has published anew what it knew before. What it could not send then is sent now, and what
   * the member has changed meanwhile is said again.
   */
  async renew(): Promise<void> {
    const { localParticipant: me, engine } = this.room
    const publicationOf = (media: Sent['media']) =>
      [...me.trackPublications.values()].find((one) => one.track === media)

    // A right that was taken back has stopped its track.
    for (const track of [...this.sent.keys()]) if (track.ended) this.sent.delete(track)
    const wanted = new Set([...this.sent.values()].map(({ media }) => media))
    for (const { track } of [...me.trackPublications.values()]) {
      if (track && !wanted.has(track as Sent['media'])) void this.withdraw(track as Sent['media'])
    }
    for (const [track, { media, options, isOut }] of [...this.sent]) {
      if (!isOut) continue
      if (!publicationOf(media)) {
        await me
          .publishTrack(media, options)
          .catch((error) => console.warn('A track is not back yet.', error))
      }
      await this.update(track)
      const publication = publicationOf(media)
      if (publication) engine.updateMuteStatus(publication.trackSid, media.isMuted)
    }
  }

  /** Without a line the room cannot agree to it, and forgets the track by itself. */
  private async withdraw(media: Sent['media']): Promise<void> {
    await this.room.localParticipant
      .unpublishTrack(media, false)
      .catch((error) => console.warn('The room does not know yet that a track is gone.', error))
  }
}

function optionsOf({ source, media }: OwnTrack, sending: Sending): TrackPublishOptions {
  const { music, bitrate, frames, codec } = sending
  const encoding = bitrate ? { maxBitrate: bitrate, maxFramerate: frames } : undefined
  return {
    source: source as TrackPublishOptions['source'],
    ...(source === 'microphone' && { audioPreset: AudioPresets.speech }),
    ...(music && {
      audioPreset: AudioPresets.musicHighQualityStereo,
      dtx: false,
      red: false,
      forceStereo: true,
    }),
    ...(encoding && { videoEncoding: encoding, screenShareEncoding: encoding }),
    ...(codec && { videoCodec: codec }),
    ...(source === 'screen_share' && {
      screenShareSimulcastLayers:
        (media.getSettings().height ?? 0) > 900 ? [SMALL_SCREEN, MIDDLE_SCREEN] : [SMALL_SCREEN],
    }),
  }
}
