import { expect, test } from 'vitest'
import { canPlay, clipWithoutNotes } from './private-clip'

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

test.each([
  ['whole', [box('ftyp', 'x'), box('mdat', 'film'), box('moov', 'index')], true],
  ['cut off in the film', [box('ftyp', 'x'), box('mdat', 'a long film').subarray(0, 12)], false],
  ['cut off in its index', [box('mdat', 'film'), box('moov', 'index').subarray(0, 10)], false],
  ['a WebM clip, which has none', [Buffer.from('1a45dfa380' + '18538067ff' + '1f43b67580', 'hex')], true],
  [
    'a WebM clip as Firefox films it, with lengths of eight bytes',
    [
      Buffer.from(`1a45dfa3010000000000001f${'00'.repeat(31)}`, 'hex'),
      Buffer.from('1853806701ffffffffffffff' + '1f43b67501ffffffffffffff', 'hex'),
    ],
    true,
  ],
  [
    'a WebM clip cut off before its film',
    [Buffer.from('1a45dfa380' + '18538067ff' + '1549a96680', 'hex')],
    false,
  ],
  ['only words', [Buffer.from('only words, and no film')], false],
])('a clip that is %s', async (_, parts, plays) => {
  expect(await canPlay(new Blob(parts as BlobPart[]))).toBe(plays)
})

/** An element of a WebM file; without a length it goes on until the next of its kind. */
const element = (id: string, inside: Buffer | string, open = false) => {
  const body = Buffer.from(inside as string, 'latin1')
  const size = open ? Buffer.from([0xff]) : Buffer.from([0x40 | (body.length >> 8), body.length & 0xff])
  return Buffer.concat([Buffer.from(id, 'hex'), size, body])
}

test.each([false, true])(
  'a WebM clip loses its tags, title and date (filmed in a browser: %s)',
  async (open) => {
    const clip = (note: (id: string, text: string) => Buffer) =>
      Buffer.concat([
        element('1a45dfa3', 'webm'),
        element(
          '18538067',
          Buffer.concat([
            element(
              '1549a966',
              Buffer.concat([element('2ad7b1', 'scale'), note('7ba9', 'Me'), note('4461', 'a new year')]),
            ),
            element('1f43b675', element('a3', '\x12\x54\xc3\x67 the film itself'), open),
            element('1f43b675', element('a3', 'x'.repeat(300)), open),
            note('1254c367', 'LOCATION +7.12+004.83/'),
            element('1c53bb6b', 'cues'),
          ]),
          open,
        ),
      ])
    const free = (id: string, text: string) => {
      const length = id.length / 2 + 2 + text.length
      const head = length < 9 ? [0xec, 0x80 + length - 2] : [0xec, 1, 0, 0, 0, 0, 0, 0, length - 9]
      return Buffer.concat([Buffer.from(head), Buffer.alloc(length - head.length)])
    }
    expect(await clean(clip(element))).toEqual(clip(free))
  },
)
