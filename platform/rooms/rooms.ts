import { randomUUID } from 'node:crypto'
import type { FromServer, Present, Sent, Signal } from '../../src/ui/room/direct-words.ts'
import type { Source } from '../../src/ui/room/tracks.ts'

/** What a pass says: who may enter which room, and send what there. */
export interface Entry {
  room: string
  id: string
  name: string
  rights: Source[]
  /** When the pass was written, in seconds. */
  since: number
}

type Say = (words: FromServer) => void

/** Somebody in a room. The place stays for a while when the line breaks. */
export interface Seat {
  readonly entry: Entry
  readonly place: string
  rights: Source[]
  say: Say
  tracks: Map<string, Sent>
  speaking: boolean
  leaving?: NodeJS.Timeout
}

/**
 * The rooms of the stand-in, by what the hosted service promises: one connection a person, the newest wins; nobody sends
 * what was not granted; a lost place is kept for a while. Pages take from each other only what this server has announced.
 */
export class Rooms {
  private rooms = new Map<string, Map<string, Seat>>()
  /** Who was sent out, and when: an older pass opens nothing any more. */
  private sentOut = new Map<string, number>()

  constructor(private readonly placeKept: number) {}

  /** A seat for the bearer of a pass, or the reason against one. */
  enter(entry: Entry, place: string | undefined, tracks: Sent[], say: Say): Seat | string {
    const { room, id } = entry
    const lost = this.seat(room, id)
    if (place && lost?.place !== place) return 'The place in this room is lost.'
    if (!place && entry.since <= (this.sentOut.get(`${room} ${id}`) ?? 0))
      return 'This pass does not hold any more.'

    // A room is gone with the last one in it: they leave before it is looked up.
    if (lost && !place) this.end(lost, 'elsewhere')
    const seats = this.rooms.get(room) ?? new Map<string, Seat>()
    this.rooms.set(room, seats)
    const seat: Seat =
      place && lost
        ? lost
        : { entry, place: randomUUID(), rights: entry.rights, say, tracks: new Map(), speaking: false }
    clearTimeout(seat.leaving)
    seat.leaving = undefined
    seat.say = say
    const others = [...seats.values()].filter((other) => other !== seat)
    say({
      say: 'welcome',
      place: seat.place,
      me: { id, name: entry.name },
      rights: seat.rights,
      people: others.map(present),
      speakers: this.speakers(room),
    })
    if (!seats.has(id)) {
      seats.set(id, seat)
      this.tell(seat, { say: 'joined', person: present(seat) })
    }
    for (const track of [...seat.tracks.keys()]) {
      if (!tracks.some((one) => one.id === track)) this.unpublish(seat, track)
    }
    for (const track of tracks) this.publish(seat, track)
    return seat
  }

  publish(seat: Seat, track: Sent): void {
    if (!seat.rights.includes(track.source)) return seat.say({ say: 'not-granted', track: track.id })
    seat.tracks.set(track.id, track)
    const published: FromServer = { say: 'published', id: seat.entry.id, track }
    seat.say(published)
    this.tell(seat, published)
  }

  unpublish(seat: Seat, track: string): void {
    if (seat.tracks.delete(track)) this.tell(seat, { say: 'unpublished', id: seat.entry.id, track })
  }

  mute(seat: Seat, id: string, muted: boolean): void {
    const track = seat.tracks.get(id)
    if (!track) return
    track.muted = muted
    this.tell(seat, { say: 'muted', id: seat.entry.id, track: id, muted })
  }

  speaks(seat: Seat, on: boolean): void {
    seat.speaking = on
    const ids = this.speakers(seat.entry.room)
    for (const one of this.peopleIn(seat.entry.room)) one.say({ say: 'speaking', ids })
  }

  private speakers(room: string): string[] {
    const speaking = this.peopleIn(room).filter((seat) => seat.speaking)
    return speaking.map(({ entry }) => entry.id)
  }

  /** Passes on what two pages arrange. */
  signal(seat: Seat, to: string, signal: Signal): void {
    this.seat(seat.entry.room, to)?.say({ say: 'signal', from: seat.entry.id, signal })
  }

  /** The line broke: the place waits for its owner. */
  lose(seat: Seat): void {
    seat.say = () => {}
    seat.leaving = setTimeout(() => this.leave(seat), this.placeKept)
    if (seat.speaking) this.speaks(seat, false)
  }

  leave(seat: Seat): void {
    const { room, id } = seat.entry
    clearTimeout(seat.leaving)
    const seats = this.rooms.get(room)
    if (seats?.get(id) !== seat) return
    seats.delete(id)
    for (const other of seats.values()) other.say({ say: 'left', id })
    if (!seats.size) this.rooms.delete(room)
  }

  /** The pass that opened this place, which holds as long as the place is kept. */
  entryAt(place: string): Entry | undefined {
    const seats = [...this.rooms.values()].flatMap((room) => [...room.values()])
    return seats.find((seat) => seat.place === place)?.entry
  }

  // ---- What server functions may do

  peopleIn(room: string): Seat[] {
    return [...(this.rooms.get(room)?.values() ?? [])]
  }

  seat(room: string, id: string): Seat | undefined {
    return this.rooms.get(room)?.get(id)
  }

  /** Whatever is no longer granted falls silent for everybody at once, whatever the page does that sends it. */
  grant(seat: Seat, rights: Source[]): void {
    seat.rights = rights
    seat.say({ say: 'rights', rights })
    for (const { id, source } of [...seat.tracks.values()])
      if (!rights.includes(source)) this.unpublish(seat, id)
  }

  remove(seat: Seat): void {
    this.sentOut.set(`${seat.entry.room} ${seat.entry.id}`, Math.floor(Date.now() / 1000))
    this.end(seat, 'removed')
  }

  close(room: string): void {
    for (const seat of this.peopleIn(room)) this.end(seat, 'closed')
  }

  /** Nothing waits for places that nobody will take up again. */
  closeAll(): void {
    for (const room of [...this.rooms.keys()]) this.close(room)
  }

  private end(seat: Seat, reason: 'closed' | 'elsewhere' | 'removed'): void {
    seat.say({ say: 'ended', reason })
    seat.say = () => {}
    this.leave(seat)
  }

  private tell(from: Seat, words: FromServer): void {
    for (const seat of this.peopleIn(from.entry.room)) if (seat !== from) seat.say(words)
  }
}

const present = ({ entry, tracks }: Seat): Present => ({
  id: entry.id,
  name: entry.name,
  tracks: [...tracks.values()],
})
