import { expect, test } from 'vitest'
import { mayVisit, toVisits, withVisit } from './rules'

const at = (time: string) => Date.parse(time)
const visits = (last: string, count: number) => ({ ...withVisit(null, at(last)), count })

test.each([
  ['on the first day of December in the town', '2026-11-30T23:00Z', null, true],
  ['an hour before it', '2026-11-30T22:59Z', null, false],
  ['on 1 February', '2027-01-31T23:00Z', null, false],
  ['nineteen minutes after a visit', '2026-12-24T12:19Z', visits('2026-12-24T12:00Z', 1), false],
  ['twenty minutes after it', '2026-12-24T12:20Z', visits('2026-12-24T12:00Z', 1), true],
  ['a fourth time on one day', '2026-12-24T22:00Z', visits('2026-12-24T12:00Z', 3), false],
  ['on the next day', '2026-12-24T23:00Z', visits('2026-12-24T12:00Z', 3), true],
])('Santa comes by himself %s', (_, now, before, comes) => {
  expect(mayVisit(before, at(now))).toBe(comes)
})

test('visits are counted by the day, and a damaged record counts as none', () => {
  const before = visits('2026-12-24T12:00Z', 2)
  expect(withVisit(before, at('2026-12-24T13:00Z')).count).toBe(3)
  expect(withVisit(before, at('2026-12-25T13:00Z')).count).toBe(1)
  expect([toVisits('x'), toVisits({ day: '2026-12-24' }), toVisits(before)]).toEqual([null, null, before])
})
