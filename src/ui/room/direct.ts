import { type FromPage, type FromServer, PLACE_KEPT, type Present, type Sent } from './direct-words'
import { Link } from './link'
import type { OwnTrack } from './own-track'
import type { Hearer, Line, OthersTrack, Pass, Sending } from './room'
import { ShownTrack, type Source } from './tracks'
import { voiceLevel } from './voice-level'

/** A room on the stand-in: its server says who is there and may send what; sound and pictures go from page to page. */
export async function connect(pass: Pass, hearer: Hearer): Promise<Line> {
  const line = new DirectLine(pass, hearer)
  await line.open()
  return line
}

/** Between two tries to reach the server again, in milliseconds. */
const RETRY = 500

class Refused extends Error {}

class DirectLine implements Line {
  private socket?: WebSocket
  private place?: string
  private lostAt = 0
  private retry?: ReturnType<typeof setTimeout>
  private isOver = false
  private myId = ''
  private others = new Map<string, Other>()
  private own = new Map<string, Own>()

  constructor(
    private readonly pass: Pass,
    private readonly hearer: Hearer,
  ) {}

  open(): Promise<void> {
    addEventListener('offline', this.cut)
    return this.dial()
  }

  publish(track: OwnTrack, sending: Sending): Promise<void> {
    const id = crypto.randomUUID()
    const meter =
      track.source === 'microphone'
        ? voiceLevel(track, (on) => this.send({ say: 'speaking', on }))
        : undefined
    return new Promise((resolve, reject) => {
      const own: Own = { id, track, sending, meter, resolve, reject }
      this.own.set(id, own)
      this.send({ say: 'publish', track: told(own) })
    })
  }

  unpublish(track: OwnTrack): void {
    const own = this.known(track)
    if (!own) return
    this.send({ say: 'unpublish', track: own.id })
    this.drop(own.id)
  }

  update(track: OwnTrack): void {
    const own = this.known(track)
    if (!own) return
    for (const { link } of this.others.values()) link.renew(own)
    this.send({ say: 'mute', track: own.id, muted: track.muted })
  }

  leave(): void {
    this.send({ say: 'leave' })
    this.close()
  }

  private known(track: OwnTrack): Own | undefined {
    return [...this.own.values()].find((own) => own.track === track)
  }

  private close(): void {
    this.isOver = true
    clearTimeout(this.retry)
    removeEventListener('offline', this.cut)
    for (const { link } of this.others.values()) link.close()
    for (const { meter } of this.own.values()) meter?.stop()
    this.socket?.close(1000)
  }

  private drop(id: string): void {
    this.own.get(id)?.meter?.stop()
    this.own.delete(id)
    for (const { link } of this.others.values()) link.arrange()
  }

  private send(words: FromPage): void {
    if (this.socket?.readyState === WebSocket.OPEN) this.socket.send(JSON.stringify(words))
  }

  // ---- The line to the server

  private dial(): Promise<void> {
    return new Promise((resolve, reject) => {
      const socket = new WebSocket(this.pass.url.replace(/^http/, 'ws'))
      this.socket = socket
      socket.onopen = () => {
        const tracks = [...this.own.values()].map(told)
        this.send({ say: 'enter', token: this.pass.token, place: this.place, tracks })
      }
      socket.onmessage = ({ data }) => {
        const words = JSON.parse(data) as FromServer
        if (words.say === 'refused') reject(new Refused(words.why))
        else this.hear(words)
        if (words.say === 'welcome') resolve()
      }
      socket.onclose = () => {
        reject(new Error('The room cannot be reached.'))
        if (socket === this.socket && this.place && !this.isOver) this.lost()
      }
    })
  }

  /** The browser knows sooner than the socket that the line is down. */
  private readonly cut = () => {
    const { socket } = this
    // Closing politely takes as long as the line is down.
    this.socket = undefined
    socket?.close(4000)
    if (this.place && !this.isOver) this.lost()
  }

  private lost(): void {
    if (!this.lostAt) {
      this.lostAt = Date.now()
      for (const { link } of this.others.values()) link.close()
      this.hearer.reconnecting()
    }
    clearTimeout(this.retry)
    this.retry = setTimeout(() => this.dialAgain(), RETRY)
  }

  private dialAgain(): void {
    if (Date.now() - this.lostAt > PLACE_KEPT) return this.end('lost')
    if (!navigator.onLine) return this.lost()
    // A line that is still down closes, and is tried again. Whoever is refused has lost the place.
    this.dial().catch((error) => error instanceof Refused && this.end('lost'))
  }

