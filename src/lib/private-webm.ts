/** Elements that hold others; a clip filmed in a browser has more of them, without a length. */
export const SEGMENT = 0x18538067
export const INFO = 0x1549a966
/** Tags (the place, the device), the title and the date. */
const NOTES = [0x1254c367, 0x7ba9, 0x4461]

/** A stretch of the film. */
export const FILM = 0x1f43b675

const VOID = 0xec
export const MOST_READ = 1 << 16
/** Of each element, its name, its length and the beginning of what is inside are at hand. */
const FIRST_BYTES = 32

/** A WebM clip with what was written beside the film turned into free room, which players skip: nothing moves. */
export async function webmWithoutNotes(file: Blob): Promise<Blob> {
  const parts: BlobPart[] = []
  let copied = 0
  for await (const { id, at, end } of elementsOf(file)) {
    if (!NOTES.includes(id) || end > file.size) continue
    parts.push(file.slice(copied, at), freeRoom(end - at))
    copied = end
  }
  return parts.length ? new Blob([...parts, file.slice(copied)], { type: file.type }) : file
}

/** Whether anything of the film itself is there: one whose copying was cut off plays as far as it goes. */
export async function webmHasFilm(file: Blob): Promise<boolean> {
  for await (const { id } of elementsOf(file)) if (id === FILM) return true
  return false
}

/** All elements in their order. Those that hold others are opened: the outermost, and those in `opened`. */
export async function* elementsOf(file: Blob, opened: number[] = []) {
  let view = new DataView(new ArrayBuffer(0))
  let viewed = 0
  for (let at = 0; at + 2 <= file.size; ) {
    if (at < viewed || at + FIRST_BYTES > viewed + view.byteLength) {
      view = new DataView(await file.slice(at, at + MOST_READ).arrayBuffer())
      viewed = at
    }
    const element = elementAt(view, at - viewed)
    if (!element) return
    const end = at + element.head + element.size
    const begins = at + element.head
    yield {
      id: element.id,
      at,
      begins,
      end,
      first: new DataView(view.buffer, Math.min(begins - viewed, view.byteLength)),
    }
    const holdsOthers = [SEGMENT, INFO, ...opened].includes(element.id) || element.size === Infinity
    at = holdsOthers ? begins : end
  }
}

/** Name and length are numbers whose first byte tells by its leading zeros how many bytes follow. */
export function elementAt(view: DataView, at: number) {
  const nameLength = Math.clz32(byteAt(view, at)) - 23
  const sizeLength = Math.clz32(byteAt(view, at + nameLength)) - 23
  if (nameLength > 4 || sizeLength > 8) return null
  const id = numberAt(view, at, nameLength)
  // The bit that tells how long a length is goes first: with it, eight bytes are more than a number holds exactly.
  const first = byteAt(view, at + nameLength) % 2 ** (8 - sizeLength)
  const size = numberAt(view, at + nameLength + 1, sizeLength - 1, first)
  return { id, head: nameLength + sizeLength, size: size === 2 ** (7 * sizeLength) - 1 ? Infinity : size }
}

export function numberAt(view: DataView, at: number, length: number, before = 0) {
  let number = before
  for (let next = at; next < at + length; next++) number = number * 256 + byteAt(view, next)
  return number
}

const byteAt = (view: DataView, at: number) => (at < view.byteLength ? view.getUint8(at) : 0)

function freeRoom(length: number) {
  const room = new Uint8Array(length)
  const view = new DataView(room.buffer)
  if (length < 9) view.setUint16(0, (VOID << 8) | (0x80 + length - 2))
  else {
    view.setUint16(0, (VOID << 8) | 0x01)
    view.setUint32(5, length - 9)
  }
  return room
}
