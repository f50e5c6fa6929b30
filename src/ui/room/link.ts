import type { Incoming, Own } from './direct'
import type { Signal } from './direct-words'
import { isSound, MUSIC_WAITS } from './tracks'

/** What is not agreed on after so many milliseconds begins anew; each next try gets twice as long. */
const PATIENCE = 20_000
/** Microphone and camera come one right after the other, and are arranged together. */
const PAIRS = 30

interface Ends {
  /** One of the two pages always offers, so that two offers never meet. */
  offers: boolean
  own: ReadonlyMap<string, Own>
  theirs: ReadonlyMap<string, Incoming>
  tell(signal: Signal): void
  came(track: string): void
}

/** One for each kind: with all that a browser offers, two pages read and answer long lists, which takes twice as long. */
const codecs = (kind: string) =>
  RTCRtpReceiver.getCapabilities(kind)!.codecs.filter(({ mimeType }) => /VP8|opus|rtx/i.test(mimeType))

/** Firefox also speaks of codecs that it leaves out, and Chromium refuses such an offer. */
const withoutStrays = ({ type, sdp }: RTCSessionDescription) => ({
  type,
  sdp: sdp.replace(/^a=rtcp-fb:(\d+) .*\r\n/gm, (line, codec) =>
    sdp.includes(`a=rtpmap:${codec} `) ? line : '',
  ),
})

/** The way between two pages, for all that they send each other. It carries what the room server has announced. */
export class Link {
  private id?: string
  private peer?: RTCPeerConnection
  /** Which line carries which track, by the names that the offering page gave. */
  private lines = new Map<string, RTCRtpTransceiver>()
  /** Descriptions and candidates take effect one after the other. */
  private work: Promise<unknown> = Promise.resolve()
  private isAsking = false
  private hasChanged = false
  private soon?: ReturnType<typeof setTimeout>
  private impatience?: ReturnType<typeof setTimeout>
  private patience = PATIENCE
  /** Own pictures that the other page wants small. */
  private small = new Set<string>()
  /** Candidates that were found before the other page knows the link; null from then on. */
  private early: Signal[] | null = []

  constructor(private readonly ends: Ends) {}

  /** Something is sent or taken back: the lines follow. */
  arrange(): void {
    const { offers, own, theirs } = this.ends
    if (!offers || (!this.peer && !own.size && !theirs.size)) return
    this.hasChanged = true
    clearTimeout(this.soon)
    this.soon = setTimeout(() => this.isAsking || this.offer(), PAIRS)
  }

  /** Begins anew, as after a hole in the line. */
  again(): void {
    this.close()
    if (this.ends.offers) this.arrange()
    else this.ends.tell({ again: true })
  }

  hear({ link, offer, lines = {}, answer, candidate, again, size }: Signal): void {
    if (again) return this.again()
    if (size) {
      if (size.is === 'small') this.small.add(size.track)
      else this.small.delete(size.track)
      return void this.limit(size.track)
    }
    if (offer && link !== this.id) this.open(link!)
    const { peer } = this
    if (link !== this.id || !peer) return
    this.next(peer, async () => {
      if (candidate) await peer.addIceCandidate(candidate)
      if (answer) {
        await peer.setRemoteDescription(answer)
        this.isAsking = false
        this.carry()
        if (this.hasChanged) this.offer()
        else this.rest()
      }
      if (!offer) return
      await peer.setRemoteDescription(offer)
      this.lines = new Map(
        peer
          .getTransceivers()
          .flatMap((line) => (line.mid && lines[line.mid] ? [[lines[line.mid]!, line]] : [])),
      )
      for (const [track, line] of this.lines) {
        const own = this.ends.own.get(track)
        if (own && line.direction !== 'sendonly') {
          line.direction = 'sendonly'
          await line.sender.replaceTrack(own.track.media)
        }
      }
      await peer.setLocalDescription(this.inStereo(await peer.createAnswer()))
      this.describe({ link, answer: peer.localDescription! })
      this.carry()
    })
  }

  /** The camera is another one now. */
  renew({ id, track }: Own): void {
    const line = this.lines.get(id)
    if (line && line.sender.track !== track.media) void line.sender.replaceTrack(track.media).catch(() => {})
  }

  close(): void {
    clearTimeout(this.soon)
    clearTimeout(this.impatience)
    this.peer?.close()
    this.peer = undefined
    this.id = undefined
    this.lines.clear()
    this.isAsking = false
  }

