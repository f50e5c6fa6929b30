import { boxesOf, boxIn, clipWithoutNotes, nameAt } from './private-clip'
import { elementAt, elementsOf, MOST_READ } from './private-webm'

/** A video as it is sent to the town: it does not tell where it was taken, and begins soon. */
export const clipToSend = async (file: Blob): Promise<Blob> => quickToStart(await clipWithoutNotes(file))

/**
 * A clip that a browser has recorded, with what players look for before they begin. Without it they read some seconds of a
 * WebM, and every piece of an MP4: on a slow line nothing moves for that long. Other clips come back as they are.
 */
export const quickToStart = async (file: Blob): Promise<Blob> =>
  (await withFrameTime(file)) ?? (await withIndex(file)) ?? file

// ---- WebM: how long a frame shows

const SEGMENT = 0x18538067
const TRACKS = 0x1654ae6b
const TRACK = 0xae
const FRAME_TIME = 0x23e383
const PICTURE = 0xe0
/** A thirtieth of a second, in nanoseconds. The frames themselves say when they show. */
const A_FRAME = [0x23, 0xe3, 0x83, 0x84, 0x01, 0xfc, 0xa0, 0x55]

async function withFrameTime(file: Blob): Promise<Blob | null> {
  let isRecorded = false
  for await (const { id, at, end } of elementsOf(file)) {
    // Where the length of the whole is known, places in the file are written down, and nothing may move.
    if (id === SEGMENT) isRecorded = end === Number.POSITIVE_INFINITY
    if (id !== TRACKS || !isRecorded || end - at > MOST_READ) continue
    const old = new Uint8Array(await file.slice(at, end).arrayBuffer())
    const tracks = partsOf(old).flatMap((track) => {
      const parts = partsOf(track.bytes)
      const names = parts.map((one) => one.id)
      const isFilm = track.id === TRACK && names.includes(PICTURE) && !names.includes(FRAME_TIME)
      return isFilm ? element(TRACK, [A_FRAME, track.inside]) : [...track.bytes]
    })
    return new Blob([file.slice(0, at), new Uint8Array(element(TRACKS, [tracks])), file.slice(end)], {
      type: file.type,
    })
  }
  return null
}

/** The elements inside an element. */
function partsOf(bytes: Uint8Array) {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const parts: { id: number; bytes: Uint8Array; inside: Uint8Array }[] = []
  for (let at = elementAt(view, 0)!.head; at < bytes.length; ) {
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
  const name = id > 0xff ? [id >>> 24, id >>> 16, id >>> 8, id] : [id]
  const length = content.length + 0x10000000
  return [...name, length >>> 24, length >>> 16, length >>> 8, length, ...content].map((byte) => byte & 0xff)
}

// ---- MP4: where its pieces lie

async function withIndex(file: Blob): Promise<Blob | null> {
  let head: DataView | undefined
  let headEnd = 0
  const pieces: { bytes: number; time: number }[] = []
  for await (const { head: name, at, end } of boxesOf(file)) {
    const kind = nameAt(name, 0)
    if (kind === 'sidx') return null
    if (kind === 'moov') {
      head = new DataView(await file.slice(at, end).arrayBuffer())
      headEnd = end
    }
    if (kind === 'moof') {
      const piece = new DataView(await file.slice(at, end).arrayBuffer())
      pieces.push({ bytes: 0, time: timeAt(piece, boxIn(piece, 'traf', 'tfdt'), 12) })
    }
    const last = pieces.at(-1)
    if (last) last.bytes += end - at
  }
  const track = head && boxIn(head, 'trak', 'tkhd')
  const clock = head && boxIn(head, 'trak', 'mdia', 'mdhd')
  if (!head || !pieces.length || track === undefined || clock === undefined) return null

  const index = new DataView(new ArrayBuffer(32 + 12 * pieces.length))
  index.setUint32(0, index.byteLength)
  index.setUint32(4, 0x73696478) // sidx
  const late = (at: number) => at + (head.getUint8(at + 8) ? 28 : 20)
  index.setUint32(12, head.getUint32(late(track)))
  index.setUint32(16, head.getUint32(late(clock)))
  index.setUint32(20, pieces[0]!.time)
  index.setUint16(30, pieces.length)
  for (const [n, { bytes, time }] of pieces.entries()) {
    // The last piece is taken to be as long as the one before it.
    const next = pieces[n + 1]?.time ?? 2 * time - (pieces[n - 1]?.time ?? 0)
    index.setUint32(32 + 12 * n, bytes)
    index.setUint32(36 + 12 * n, next - time)
    // It begins with a whole picture.
    index.setUint32(40 + 12 * n, 0x90000000)
  }
  return new Blob([file.slice(0, headEnd), index, file.slice(headEnd)], { type: file.type })
}

/** A time of four bytes, or of eight in a newer box. */
const timeAt = (view: DataView, box: number | undefined, at: number) =>
  box === undefined
    ? 0
    : view.getUint8(box + 8)
      ? Number(view.getBigUint64(box + at))
      : view.getUint32(box + at)
