import { expect, it } from 'vitest'
import {
  extendStroke,
  hasEffects,
  linesOf,
  NO_EFFECTS,
  pointOnFrame,
  type Stroke,
  withStroke,
} from './effects'
import { brightnessWash } from './paint'

it('forgets the first stroke for the 41st, and skips points that lie together', () => {
  let strokes: Stroke[] = []
  for (let i = 0; i <= 40; i++) strokes = withStroke(strokes, `${i}`, { x: 0.5, y: 0.5 })
  expect([strokes.length, strokes[0]!.colour, strokes.at(-1)!.colour]).toEqual([40, '1', '40'])

  const stroke = strokes.at(-1)!
  extendStroke(stroke, { x: 0.501, y: 0.501 })
  extendStroke(stroke, { x: 0.503, y: 0.5 })
  expect(stroke.points).toHaveLength(2)
  for (let i = 0; i < 2000; i++) extendStroke(stroke, { x: i % 2, y: 0 })
  expect(stroke.points).toHaveLength(1000)
})

it('counts only what can be seen as an effect', () => {
  expect(hasEffects({ ...NO_EFFECTS, caption: '   ', colour: '#f04444', size: 0.13 })).toBe(false)
  expect(hasEffects({ ...NO_EFFECTS, flipped: true })).toBe(true)
})

it('finds the finger on a frame that is shown with bars beside it', () => {
  const box = { left: 10, top: 20, width: 400, height: 200 }
  const frame = { width: 900, height: 900 }
  expect(pointOnFrame({ x: 210, y: 70 }, box, frame)).toEqual({ x: 0.5, y: 0.25 })
  expect(pointOnFrame({ x: 60, y: 500 }, box, frame)).toEqual({ x: 0, y: 1 })
})

it('breaks a caption between words', () => {
  const lines = linesOf('  Ọjà Ferun at   first-light-over-the-hills today ', 12, (line) => line.length)
  expect(lines).toEqual(['Ọjà Ferun at', 'first-light-over-the-hills', 'today'])
})

it('darkens with grey and brightens with white', () => {
  expect(brightnessWash(0.5)).toEqual({ blend: 'multiply', colour: 'rgb(128, 128, 128)', opacity: 1 })
  expect(brightnessWash(1)).toBeNull()
  expect(brightnessWash(1.5)).toEqual({ blend: 'screen', colour: '#fff', opacity: 0.325 })
})
