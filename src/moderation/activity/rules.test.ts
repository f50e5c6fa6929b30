import { expect, test } from 'vitest'
import { type Activity, actors, comparedWith, daysOf, found, isNamed, linesOf } from './rules'

test('days begin at the device’s own midnight, also where clocks change', () => {
  const { days, before } = daysOf(7, new Date(2026, 2, 31, 15))
  expect(days.map((day) => [day.getDate(), day.getHours()])).toEqual(
    [25, 26, 27, 28, 29, 30, 31].map((date) => [date, 0]),
  )
  expect([before.getDate(), before.getHours()]).toEqual([18, 0])
})

test.each([
  [[3, 5], 7, '−2 vs last week'],
  [[5, 3], 30, '+2 vs previous 30 days'],
  [[4, 4], 7, 'Same as last week'],
] as const)('%o in %i days reads "%s"', (counts, period, words) => {
  expect(comparedWith([...counts], period)).toBe(words)
})

test('of thirty days five are named', () => {
  const named = Array.from({ length: 30 }, (_, day) => day).filter((day) => isNamed(day, 30))
  expect(named).toEqual([0, 7, 14, 21, 29])
})

const activity: Activity = {
  counts: {},
  days: [],
  people: [],
  discussed: [],
  categories: {},
  names: { a: 'Ada O.', b: 'Bola A.' },
  posts: { p: ['Market day', 'discussion'], q: ['Rain', 'discussion'] },
  events: [
    { kind: 'comments', at: 9, by: 'a', post: 'p', status: 'held', text: 'x'.repeat(141) },
    { kind: 'likes', at: 8, by: 'b', times: 5, posts: ['p', 'q', 'gone'] },
    { kind: 'chat', at: 7, by: 'a', times: 1 },
    {
      kind: 'reports',
      at: 6,
      by: 'a',
      type: 'member',
      target: 'b',
      reason: 'sexual_content',
      resolved: false,
    },
    { kind: 'mods', at: 5, by: 'b', action: 'suspended', target: 'a', text: 'Insults' },
    { kind: 'mods', at: 4, action: 'held a post by', target: 'a' },
    { kind: 'mods', at: 3, action: 'held a comment by', target: 'a' },
  ],
}
const lines = linesOf(activity, () => 'Daily Update')

test('lines say what happened', () => {
  expect(lines.map(({ text }) => text)).toEqual([
    `ada o. replied to market day waiting for approval “${'x'.repeat(140)}...”`,
    'bola a. liked 5 posts: market day, rain, a post and 2 more',
    'ada o. sent 1 chat message that day',
    'ada o. reported bola a. for sexual content open',
    'bola a. suspended ada o. insults',
    'automatic held a post by ada o.',
    'automatic held a comment by ada o.',
  ])
})

test('the search looks through what is shown, within the chosen kind', () => {
  expect(found(lines, 'all', ' MARKET ')).toHaveLength(2)
  expect(found(lines, 'mods', 'ada')).toHaveLength(3)
  expect(found(lines, 'chat', 'market')).toEqual([])
  expect(actors(activity.events)).toEqual([
    ['auto', 2],
    ['b', 1],
  ])
})
