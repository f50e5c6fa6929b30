import { expect, test } from 'vitest'
import { quickToStart } from './quick-start'

const text = (word: string) => [...word].map((letter) => letter.charCodeAt(0))
const long = (n: number) => [n >>> 24, n >>> 16, n >>> 8, n].map((byte) => byte & 0xff)
const fileOf = (bytes: number[]) => new Blob([new Uint8Array(bytes)])
const bytesOf = async (file: Blob) => [...new Uint8Array(await file.arrayBuffer())]

/** An element of a WebM clip, with a length of one byte. */
const element = (id: number[], ...inside: number[][]) => {
  const content = inside.flat()
  return [...id, 0x80 + content.length, ...content]
}
const endless = Array(7).fill(0xff)
const frame = (track: number, time: number, isWhole: boolean) =>
  element([0xa3], [0x80 + track, time >> 8, time & 255, isWhole ? 0x80 : 0])
/** A stretch of the film, as browsers write it: with its time, and without its length. */
const stretch = (time: number, ...frames: number[][]) => [
  ...[0x1f, 0x43, 0xb6, 0x75, 0x01, ...endless],
  ...element([0xe7], [time >> 8, time & 255]),
  ...frames.flat(),
]
const sound = element([0xae], element([0xd7], [1]))
const picture = [...element([0xd7], [2]), ...element([0xe0])]
const noLength = element([0x44, 0x89], Array(8).fill(0))
const webm = (about: number[], ...film: number[][]) => [
  ...element([0x1a, 0x45, 0xdf, 0xa3]),
  ...[0x18, 0x53, 0x80, 0x67, 0x01, ...endless],
  ...element([0x15, 0x49, 0xa9, 0x66], about),
  ...element([0x16, 0x54, 0xae, 0x6b], sound, element([0xae], picture)),
  ...film.flat(),
]

test.each([
  ['nothing', []],
  ['none', noLength],
])(
  'a clip that a browser has recorded, which says %s of its length, gets what it lacks',
  async (_, about) => {
    const film = [
      stretch(0, frame(1, 0, false), frame(2, 0, true)),
      // Nobody can begin at a frame that builds on another, or needs a place so soon after the last.
      stretch(1000, frame(2, 0, true)),
      stretch(4000, frame(2, 0, false)),
      stretch(5000, frame(1, 0, false), frame(2, 20, true), frame(2, 967, false)),
    ]
    const clip = await quickToStart(fileOf(webm(about, ...film)))
    const made = await bytesOf(clip)
    const length = [...new Uint8Array(new Float64Array([6000]).buffer)].toReversed()
    expect(made.join()).toContain([0x44, 0x89, 0x88, ...length].join())
    expect(made.join()).toContain([0x23, 0xe3, 0x83, 0x84, 0x01, 0xfc, 0xa0, 0x55, ...picture].join())
    expect(made.slice(-film.flat().length)).toEqual(film.flat())

    // Each place names the time, and for sound and picture the stretch, counted from inside the whole.
    const inside = 5 + 12
    const starts = made.flatMap((_, at) =>
      made.slice(at, at + 5).join() === film[0]!.slice(0, 5).join() ? [at] : [],
    )
    const long4 = (id: number, inside: number[]) => [id, ...long(0x10000000 + inside.length), ...inside]
    const place = (time: number, start: number) => [
      ...long4(0xb3, long(time)),
      ...[1, 2].flatMap((track) =>
        long4(0xb7, [...long4(0xf7, [track]), ...long4(0xf1, long(start - inside))]),
      ),
    ]
    expect(starts).toHaveLength(4)
    const places = [place(0, starts[0]!), place(5020, starts[3]!)].flatMap((one) => long4(0xbb, one))
    expect(made.join()).toContain(
      [0x1c, 0x53, 0xbb, 0x6b, ...long(0x10000000 + places.length), ...places].join(),
    )
    // It is said once.
    expect(await quickToStart(clip)).toBe(clip)
  },
)

test('one whose places are written down stays as it is', async () => {
  const clip = webm([], stretch(0, frame(2, 0, true)))
  clip.splice(9, 8, 0x80 + clip.length - 17)
  expect(await bytesOf(await quickToStart(fileOf(clip)))).toEqual(clip)
})

const box = (name: string, ...inside: number[][]) => {
  const content = inside.flat()
  return [...long(8 + content.length), ...text(name), ...content]
}
const empty = (length: number) => Array(length).fill(0)

test('the pieces of an MP4 clip are listed before the first, and its head knows how long they are', async () => {
  const headOf = (ms: number, ticks: number) => [
    ...box('ftyp'),
    ...box(
      'moov',
      box('mvhd', empty(12), long(1000), long(ms)),
      box(
        'trak',
        box('tkhd', empty(12), long(7), empty(4), long(ms)),
        box('mdia', box('mdhd', empty(12), long(500), long(ticks))),
      ),
    ),
  ]
  const piece = (time: number, bytes: number, header: number[], run: number[]) => [
    ...box(
      'moof',
      box('mfhd'),
      box('traf', box('tfhd', header), box('tfdt', empty(4), long(time)), box('trun', run)),
    ),
    ...box('mdat', empty(bytes)),
  ]
  const pieces = [
    // Frames that are all alike, then some that say how long they show, and how many bytes they have.
    piece(0, 30, [...long(0x20008), ...long(7), ...long(40)], [...long(1), ...long(10), ...long(99)]),
    piece(400, 50, [...long(0), ...long(7)], [0x305, 2, 99, 99, 60, 25, 40, 25].flatMap(long)),
  ]
  const list = box(
    'sidx',
    [...empty(4), ...long(7), ...long(500), ...long(0), ...long(0), 0, 0, 0, 2],
    ...pieces.map((one, n) => [...long(one.length), ...long(n ? 100 : 400), 0x90, 0, 0, 0]),
  )
  const made = await quickToStart(fileOf([...headOf(200, 100), ...pieces.flat()]))
  expect(await bytesOf(made)).toEqual([...headOf(1000, 500), ...list, ...pieces.flat()])
  expect(await quickToStart(made)).toBe(made)
  const whole = [...headOf(200, 100), ...box('mdat', empty(9))]
  expect(await bytesOf(await quickToStart(fileOf(whole)))).toEqual(whole)
})
