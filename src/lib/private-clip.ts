/**
 * An MP4 or MOV clip without what the phone wrote beside the film: the place, the device, names. Those notes are
 * blanked where they stand, so nothing in the file moves. Other files come back as they are.
 */
export async function clipWithoutNotes(file: Blob): Promise<Blob> {
  for (let at = 0; at + 8 <= file.size; ) {
    const head = viewOf(await bytesOf(file.slice(at, at + 16)))
    const size = sizeAt(head, 0, file.size - at)
    if (size < 8) break
    if (nameAt(head, 0) === 'moov') {
      const index = await bytesOf(file.slice(at, at + size))
      blankNotes(index, 8, index.length)
      return new Blob([file.slice(0, at), index, file.slice(at + size)], { type: file.type })
    }
    at += size
  }
  return file
}

function blankNotes(index: Uint8Array, from: number, to: number): void {
  const view = viewOf(index)
  for (let at = from; at + 8 <= to; ) {
    const end = at + sizeAt(view, at, to - at)
    if (end < at + 8 || end > to) return
    const name = nameAt(view, at)
    if (name === 'trak') blankNotes(index, at + 8, end)
    if (name === 'udta' || name === 'meta') {
      // Players skip free room.
      index.set([0x66, 0x72, 0x65, 0x65], at + 4)
      index.fill(0, at + 8, end)
    }
    at = end
  }
}

/** How long a box is: 0 means "to the end", 1 that the real length follows the name. */
function sizeAt(view: DataView, at: number, rest: number): number {
  const size = view.getUint32(at)
  if (size === 1 && at + 16 <= view.byteLength) return Number(view.getBigUint64(at + 8))
  return size || rest
}

const nameAt = (view: DataView, at: number) =>
  String.fromCharCode(...[4, 5, 6, 7].map((offset) => view.getUint8(at + offset)))
const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
const bytesOf = async (part: Blob) => new Uint8Array(await part.arrayBuffer())
