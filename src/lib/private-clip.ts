import { webmHasFilm, webmWithoutNotes } from './private-webm'

/**
 * A clip without what the phone wrote beside the film: the place, the device, names. Those notes are blanked where
 * they stand, so nothing in the file moves. What is neither MP4, MOV nor WebM comes back as it is.
 */
export async function clipWithoutNotes(file: Blob): Promise<Blob> {
  if (await isWebm(file)) return webmWithoutNotes(file)
  const parts: BlobPart[] = []
  let copied = 0
  for await (const { head, at, end } of boxesOf(file)) {
    const isIndex = nameAt(head, 0) === 'moov'
    if (!isIndex && !isNote(head, 0)) continue
    const box = await bytesOf(file.slice(at, end))
    if (isIndex) blankNotes(box, 8, box.length)
    else blank(box, 0, box.length)
    parts.push(file.slice(copied, at), box)
    copied = end
  }
  return parts.length ? new Blob([...parts, file.slice(copied)], { type: file.type }) : file
}

/** Whether a clip can play at all. One whose copying was cut off has often lost its index, which phones write last. */
export async function canPlay(file: Blob): Promise<boolean> {
  if (await isWebm(file)) return webmHasFilm(file)
  for await (const { head, end } of boxesOf(file)) {
    if (nameAt(head, 0) === 'moov') return end <= file.size
  }
  return false
}

const isWebm = async (file: Blob) =>
  file.size >= 4 && viewOf(await bytesOf(file.slice(0, 4))).getUint32(0) === 0x1a45dfa3

export async function* boxesOf(file: Blob) {
  for (let at = 0; at + 8 <= file.size; ) {
    const head = viewOf(await bytesOf(file.slice(at, at + 16)))
    const size = sizeAt(head, 0, file.size - at)
    if (size < 8) return
    yield { head, at, end: at + size }
    at += size
  }
}

/** The notes of phones, and those that picture programs add (XMP). */
const isNote = (view: DataView, at: number) =>
  ['udta', 'meta'].includes(nameAt(view, at)) ||
  (nameAt(view, at) === 'uuid' &&
    at + 16 <= view.byteLength &&
    view.getBigUint64(at + 8) === BigInt('0xbe7acfcb97a942e8'))

/** Players skip free room. */
function blank(bytes: Uint8Array, at: number, end: number): void {
  bytes.set([0x66, 0x72, 0x65, 0x65], at + 4)
  bytes.fill(0, at + 8, end)
}

function blankNotes(index: Uint8Array, from: number, to: number): void {
  const view = viewOf(index)
  for (let at = from; at + 8 <= to; ) {
    const end = at + sizeAt(view, at, to - at)
    if (end < at + 8 || end > to) return
    if (nameAt(view, at) === 'trak') blankNotes(index, at + 8, end)
    if (isNote(view, at)) blank(index, at, end)
    at = end
  }
}

/** How long a box is: 0 means "to the end", 1 that the real length follows the name. */
function sizeAt(view: DataView, at: number, rest: number): number {
  const size = view.getUint32(at)
  if (size === 1 && at + 16 <= view.byteLength) return Number(view.getBigUint64(at + 8))
  return size || rest
}

/** Where the first box lies that these names lead to, from inside the given one. */
export function boxIn(view: DataView, ...names: string[]): number | undefined {
  let [at, end] = [0, view.byteLength]
  for (const name of names) {
    for (at += 8; at + 8 <= end && nameAt(view, at) !== name; ) at += Math.max(8, sizeAt(view, at, end - at))
    if (at + 8 > end) return undefined
    end = Math.min(end, at + sizeAt(view, at, end - at))
  }
  return at
}

export const nameAt = (view: DataView, at: number) =>
  String.fromCharCode(...[4, 5, 6, 7].map((offset) => view.getUint8(at + offset)))
const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
const bytesOf = async (part: Blob) => new Uint8Array(await part.arrayBuffer())
