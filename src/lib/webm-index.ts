import { elementAt, elementsOf, FILM, INFO, MOST_READ, numberAt, SEGMENT } from './private-webm'

// A browser that records a WebM clip writes its head first, and so leaves out how long the whole is, where in the file
// each stretch of it lies, and how long a frame shows.

const LENGTH = 0x4489
const TRACKS = 0x1654ae6b
const TRACK = 0xae
const TRACK_NUMBER = 0xd7
const FRAME_TIME = 0x23e383
const PICTURE = 0xe0
/** A thirtieth of a second, in nanoseconds. The frames themselves say when they show. */
const A_FRAME = [0x23, 0xe3, 0x83, 0x84, 0x01, 0xfc, 0xa0, 0x55]

/** A stretch begins with its time. A frame stands there alone or in a group, which may tell that it builds on another. */
const BEGINS_AT = 0xe7
const FRAME = 0xa3
const GROUP = 0xa0
const GROUPED_FRAME = 0xa1
const BUILT_ON = 0xfb

const PLACES = 0x1c53bb6b
const PLACE = 0xbb
/** Nobody says how long the last frame shows. In milliseconds, as all times here. */
const LAST_FRAME = 33
/** The head stays short, and a player reads at most this much in vain. */
const BETWEEN_PLACES = 3000

type Span = [from: number, to: number]

interface Stretch {
  at: number
  time: number
  /** Its first picture, or sound where there is no picture. A player can begin at one that needs no other. */
  first?: { time: number; isWhole: boolean }
}

/** The clip with what was left out, or nothing where it is complete. */
export async function withWebmIndex(file: Blob): Promise<Blob | null> {
  const clip = await survey(file)
  if (!clip) return null
  const { inside, info, tracks, stretches } = clip
  const about = aboutOf(await read(file, info), clip.length)
  const more = about.length + tracks.bytes.length - (info[1] - info[0]) - (tracks.span[1] - tracks.span[0])
  const placesWith = (moved: number) => element(PLACES, placesOf(stretches, tracks.numbers, moved - inside))
  const places = placesWith(more + placesWith(0).length)
  const film = stretches[0]!.at
  const parts = [
    file.slice(0, info[0]),
    new Uint8Array(about),
    file.slice(info[1], tracks.span[0]),
    new Uint8Array(tracks.bytes),
    file.slice(tracks.span[1], film),
    new Uint8Array(places),
    file.slice(film),
  ]
  return new Blob(parts, { type: file.type })
}

const read = async (file: Blob, [from, to]: Span) => new Uint8Array(await file.slice(from, to).arrayBuffer())

/** Reads a clip through to its end. */
async function survey(file: Blob) {
  let inside = 0
  let info: Span | undefined
  let tracks: (ReturnType<typeof tracksOf> & { span: Span }) | undefined
  const stretches: Stretch[] = []
  let length = 0
  let latest: Stretch['first']
  for await (const { id, at, begins, end, first } of elementsOf(file, [FILM, GROUP])) {
    const stretch = stretches.at(-1)
    if (id === SEGMENT) {
      // Where the length of the whole is known, places in the file are written down, and nothing may move.
      if (end !== Number.POSITIVE_INFINITY) return null
      inside = begins
    } else if (id === LENGTH && numberAt(first, 0, 4)) return null
    else if (id === INFO) info = [at, end]
    else if (id === TRACKS && info && end - at <= MOST_READ) {
      tracks = { ...tracksOf(await read(file, [at, end])), span: [at, end] }
    } else if (id === FILM) stretches.push({ at, time: 0 })
    else if (!stretch || !tracks) continue
    else if (id === BEGINS_AT) stretch.time = numberAt(first, 0, end - begins)
    else if ((id === FRAME || id === GROUPED_FRAME) && first.byteLength > 3) {
      const time = stretch.time + first.getInt16(1)
      length = Math.max(length, time + LAST_FRAME)
      latest = { time, isWhole: !tracks.isFilm || id === GROUPED_FRAME || first.getUint8(3) > 0x7f }
      if (first.getUint8(0) - 0x80 === tracks.leading) stretch.first ??= latest
    } else if (id === BUILT_ON && latest) latest.isWhole = false
  }
  return info && tracks && stretches.length ? { inside, info, tracks, stretches, length } : null
}

/** What is said about the whole, with its length. */
function aboutOf(old: Uint8Array, length: number): number[] {
  const said = partsOf(partsOf(old)[0]!.inside).flatMap(({ id, bytes }) => (id === LENGTH ? [] : [bytes]))
  const number = new DataView(new ArrayBuffer(8))
  number.setFloat64(0, length)
  return element(INFO, [...said, [LENGTH >> 8, LENGTH & 0xff, 0x88, ...new Uint8Array(number.buffer)]])
}

/** The tracks with the time of a frame, and the number of the one by which a player finds its way. */
function tracksOf(old: Uint8Array) {
  const numbers: number[] = []
  let film = 0
  const tracks = partsOf(partsOf(old)[0]!.inside).flatMap((track) => {
    const parts = partsOf(track.inside)
    const names = parts.map(({ id }) => id)
    const number = parts.find(({ id }) => id === TRACK_NUMBER)?.inside[0] ?? 0
    numbers.push(number)
    if (!names.includes(PICTURE)) return [...track.bytes]
    film ||= number
    return names.includes(FRAME_TIME) ? [...track.bytes] : element(TRACK, [A_FRAME, track.inside])
  })
  return { numbers, isFilm: film > 0, leading: film || numbers[0], bytes: element(TRACKS, [tracks]) }
}

/** Where a player may begin, for each track. Firefox marks no place in the sound, and without one Chrome plays nothing. */
function placesOf(stretches: Stretch[], tracks: number[], moved: number): number[][] {
  let last = Number.NEGATIVE_INFINITY
  return stretches.flatMap(({ at, first }) => {
    if (!first?.isWhole || first.time - last < BETWEEN_PLACES) return []
    last = first.time
    const where = tracks.map((track) =>
      element(0xb7, [element(0xf7, [[track]]), element(0xf1, [fourBytes(at + moved)])]),
    )
    return [element(PLACE, [element(0xb3, [fourBytes(first.time)]), ...where])]
  })
}

/** The elements that follow each other in these bytes. */
function partsOf(bytes: Uint8Array) {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const parts: { id: number; bytes: Uint8Array; inside: Uint8Array }[] = []
  for (let at = 0; at < bytes.length; ) {
    const found = elementAt(view, at)
    if (!found || at + found.head + found.size > bytes.length) break
    const end = at + found.head + found.size
    parts.push({ id: found.id, bytes: bytes.subarray(at, end), inside: bytes.subarray(at + found.head, end) })
    at = end
  }
  return parts
}

/** Its length is written with four bytes. */
function element(id: number, inside: Iterable<number>[]): number[] {
  const content = inside.flatMap((part) => [...part])
  const name = id > 0xff ? fourBytes(id) : [id]
  return [...name, ...fourBytes(content.length + 0x10000000), ...content]
}

const fourBytes = (number: number) => [24, 16, 8, 0].map((shift) => (number >>> shift) & 0xff)
