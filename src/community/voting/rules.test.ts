import { expect, test } from 'vitest'
import { type Poll, shareOf, votesOf, withMore } from './rules.ts'

const polls = (...ids: string[]) => ids.map((id) => ({ id }) as Poll)

test('shares are rounded each for itself, and nobody divides by no votes', () => {
  expect([shareOf(2, 3), shareOf(1, 3), shareOf(0, 0)]).toEqual([67, 33, 0])
  expect([0, 1, 2].map((total) => votesOf({ total } as Poll))).toEqual(['0 votes', '1 vote', '2 votes'])
})

test('the next page brings only what is not held yet', () => {
  expect(withMore(polls('a', 'b'), polls('b', 'c'))).toEqual(polls('a', 'b', 'c'))
})
