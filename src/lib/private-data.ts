/**
 * A photo file without what the camera wrote beside the picture: place, time, device, names. The picture itself
 * is copied byte for byte and keeps its colours and the way up. Null when the bytes are no whole JPEG, PNG, WebP
 * or GIF.
 */
export function withoutPrivateData(file: Uint8Array): Uint8Array<ArrayBuffer> | null {
  if (startsWith(file, [0xff, 0xd8, 0xff])) return cleanJpeg(file)
  if (startsWith(file, [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])) return cleanPng(file)
  if (text(file, 0, 4) === 'RIFF' && text(file, 8, 12) === 'WEBP') return cleanWebp(file)
  if (text(file, 0, 4) === 'GIF8') return cleanGif(file)
  return null
}

/** Leaves out comments and the notes of picture programs. What breaks off is kept as far as it goes. */
function cleanGif(file: Uint8Array) {
  const colours = (flags = 0) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)
  let at = 13 + colours(file[10])
  const kept = [file.subarray(0, at)]
  while (file[at] === 0x21 || file[at] === 0x2c) {
    const isPicture = file[at] === 0x2c
    let end = at + (isPicture ? 11 + colours(file[at + 9]) : 2)
    while (file[end]) end += file[end]! + 1
    end++
    const isNote = !isPicture && (file[at + 1] === 0xfe || text(file, at + 3, at + 14) === 'XMP DataXMP')
    if (!isNote) kept.push(file.subarray(at, end))
    at = end
  }
  return join([...kept, file.subarray(at, at + 1)])
}

const JPEG_HEADERS_KEPT = ['JFIF\0', 'ICC_PROFILE\0', 'Adobe']

function cleanJpeg(file: Uint8Array) {
  const view = viewOf(file)
  const kept = [file.subarray(0, 2)]
  let pictureSeen = false
  let at = 2
  while (at + 4 <= file.length) {
    if (file[at] !== 0xff) return null
    const marker = file[at + 1]!
    if (marker === 0xff) {
      at++
      continue
    }
    // Phones append further pictures with data of their own after the end of the first.
    if (marker === 0xd9) break

    const end = at + 2 + view.getUint16(at + 2)
    if (end > file.length) return null
    const segment = file.subarray(at, end)
    const described = marker === 0xfe || (marker >= 0xe0 && marker <= 0xef)
    if (!described || JPEG_HEADERS_KEPT.some((name) => text(file, at + 4, end).startsWith(name))) {
      kept.push(segment)
    } else if (marker === 0xe1 && text(file, at + 4, at + 10) === 'Exif\0\0') {
      const turn = orientationOf(file.subarray(at + 10, end))
      if (turn > 1) {
        const only = join([ascii('Exif\0\0'), onlyOrientation(turn)])
        kept.push(new Uint8Array([0xff, 0xe1, 0, only.length + 2]), only)
      }
    }
    at = end

    if (marker === 0xda) {
      pictureSeen = true
      const next = nextJpegMarker(file, at)
      kept.push(file.subarray(at, next))
      at = next
    }
  }
  return pictureSeen ? join([...kept, new Uint8Array([0xff, 0xd9])]) : null
}

/** Inside the picture's data, FF 00 is a plain FF and FF D0 to D7 are restarts; anything else ends it. */
function nextJpegMarker(file: Uint8Array, from: number) {
  let at = file.indexOf(0xff, from)
  while (at >= 0 && at + 1 < file.length) {
    const next = file[at + 1]!
    if (next !== 0 && (next < 0xd0 || next > 0xd7)) return at
    at = file.indexOf(0xff, at + 2)
  }
  return file.length
}

// Chunks that the picture, its colours or its animation need.
const PNG_KEPT = /^(IHDR|PLTE|IDAT|IEND|tRNS|gAMA|cHRM|sRGB|iCCP|cICP|sBIT|bKGD|pHYs|acTL|fcTL|fdAT)$/