  private open(id: string): RTCPeerConnection {
    this.close()
    const peer = new RTCPeerConnection({ bundlePolicy: 'max-bundle' })
    this.id = id
    this.peer = peer
    this.work = Promise.resolve()
    this.early = []
    peer.onicecandidate = ({ candidate }) => {
      if (!candidate || peer !== this.peer) return
      const found = { link: id, candidate: candidate.toJSON() }
      if (this.early) this.early.push(found)
      else this.ends.tell(found)
    }
    peer.onconnectionstatechange = () => {
      if (peer.connectionState === 'connected') {
        this.rest()
        this.carry()
      }
      if (peer.connectionState === 'failed' && this.ends.offers) this.again()
    }
    return peer
  }

  /** All is agreed on, and the link is up. */
  private rest(): void {
    if (this.isAsking || this.peer?.connectionState !== 'connected') return
    clearTimeout(this.impatience)
    this.patience = PATIENCE
  }

  private describe(signal: Signal): void {
    this.ends.tell(signal)
    for (const found of this.early ?? []) this.ends.tell(found)
    this.early = null
  }

  private next(peer: RTCPeerConnection, step: () => Promise<unknown>): void {
    this.work = this.work.then(step).catch((error) => {
      // A link may be closed at any moment.
      if (peer === this.peer) console.warn('Two pages did not come to terms.', error)
    })
  }

  private offer(): void {
    const { own, theirs } = this.ends
    // A connection that has lost its last line never comes up again: the next track gets another one.
    if (!own.size && !theirs.size) return this.close()
    const peer = this.peer ?? this.open(crypto.randomUUID())
    const link = this.id
    this.isAsking = true
    clearTimeout(this.impatience)
    this.impatience = setTimeout(() => {
      this.patience *= 2
      this.again()
    }, this.patience)
    this.next(peer, async () => {
      this.hasChanged = false
      for (const [track, line] of this.lines) {
        if (own.has(track) || theirs.has(track)) continue
        line.stop()
        this.lines.delete(track)
      }
      for (const [id, { track }] of own) {
        if (!this.lines.has(id))
          this.lines.set(id, peer.addTransceiver(track.media, { direction: 'sendonly' }))
      }
      for (const [id, { source }] of theirs) {
        const kind = isSound(source) ? 'audio' : 'video'
        if (!this.lines.has(id)) this.lines.set(id, peer.addTransceiver(kind, { direction: 'recvonly' }))
      }
      for (const line of this.lines.values()) line.setCodecPreferences?.(codecs(line.receiver.track.kind))
      await peer.setLocalDescription(this.inStereo(await peer.createOffer()))
      const lines = Object.fromEntries([...this.lines].map(([track, { mid }]) => [mid, track]))
      this.describe({ link, offer: withoutStrays(peer.localDescription!), lines })
    })
  }

  /** Once the link is up, their tracks are here. */
  private carry(): void {
    if (this.peer?.connectionState !== 'connected') return
    for (const [id, { receiver, currentDirection }] of this.lines) {
      const track = this.ends.theirs.get(id)
      if (currentDirection !== 'recvonly' || !track || track.media === receiver.track) continue
      if (track.music) receiver.jitterBufferTarget = MUSIC_WAITS * 1000
      track.carry(receiver.track)
      this.ends.came(id)
    }
    for (const id of this.ends.own.keys()) void this.limit(id)
  }

  /** Music is asked for in stereo by whoever hears it. */
  private inStereo(description: RTCSessionDescriptionInit): RTCSessionDescriptionInit {
    if (![...this.ends.theirs.values()].some(({ music }) => music)) return description
    const sdp = description.sdp?.replaceAll('useinbandfec=1', '$&;stereo=1;maxaveragebitrate=256000')
    return { type: description.type, sdp }
  }

  private async limit(id: string): Promise<void> {
    const own = this.ends.own.get(id)
    const sender = this.lines.get(id)?.sender
    if (!own || !sender || isSound(own.track.source)) return
    const parameters = sender.getParameters()
    const [encoding] = parameters.encodings
    if (!encoding) return
    // Letters have to stay readable.
    const small = own.track.source === 'screen_share' ? 540 : 180
    const height = own.track.media.getSettings().height ?? small
    encoding.scaleResolutionDownBy = this.small.has(id) ? Math.max(1, height / small) : 1
    if (own.sending.bitrate) encoding.maxBitrate = own.sending.bitrate
    if (own.sending.frames) encoding.maxFramerate = own.sending.frames
    await sender.setParameters(parameters).catch(() => {})
  }
}
