import { boxesOf, boxIn, clipWithoutNotes, nameAt } from './private-clip'
import { withWebmIndex } from './webm-index'

/** A video as it is sent to the town: it does not tell where it was taken, and begins soon. */
export const clipToSend = async (file: Blob): Promise<Blob> => quickToStart(await clipWithoutNotes(file))

/**
 * A clip that a browser has recorded, with what players look for before they begin. Without it they read some seconds of a
 * WebM, and every piece of an MP4: on a slow line nothing moves for that long, and nobody can go to a later second of a
 * WebM, for its length is unknown. Other clips come back as they are.
 */
export const quickToStart = async (file: Blob): Promise<Blob> =>
  (await withWebmIndex(file)) ?? (await withIndex(file)) ?? file

// ---- MP4: where its pieces lie, and how long they are

async function withIndex(file: Blob): Promise<Blob | null> {
  let head: DataView<ArrayBuffer> | undefined
  let [headAt, headEnd] = [0, 0]
  const pieces: { bytes: number; time: number; length: number }[] = []
  for await (const { head: name, at, end } of boxesOf(file)) {
    const kind = nameAt(name, 0)
    if (kind === 'sidx') return null
    if (kind === 'moov') {
      head = new DataView(await file.slice(at, end).arrayBuffer())
      ;[headAt, headEnd] = [at, end]
    }
    if (kind === 'moof') {
      const piece = new DataView(await file.slice(at, end).arrayBuffer())
      pieces.push({
        bytes: 0,
        time: timeAt(piece, boxIn(piece, 'traf', 'tfdt'), 12),
        length: lengthOf(piece),
      })
    }
    const last = pieces.at(-1)
    if (last) last.bytes += end - at
  }
  const track = head && boxIn(head, 'trak', 'tkhd')
  const clock = head && boxIn(head, 'trak', 'mdia', 'mdhd')
  const last = pieces.at(-1)
  if (!head || !last || track === undefined || clock === undefined) return null
  const ticks = head.getUint32(late(head, clock))
  tellLength(head, (last.time + last.length) / ticks)

  const index = new DataView(new ArrayBuffer(32 + 12 * pieces.length))
  index.setUint32(0, index.byteLength)
  index.setUint32(4, 0x73696478) // sidx
  index.setUint32(12, head.getUint32(late(head, track)))
  index.setUint32(16, ticks)
  index.setUint32(20, pieces[0]!.time)
  index.setUint16(30, pieces.length)
  for (const [n, { bytes, time, length }] of pieces.entries()) {
    index.setUint32(32 + 12 * n, bytes)
    index.setUint32(36 + 12 * n, (pieces[n + 1]?.time ?? time + length) - time)
    // It begins with a whole picture.
    index.setUint32(40 + 12 * n, 0x90000000)
  }
  return new Blob([file.slice(0, headAt), head, index, file.slice(headEnd)], { type: file.type })
}

/** Each frame says how long it shows, or one number holds for all. */
function lengthOf(piece: DataView): number {
  const run = boxIn(piece, 'traf', 'trun')
  const header = boxIn(piece, 'traf', 'tfhd')
  if (run === undefined || header === undefined) return 0
  const has = (box: number, flag: number) => (piece.getUint32(box + 8) & flag ? 1 : 0)
  const frames = piece.getUint32(run + 12)
  if (!has(run, 0x100)) {
    return has(header, 8) && frames * piece.getUint32(header + 16 + 8 * has(header, 1) + 4 * has(header, 2))
  }
  const first = run + 16 + 4 * (has(run, 1) + has(run, 4))
  const apart = 4 * (1 + has(run, 0x200) + has(run, 0x400) + has(run, 0x800))
  let length = 0
  for (let n = 0; n < frames; n++) length += piece.getUint32(first + n * apart)
  return length
}

/** The head was written after the first piece, and knows no other. */
function tellLength(head: DataView, seconds: number): void {
  const movie = boxIn(head, 'mvhd')
  if (movie === undefined) return
  const ticks = head.getUint32(late(head, movie))
  putTime(head, movie, 4, seconds * ticks)
  for (let at = 8; at + 8 <= head.byteLength; at += Math.max(8, head.getUint32(at))) {
    if (nameAt(head, at) !== 'trak') continue
    const track = new DataView(head.buffer, at, head.getUint32(at))
    const [shown, clock] = [boxIn(track, 'tkhd'), boxIn(track, 'mdia', 'mdhd')]
    if (shown !== undefined) putTime(track, shown, 8, seconds * ticks)
    if (clock !== undefined) putTime(track, clock, 4, seconds * track.getUint32(late(track, clock)))
  }
}

/** Behind the two times with which a box begins. They are longer in a newer box, as its other times are. */
const late = (view: DataView, box: number) => box + (view.getUint8(box + 8) ? 28 : 20)

function putTime(view: DataView, box: number, behind: number, time: number): void {
  const at = late(view, box) + behind
  if (view.getUint8(box + 8)) view.setBigUint64(at, BigInt(Math.round(time)))
  else view.setUint32(at, Math.round(time))
}

const timeAt = (view: DataView, box: number | undefined, at: number) =>
  box === undefined
    ? 0
    : view.getUint8(box + 8)
      ? Number(view.getBigUint64(box + at))
      : view.getUint32(box + at)
