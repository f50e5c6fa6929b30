import { expect, test } from 'vitest'
import { boxOf } from './picture'

test.each([
  [1, ['0,0 1280×620']],
  [2, ['0,0 640×620', '640,0 640×620']],
  [3, ['0,0 640×310', '640,0 640×310', '0,310 640×310']],
])('%i people fill the picture', (tiles, boxes) => {
  const drawn = boxes.map((_, place) => {
    const { x, y, width, height } = boxOf(place, tiles)
    return `${x},${y} ${width}×${height}`
  })
  expect(drawn).toEqual(boxes)
})