function cleanPng(file: Uint8Array) {
  const view = viewOf(file)
  const kept = [file.subarray(0, 8)]
  for (let at = 8; at + 12 <= file.length; ) {
    const length = view.getUint32(at)
    const end = at + 12 + length
    if (end > file.length) return null
    const name = text(file, at + 4, at + 8)
    if (PNG_KEPT.test(name)) kept.push(file.subarray(at, end))
    if (name === 'IEND') return join(kept)
    if (name === 'eXIf') {
      const turn = orientationOf(file.subarray(at + 8, end - 4))
      if (turn > 1) kept.push(pngChunk(name, onlyOrientation(turn)))
    }
    at = end
  }
  return null
}

function pngChunk(name: string, data: Uint8Array) {
  const body = join([ascii(name), data])
  let sum = 0xffffffff
  for (const byte of body) {
    sum ^= byte
    for (let bit = 0; bit < 8; bit++) sum = sum & 1 ? (sum >>> 1) ^ 0xedb88320 : sum >>> 1
  }
  const chunk = new Uint8Array(body.length + 8)
  chunk.set(body, 4)
  viewOf(chunk).setUint32(0, data.length)
  viewOf(chunk).setUint32(body.length + 4, ~sum >>> 0)
  return chunk
}

const WEBP_KEPT = /^(VP8 |VP8L|ICCP|ALPH|ANIM|ANMF)$/
const WEBP_EXIF = 0x08
const WEBP_XMP = 0x04

function cleanWebp(file: Uint8Array) {
  const view = viewOf(file)
  const whole = 8 + view.getUint32(4, true)
  if (whole > file.length) return null
  const kept: Uint8Array[] = [ascii('RIFF\0\0\0\0WEBP')]
  let features: Uint8Array | undefined
  for (let at = 12; at + 8 <= whole; ) {
    const length = view.getUint32(at + 4, true)
    const end = at + 8 + length
    if (end > whole) return null
    const name = text(file, at, at + 4)
    // An odd chunk is followed by one byte that belongs to nothing.
    const padded = Math.min(end + (length % 2), whole)
    if (name === 'VP8X') {
      features = file.slice(at, padded)
      features[8]! &= ~(WEBP_EXIF | WEBP_XMP)
      kept.push(features)
    } else if (WEBP_KEPT.test(name)) {
      kept.push(file.subarray(at, padded))
    } else if (name === 'EXIF' && features) {
      const data = file.subarray(at + 8, end)
      const turn = orientationOf(text(data, 0, 6) === 'Exif\0\0' ? data.subarray(6) : data)
      if (turn > 1) {
        features[8]! |= WEBP_EXIF
        const only = onlyOrientation(turn)
        kept.push(ascii('EXIF'), new Uint8Array([only.length, 0, 0, 0]), only)
      }
    }
    at = padded
  }
  if (kept.length < 2) return null
  const clean = join(kept)
  viewOf(clean).setUint32(4, clean.length - 8, true)
  return clean
}

const ORIENTATION = 0x0112

/** Which way up the camera held the picture, from 1 (as it lies) to 8. */
function orientationOf(exif: Uint8Array) {
  const view = viewOf(exif)
  const little = text(exif, 0, 2) === 'II'
  try {
    const list = view.getUint32(4, little)
    for (let i = 0; i < view.getUint16(list, little); i++) {
      const entry = list + 2 + i * 12
      if (view.getUint16(entry, little) !== ORIENTATION) continue
      const turn = view.getUint16(entry + 8, little)
      return turn <= 8 ? turn : 1
    }
  } catch {
    // A list that points outside its own data says nothing about the picture.
  }
  return 1
}

function onlyOrientation(turn: number) {
  return new Uint8Array([
    ...ascii('MM\0*'),
    ...[0, 0, 0, 8],
    ...[0, 1],
    ...[ORIENTATION >> 8, ORIENTATION & 0xff, 0, 3, 0, 0, 0, 1, 0, turn, 0, 0],
    ...[0, 0, 0, 0],
  ])
}

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
const ascii = (letters: string) => Uint8Array.from(letters, (letter) => letter.charCodeAt(0))
const text = (bytes: Uint8Array, from: number, to: number) =>
  String.fromCharCode(...bytes.subarray(from, Math.min(to, from + 16)))
const startsWith = (bytes: Uint8Array, start: number[]) => start.every((byte, i) => bytes[i] === byte)

function join(parts: Uint8Array[]) {
  const whole = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0))
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}
