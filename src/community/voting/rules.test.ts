import { expect, test } from 'vitest'
import { explain, type Poll, shareOf, votesOf, withMore } from './rules.ts'

const polls = (...ids: string[]) => ids.map((id) => ({ id }) as Poll)

test('shares are rounded each for itself, and nobody divides by no votes', () => {
  expect([shareOf(2, 3), shareOf(1, 3), shareOf(0, 0)]).toEqual([67, 33, 0])
  expect([0, 1, 2].map((total) => votesOf({ total } as Poll))).toEqual(['0 votes', '1 vote', '2 votes'])
})

test('the next page brings only what is not held yet', () => {
  expect(withMore(polls('a', 'b'), polls('b', 'c'))).toEqual(polls('a', 'b', 'c'))
})

const GENERAL = 'Could not complete that. Check your connection and try again.'
test.each([
  ['You have already voted in this poll.', 'You have already voted in this poll.'],
  ['you have already voted', GENERAL],
  ['You lack rights: permission denied for table', GENERAL],
  ['duplicate key value violates unique constraint', GENERAL],
])('"%s" reads as "%s"', (message, shown) => {
  expect(explain({ message })).toBe(shown)
})