  private end(reason: 'closed' | 'elsewhere' | 'removed' | 'lost'): void {
    if (this.isOver) return
    this.close()
    this.hearer.ended(reason)
  }

  private hear(words: FromServer): void {
    switch (words.say) {
      case 'welcome':
        return this.welcome(words)
      case 'joined':
        return this.meet(words.person)
      case 'left':
        return this.forget(words.id)
      case 'published':
        if (words.id !== this.myId) return this.receive(words.id, words.track)
        this.own.get(words.track.id)?.resolve()
        for (const { link } of this.others.values()) link.arrange()
        return
      case 'not-granted':
        this.own.get(words.track)?.reject(new Error('You may not send this here.'))
        return this.drop(words.track)
      case 'unpublished':
        return this.withdraw(words.id, words.track)
      case 'muted': {
        const track = this.others.get(words.id)?.tracks.get(words.track)
        if (!track) return
        track.muted = words.muted
        return this.hearer.muted(track, words.id)
      }
      case 'speaking':
        return this.hearer.speaking(words.ids)
      case 'rights':
        return this.hearer.rights(words.rights)
      case 'signal':
        return this.others.get(words.from)?.link.hear(words.signal)
      case 'ended':
        return this.end(words.reason)
    }
  }

  private welcome({ place, me, rights, people, speakers }: FromServer & { say: 'welcome' }): void {
    const isBack = this.lostAt > 0
    this.place = place
    this.myId = me.id
    this.lostAt = 0
    this.hearer.entered(me.id, me.name)
    this.hearer.rights(rights)
    for (const id of [...this.others.keys()]) if (!people.some((person) => person.id === id)) this.forget(id)
    for (const person of people) this.meet(person)
    this.hearer.speaking(speakers)
    if (!isBack) return
    for (const { link } of this.others.values()) link.again()
    this.hearer.reconnected()
  }

  // ---- People and what they send

  private meet({ id, name, tracks }: Present): void {
    if (!this.others.has(id)) {
      const known = new Map<string, Incoming>()
      const link = new Link({
        offers: this.myId < id,
        own: this.own,
        theirs: known,
        tell: (signal) => this.send({ say: 'signal', to: id, signal }),
        came: (track) => this.hearer.came(known.get(track)!, id),
      })
      this.others.set(id, { link, tracks: known })
      this.hearer.joined(id, name)
      link.arrange()
    }
    for (const track of [...this.others.get(id)!.tracks.keys()]) {
      if (!tracks.some((one) => one.id === track)) this.withdraw(id, track)
    }
    for (const track of tracks) this.receive(id, track)
  }

  private receive(person: string, sent: Sent): void {
    const other = this.others.get(person)
    if (!other) return
    const known = other.tracks.get(sent.id)
    if (known) known.muted = sent.muted
    else {
      const ask = (is: 'small' | 'large') =>
        this.send({ say: 'signal', to: person, signal: { size: { track: sent.id, is } } })
      other.tracks.set(sent.id, new Incoming(sent, ask))
    }
    other.link.arrange()
  }

  private withdraw(person: string, id: string): void {
    const other = this.others.get(person)
    const track = other?.tracks.get(id)
    if (!other || !track) return
    other.tracks.delete(id)
    other.link.arrange()
    this.hearer.gone(track, person)
  }

  private forget(person: string): void {
    this.others.get(person)?.link.close()
    this.others.delete(person)
    this.hearer.left(person)
  }
}

interface Other {
  link: Link
  tracks: Map<string, Incoming>
}

/** A track of this page, as long as it is sent. */
export interface Own {
  id: string
  track: OwnTrack
  sending: Sending
  meter?: { stop(): void }
  resolve(): void
  reject(error: Error): void
}

const told = ({ id, track, sending }: Own): Sent => ({
  id,
  source: track.source,
  muted: track.muted,
  music: sending.music,
})

/** A track of somebody else. */
export class Incoming extends ShownTrack<MediaStreamTrack | undefined> implements OthersTrack {
  readonly source: Source
  readonly music: boolean
  muted: boolean

  constructor(
    { source, muted, music = false }: Sent,
    readonly receive: (size: 'small' | 'large') => void,
  ) {
    super(undefined)
    this.source = source
    this.muted = muted
    this.music = music
  }
}
