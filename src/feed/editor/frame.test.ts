import { expect, it } from 'vitest'
import { canSelect, frameOf, isWholeClip, UNCUT } from './frame'

const story = { ...UNCUT, shape: 0.5625 }

it.each([
  ['a square photo as a story', 3000, 3000, story, 'photo', 1600, 900, 1600],
  ['a photo turned once', 1600, 1200, { ...UNCUT, turn: 90 }, 'photo', 1600, 1200, 1600],
  ['a small photo is not blown up', 300, 200, UNCUT, 'photo', 1600, 300, 200],
  ['a wide clip', 1920, 1080, UNCUT, 'video', 1280, 1280, 720],
  ['a clip of odd size gets even sides', 641, 361, UNCUT, 'video', 1280, 642, 362],
  ['a zoomed clip', 1280, 720, { ...UNCUT, zoom: 3 }, 'video', 1280, 426, 240],
] as const)('%s', (_, width, height, cut, kind, longest, outWidth, outHeight) => {
  expect(frameOf({ width, height }, cut, kind, longest).output).toEqual({
    width: outWidth,
    height: outHeight,
  })
})

it('cuts from the middle, and moves as far as the picture goes', () => {
  const at = (x: number, y: number, zoom = 1) =>
    frameOf({ width: 3000, height: 3000 }, { ...story, x, y, zoom }, 'photo', 1600).crop
  expect(at(0.5, 0.5)).toEqual({ left: 437.5, top: 0, width: 1125, height: 2000 })
  expect(at(0, 1, 2)).toEqual({ left: 0, top: 1000, width: 562.5, height: 1000 })
  expect(at(1, 0)).toMatchObject({ left: 875, top: 0 })
})

it('takes a selection inside the clip', () => {
  expect(canSelect({ start: 1, end: 5.04 }, 5)).toBe(true)
  for (const [start, end] of [
    [0, 0],
    [3, 2],
    [-1, 2],
    [0, 5.1],
    [0, Number.NaN],
  ] as const) {
    expect(canSelect({ start, end }, 5)).toBe(false)
  }
  expect(isWholeClip({ start: 0, end: 5.1 }, 5.04)).toBe(true)
  expect(isWholeClip({ start: 0.1, end: 5 }, 5)).toBe(false)
})
