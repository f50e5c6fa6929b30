import { expect, test } from 'vitest'
import { clipWithoutNotes } from './private-clip'

const box = (name: string, ...inside: (string | Buffer)[]) => {
  const body = Buffer.concat(
    inside.map((part) => (typeof part === 'string' ? Buffer.from(part, 'latin1') : part)),
  )
  const size = Buffer.alloc(4)
  size.writeUInt32BE(body.length + 8)
  return Buffer.concat([size, Buffer.from(name), body])
}
const clean = async (...parts: Buffer[]) =>
  Buffer.from(
    await (await clipWithoutNotes(new Blob(parts as BlobPart[], { type: 'video/mp4' }))).arrayBuffer(),
  )

/** How a box with the notes of picture programs begins. */
const XMP = Buffer.from('be7acfcb97a942e89c71999491e3afac', 'hex').toString('latin1')

test('a clip loses the place where it was filmed and nothing else', async () => {
  const clip = (notes: (name: string, text: string) => Buffer) => [
    box('ftyp', 'isom'),
    box('mdat', 'udta the film itself'),
    box(
      'moov',
      box('mvhd', 'length'),
      notes('meta', 'iPhone +7.12'),
      box('trak', notes('udta', 'Ada'), box('mdia', 'x')),
    ),
    notes('uuid', `${XMP}<exif:GPSLatitude>`),
    box('free', 'end'),
  ]
  const blank = (_: string, text: string) => box('free', '\0'.repeat(text.length))
  expect(await clean(...clip(box))).toEqual(Buffer.concat(clip(blank)))
})

test.each([
  ['no clip', Buffer.from('only words, and no film at all')],
  [
    'a box longer than its file',
    Buffer.concat([box('ftyp', 'x'), Buffer.from('\0\0\xff\xffmoov\0\0\xff\xffudta', 'latin1')]),
  ],
  ['an empty file', Buffer.alloc(0)],
])('%s comes back as it was', async (_, bytes) => {
  expect(await clean(bytes)).toEqual(bytes)
})
