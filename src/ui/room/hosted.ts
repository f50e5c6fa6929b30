import {
  AudioPresets,
  DisconnectReason,
  Room as HostedRoom,
  type LocalTrackPublication,
  type RemoteTrackPublication,
  RoomEvent,
  type TrackPublishOptions,
  VideoQuality,
} from 'livekit-client'
import type { OwnTrack } from './own-track'
import type { End, Hearer, Line, OthersTrack, Pass, Sending } from './room'
import type { Source } from './tracks'

/** Sources by the numbers that the service gives them in rights. */
const SOURCES: (Source | undefined)[] = [
  undefined,
  'camera',
  'microphone',
  'screen_share',
  'screen_share_audio',
]
const ALL = SOURCES.filter((source) => source !== undefined)

const ENDS: { [reason in DisconnectReason]?: End } = {
  [DisconnectReason.ROOM_DELETED]: 'closed',
  [DisconnectReason.ROOM_CLOSED]: 'closed',
  [DisconnectReason.DUPLICATE_IDENTITY]: 'elsewhere',
  [DisconnectReason.PARTICIPANT_REMOVED]: 'removed',
}

/** A room on the hosted service, which passes on what each one sends, in the size in which the others show it. */
export async function connect({ url, token }: Pass, hearer: Hearer): Promise<Line> {
  const room = new HostedRoom({ adaptiveStream: true, dynacast: true, stopLocalTrackOnUnpublish: false })
  const me = room.localParticipant
  const own = new Map<OwnTrack, LocalTrackPublication>()
  const tracks = new Map<RemoteTrackPublication, HostedTrack>()
  let isLost = false

  const tellRights = () => {
    const { canPublish = false, canPublishSources: named = [] } = me.permissions ?? {}
    const sources = named.length ? named.map((source) => SOURCES[source]) : ALL
    hearer.rights(canPublish ? sources.filter((source) => source !== undefined) : [])
  }
  const lost = () => {
    if (!isLost) hearer.reconnecting()
    isLost = true
  }

  room
    .on(RoomEvent.ParticipantConnected, ({ identity, name = '' }) => hearer.joined(identity, name))
    .on(RoomEvent.ParticipantDisconnected, ({ identity }) => hearer.left(identity))
    .on(RoomEvent.TrackSubscribed, (_, publication, { identity, name = '' }) => {
      const track = new HostedTrack(publication)
      tracks.set(publication, track)
      hearer.joined(identity, name)
      hearer.came(track, identity)
    })
    .on(RoomEvent.TrackUnsubscribed, (_, publication, { identity }) => {
      const track = tracks.get(publication)
      tracks.delete(publication)
      if (track) hearer.gone(track, identity)
    })
    .on(RoomEvent.TrackMuted, (publication, { identity }) => tellMuted(publication, identity))
    .on(RoomEvent.TrackUnmuted, (publication, { identity }) => tellMuted(publication, identity))
    .on(RoomEvent.ActiveSpeakersChanged, (people) => hearer.speaking(people.map(({ identity }) => identity)))
    .on(RoomEvent.ParticipantPermissionsChanged, (_, person) => person === me && tellRights())
    .on(RoomEvent.SignalReconnecting, lost)
    .on(RoomEvent.Reconnecting, lost)
    .on(RoomEvent.Reconnected, () => {
      isLost = false
      hearer.reconnected()
    })
    .on(RoomEvent.Disconnected, (reason) => hearer.ended((reason && ENDS[reason]) || 'lost'))

  function tellMuted(publication: unknown, identity: string) {
    const track = tracks.get(publication as RemoteTrackPublication)
    if (track) hearer.muted(track, identity)
  }

  await room.connect(url, token)
  hearer.entered(me.identity, me.name ?? '')
  tellRights()
  for (const { identity, name = '' } of room.remoteParticipants.values()) hearer.joined(identity, name)

  return {
    async publish(track, sending) {
      own.set(track, await me.publishTrack(track.media, optionsOf(track, sending)))
      if (track.muted) await own.get(track)!.mute()
    },
    async unpublish(track) {
      const publication = own.get(track)
      own.delete(track)
      if (publication?.track) await me.unpublishTrack(publication.track, false)
    },
    async update(track) {
      const publication = own.get(track)
      const sent = publication?.track
      if (!sent) return
      if (!track.muted && sent.mediaStreamTrack !== track.media) {
        await sent.replaceTrack(track.media, { userProvidedTrack: true })
      }
      await (track.muted ? publication.mute() : publication.unmute())
    },
    leave: () => void room.disconnect(false),
  }
}

function optionsOf({ source }: OwnTrack, sending: Sending): TrackPublishOptions {
  const { music, bitrate, frames, codec, oneSize } = sending
  const encoding = bitrate ? { maxBitrate: bitrate, maxFramerate: frames } : undefined
  return {
    source: source as TrackPublishOptions['source'],
    ...(music && {
      audioPreset: AudioPresets.musicHighQualityStereo,
      dtx: false,
      red: false,
      forceStereo: true,
    }),
    ...(encoding && { videoEncoding: encoding, screenShareEncoding: encoding }),
    ...(codec && { videoCodec: codec }),
    ...(oneSize && { simulcast: false }),
  }
}

class HostedTrack implements OthersTrack {
  readonly source: Source

  constructor(private readonly publication: RemoteTrackPublication) {
    this.source = publication.source as Source
  }

  get muted() {
    return this.publication.isMuted
  }

  get media() {
    return this.publication.track?.mediaStreamTrack
  }

  attach(video: HTMLVideoElement) {
    this.publication.track?.attach(video)
  }

  detach(video: HTMLVideoElement) {
    this.publication.track?.detach(video)
  }

  receive(size: 'small' | 'large') {
    this.publication.setVideoQuality(size === 'small' ? VideoQuality.LOW : VideoQuality.HIGH)
  }
}
