import { describe, expect, it } from 'vitest'
import { withoutPrivateData } from './private-data'

const PLACE = 'N 7 15 E 5 11'
const bytes = (...parts: (string | number[])[]) =>
  Uint8Array.from(
    parts.flatMap((part) => (typeof part === 'string' ? [...part].map((c) => c.charCodeAt(0)) : part)),
  )
const short = (n: number) => [n >> 8, n & 255]
const long = (n: number) => [0, 0, ...short(n)]

/** What a camera held upright writes: the orientation 6 among other entries, then the place. */
const exif = [
  ...bytes('II*\0', [8, 0, 0, 0, 2, 0]),
  ...[0x0f, 0x01, 2, 0, 4, 0, 0, 0, 65, 66, 67, 0],
  ...[0x12, 0x01, 3, 0, 1, 0, 0, 0, 6, 0, 0, 0],
  ...bytes([0, 0, 0, 0], PLACE),
]

const segment = (marker: number, ...data: (string | number[])[]) => {
  const body = bytes(...data)
  return [0xff, marker, ...short(body.length + 2), ...body]
}
const scan = [...segment(0xda, [1, 2, 3]), 9, 0xff, 0, 8, 0xff, 0xd0, 7]
const jpeg = bytes(
  [0xff, 0xd8],
  segment(0xe0, 'JFIF\0', [1, 1]),
  segment(0xe1, 'Exif\0\0', exif),
  segment(0xe1, 'http://ns.adobe.com/xap/1.0/\0', PLACE),
  segment(0xe2, 'ICC_PROFILE\0', 'wide colours'),
  segment(0xed, 'Photoshop 3.0\0', PLACE),
  segment(0xfe, PLACE),
  scan,
  segment(0xc4, 'next scan'),
  scan,
  [0xff, 0xd9],
  [0xff, 0xd8],
  segment(0xe1, 'Exif\0\0', exif),
)

const pngChunk = (name: string, ...data: (string | number[])[]) => {
  const body = bytes(...data)
  return [...long(body.length), ...bytes(name, [...body], [0, 0, 0, 0])]
}
const png = bytes(
  [0x89],
  'PNG\r\n\x1a\n',
  pngChunk('IHDR', 'size'),
  pngChunk('iCCP', 'wide colours'),
  pngChunk('tEXt', PLACE),
  pngChunk('eXIf', exif),
  pngChunk('IDAT', 'picture'),
  pngChunk('IEND'),
  PLACE,
)

const webpChunk = (name: string, ...data: (string | number[])[]) => {
  const body = bytes(...data)
  return [...bytes(name, [body.length, 0, 0, 0], [...body]), ...(body.length % 2 ? [0] : [])]
}
const webpBody = bytes(
  'WEBP',
  webpChunk('VP8X', [0x2c, 0, 0, 0, 1, 0, 0, 1, 0, 0]),
  webpChunk('ICCP', 'wide colours'),
  webpChunk('VP8 ', 'picture'),
  webpChunk('EXIF', exif),
  webpChunk('XMP ', PLACE),
)
const webp = bytes('RIFF', [webpBody.length, 0, 0, 0], [...webpBody])

const letters = (file: Uint8Array | null) => String.fromCharCode(...(file ?? []))

describe('a photo without its private data', () => {
  it.each([
    ['JPEG', jpeg, String.fromCharCode(...scan)],
    ['PNG', png, 'picture'],
    ['WebP', webp, 'picture'],
  ])('%s keeps picture, colours and the way up, and nothing else', (_, file, picture) => {
    const clean = withoutPrivateData(file)
    expect(letters(clean)).toContain(picture)
    expect(letters(clean)).toContain('wide colours')
    expect(letters(clean)).toContain(
      letters(bytes('MM\0*', long(8), short(1), [1, 0x12, 0, 3], long(1), short(6))),
    )
    expect(letters(clean)).not.toContain(PLACE)
    expect(letters(clean)).not.toContain('ABC')
    expect(withoutPrivateData(clean!)).toEqual(clean)
  })

  it('is refused when it is no whole picture', () => {
    for (const file of [
      bytes('just words'),
      bytes(''),
      jpeg.slice(0, 60),
      png.slice(0, 60),
      webp.slice(0, 40),
    ]) {
      expect(withoutPrivateData(file)).toBeNull()
    }
  })
})

it('a GIF loses its comments and keeps its pictures', () => {
  const bytes = (hex: string) => Buffer.from(hex.replaceAll(' ', ''), 'hex')
  const head = Buffer.concat([Buffer.from('GIF89a'), bytes('0100 0100 80 00 00  000000 ffffff')])
  const loop = Buffer.concat([bytes('21ff0b'), Buffer.from('NETSCAPE2.0'), bytes('03 01 0000 00')])
  const comment = Buffer.concat([bytes('21fe 05'), Buffer.from('7.12N'), bytes('00')])
  const picture = bytes('2c 0000 0000 0100 0100 00  02 02 4401 00')
  const end = bytes('3b')
  const clean = withoutPrivateData(Buffer.concat([head, loop, comment, picture, end]))
  expect(Buffer.from(clean!)).toEqual(Buffer.concat([head, loop, picture, end]))
})
