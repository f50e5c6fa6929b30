import { expect, test } from 'vitest'
import { quickToStart } from './quick-start'

const text = (word: string) => [...word].map((letter) => letter.charCodeAt(0))
const long = (n: number) => [n >>> 24, n >>> 16, n >>> 8, n].map((byte) => byte & 0xff)
const fileOf = (bytes: number[]) => new Blob([new Uint8Array(bytes)])
const bytesOf = async (file: Blob) => [...new Uint8Array(await file.arrayBuffer())]

/** An element of a WebM clip, with a length of one byte. */
const element = (id: number[], inside: number[]) => [...id, 0x80 + inside.length, ...inside]
const sound = element([0xae], element([0x83], [2]))
const picture = [...element([0x83], [1]), ...element([0xe0], [])]
const film = element([0x1f, 0x43, 0xb6, 0x75], [1, 2, 3])
const webm = (segment: number[]) => [
  ...element([0x1a, 0x45, 0xdf, 0xa3], []),
  ...segment,
  ...element([0x16, 0x54, 0xae, 0x6b], [...sound, ...element([0xae], picture)]),
  ...film,
]
const endless = [0x18, 0x53, 0x80, 0x67, 0x01, ...Array(7).fill(0xff)]

test('a clip that a browser has recorded says how long a frame shows', async () => {
  const made = await bytesOf(await quickToStart(fileOf(webm(endless))))
  const frameTime = [0x23, 0xe3, 0x83, 0x84, 0x01, 0xfc, 0xa0, 0x55]
  const said = [...frameTime, ...picture]
  expect(made.join()).toContain([...sound, 0xae, ...long(0x10000000 + said.length), ...said].join())
  expect(made.slice(-film.length)).toEqual(film)
  // It is said once.
  expect(await bytesOf(await quickToStart(fileOf(made)))).toHaveLength(made.length)
})

test('one whose places are written down stays as it is', async () => {
  const clip = webm([0x18, 0x53, 0x80, 0x67, 0xff - 0x50])
  expect(await bytesOf(await quickToStart(fileOf(clip)))).toEqual(clip)
})

const box = (name: string, ...inside: number[][]) => {
  const content = inside.flat()
  return [...long(8 + content.length), ...text(name), ...content]
}
const empty = (length: number) => Array(length).fill(0)

test('the pieces of an MP4 clip are listed before the first', async () => {
  const head = [
    ...box('ftyp'),
    ...box(
      'moov',
      box('mvhd'),
      box('trak', box('tkhd', empty(12), long(7)), box('mdia', box('mdhd', empty(12), long(1000)))),
    ),
  ]
  const piece = (time: number, bytes: number) => [
    ...box('moof', box('mfhd'), box('traf', box('tfhd'), box('tfdt', empty(4), long(time)))),
    ...box('mdat', empty(bytes)),
  ]
  const pieces = [piece(0, 30), piece(400, 50)]
  const list = box(
    'sidx',
    [...empty(4), ...long(7), ...long(1000), ...long(0), ...long(0), 0, 0, 0, 2],
    ...pieces.map((one) => [...long(one.length), ...long(400), 0x90, 0, 0, 0]),
  )
  const made = await quickToStart(fileOf([...head, ...pieces.flat()]))
  expect(await bytesOf(made)).toEqual([...head, ...list, ...pieces.flat()])
  expect(await bytesOf(await quickToStart(made))).toEqual(await bytesOf(made))
  const whole = [...head, ...box('mdat', empty(9))]
  expect(await bytesOf(await quickToStart(fileOf(whole)))).toEqual(whole)
})
