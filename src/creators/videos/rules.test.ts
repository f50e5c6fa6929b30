import { expect, test } from 'vitest'
import {
  captionOf,
  endingOf,
  enterChallenge,
  hashtagsOf,
  lengthOf,
  problemWithFile,
  problemWithFilm,
  shortCount,
  titleOf,
  travelled,
} from './rules'

test.each([
  [999, '999'],
  [1000, '1k'],
  [12_345, '12.3k'],
  [999_950, '1000k'],
  [1_000_000, '1M'],
  [15_500_000, '15.5M'],
  [undefined, '0'],
])('%s reads %s', (n, words) => expect(shortCount(n)).toBe(words))

test('a caption holds title and description', () => {
  expect(captionOf(' Market ', ' Yams\nand fish ')).toBe('Market\n\nYams\nand fish')
  expect(captionOf('Market', ' ')).toBe('Market')
  expect([titleOf('Market\n\nYams'), titleOf('')]).toEqual(['Market', 'Untitled video'])
})

test('hashtags are found however they are typed', () => {
  expect(hashtagsOf('#Dance, fun  #Arkelo ##x')).toEqual(['dance', 'fun', 'arkelo', '#x'])
  expect(hashtagsOf('a '.repeat(20))).toHaveLength(15)
})

test.each([
  ['beside the member’s own', { tags: 'fun #Market', challenge: '' }, 'Dance', 'dance fun #Market', 'dance'],
  ['and goes with the next video', { tags: 'dance fun', challenge: 'dance' }, undefined, 'fun', ''],
  ['for that of another', { tags: 'dance fun', challenge: 'dance' }, 'food', 'food fun', 'food'],
  ['once, where the member had typed it', { tags: '#Dance, fun', challenge: '' }, 'dance', '#Dance, fun', ''],
])('a challenge puts its hashtag %s', (_, typed, hashtag, tags, challenge) =>
  expect(enterChallenge(typed, hashtag)).toEqual({ tags, challenge }),
)

test.each([
  ['My.Video.MOV', 'mov'],
  ['clip', 'clip'],
  ['holiday.', 'mp4'],
])('%s ends in %s', (name, ending) => expect(endingOf(name)).toBe(ending))

test('a film has a length, a picture and a limit', () => {
  expect(problemWithFilm({ duration: 1200.4, width: 720 })).toBeUndefined()
  expect(problemWithFilm({ duration: 1201, width: 720 })).toContain('This video is 1201 seconds.')
  expect(problemWithFilm({ duration: Number.POSITIVE_INFINITY, width: 720 })).toContain('duration')
  expect(problemWithFilm({ duration: 3, width: 0 })).toContain('not supported')
  const file = (size: number) => ({ type: 'video/mp4', size }) as Blob
  expect([problemWithFile(file(524_288_000)), problemWithFile(file(524_288_001))]).toEqual([
    undefined,
    'This file is larger than 500 MB. Choose a smaller video.',
  ])
})

test('times and transfers are told in round figures', () => {
  expect([lengthOf(75), lengthOf(3600), lengthOf(Number.NaN)]).toEqual(['1:15', '60:00', '0:00'])
  expect(travelled(0.4, 200 * 1024 * 1024, 160)).toBe('40% · 80.0 / 200.0 MB · 0.50 MB/s · about 4 min left')
  expect(travelled(0, 1024 * 1024, 0)).toBe('0% · 0.0 / 1.0 MB')
})
