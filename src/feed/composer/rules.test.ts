import { beforeAll, expect, test, vi } from 'vitest'
import { splitPlace } from '../place'
import { clipProblem, clipType, placeLines, postProblem } from './rules'

beforeAll(() => vi.stubGlobal('window', {}))

const MB = 1024 * 1024
const type = 'Choose an MP4, WebM or MOV video.'
const size = 'Choose a video up to 50 MB.'

test.each([
  ['as long as allowed', { name: 'a.mp4', type: 'video/mp4', size: 50 * MB }, 0, null],
  ['one byte more', { name: 'a.mp4', type: 'video/mp4', size: 50 * MB + 1 }, 0, size],
  ['empty', { name: 'a.mp4', type: 'video/mp4', size: 0 }, 0, size],
  ['named by an old phone', { name: 'CLIP.MOV', type: '', size: 9 }, 3, null],
  ['recorded', { name: 'a.webm', type: 'video/webm;codecs=vp8,opus', size: 9 }, 0, null],
  ['no MP4 in spite of its name', { name: 'a.mp4', type: 'video/quicktime', size: 9 }, 0, type],
  ['of another kind', { name: 'a.avi', type: 'video/x-msvideo', size: 9 }, 0, type],
  ['without an ending', { name: 'mp4', type: 'image/png', size: 9 }, 0, type],
  ['the fifth', { name: 'a.mp4', type: 'video/mp4', size: 9 }, 4, 'Add up to 4 photos and videos together.'],
])('a clip that is %s', (_, file, chosen, problem) => {
  expect(clipProblem(file, chosen)).toBe(problem)
})

test('a clip without a type gets that of its name', () => {
  expect(clipType({ name: 'CLIP.MOV', type: '' })).toBe('video/quicktime')
})

test.each([
  ['x'.repeat(5000), 4, null],
  ['x'.repeat(5001), 0, 'Your details and location together must be under 5,000 characters.'],
  ['x', 5, 'Add up to 4 photos and videos together.'],
  ['', 1, null],
  ['', 0, 'Add some details, a photo or a video.'],
])('a post needs something in it, and not too much', (body, media, problem) => {
  expect(postProblem(body, media)).toBe(problem)
})

const nowhere = { street: '', area: '', town: '', state: '', point: null }
const point = { latitude: 9.1, longitude: -7.4, accuracy: 30 }

test.each([
  [
    { street: ' Market Road ', area: 'Soriba', town: 'Arkelo', state: 'Ondo' },
    'Market Road, Soriba, Arkelo, Ondo, Nigeria',
  ],
  [{ state: 'Ondo', town: '  ' }, 'Ondo, Nigeria'],
  [{ point }, 'Selected map location'],
  [{ town: 'Arkelo', state: 'Ondo', point }, 'Arkelo, Ondo, Nigeria'],
])('a post shows the place that its author gave', (given, place) => {
  const found = splitPlace(`Good morning${placeLines({ ...nowhere, ...given })}`)
  expect(found).toMatchObject({ body: 'Good morning', place })
  if ('point' in given) expect(found.point).toBe('9.100000,-7.400000')
})

test('a place needs its state', () => {
  expect(placeLines({ ...nowhere, town: '  ' })).toBe('')
  expect(() => placeLines({ ...nowhere, town: 'Arkelo', point })).toThrow(
    'Choose the state for your location',
  )
})
