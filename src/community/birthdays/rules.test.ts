import { expect, test } from 'vitest'
import { changed, daysIn, fitting, isWhole, nextMidnight, nextShoutOut, shoutOuts } from './rules'

const at = (time: string) => Date.parse(time)

test.each([
  ['2027-03-04T22:59:59Z', '2027-03-04T23:00:00.000Z', '2027-03-05T05:00:00.000Z'],
  ['2027-03-04T23:00:00Z', '2027-03-05T23:00:00.000Z', '2027-03-05T05:00:00.000Z'],
  ['2027-03-04T04:00:00Z', '2027-03-04T23:00:00.000Z', '2027-03-04T05:00:00.000Z'],
])('after %s the town’s midnight and six o’clock come', (now, midnight, six) => {
  const next = [nextMidnight(at(now)), nextShoutOut(at(now))]
  expect(next.map((time) => new Date(time).toISOString())).toEqual([midnight, six])
})

test('a shout-out needs its words and belongs to its day', () => {
  const row = (message: string, celebrated_on = '2027-03-05') => ({
    user_id: 'a',
    display_name: 'Ada O.',
    message,
    celebrated_on,
  })
  const today = { day: '2027-03-05', rows: [row(''), row('Many years!'), row('Late', '2027-03-04')] }
  expect(shoutOuts(today, at('2027-03-05T22:59Z')).map(({ message }) => message)).toEqual(['Many years!'])
  expect(shoutOuts(today, at('2027-03-05T23:00Z'))).toEqual([])
})

test('February offers 29 days, and a day that is not there is no longer chosen', () => {
  expect(['', '2', '4'].map(daysIn)).toEqual([31, 29, 30])
  expect(fitting({ day: '31', month: '4', enabled: true }).day).toBe('')
  expect(fitting({ day: '29', month: '2', enabled: true }).day).toBe('29')
})

test.each([
  ['5', '3', true, true],
  ['5', '3', false, true],
  ['', '', false, true],
  ['', '', true, false],
  ['5', '', false, false],
  ['', '3', true, false],
])('day "%s" and month "%s", shared: %s, is whole: %s', (day, month, enabled, whole) => {
  expect(isWhole({ day, month, enabled })).toBe(whole)
})

test('what another device has saved meanwhile stays, unless it was changed here', () => {
  const read = { day: '4', month: '3', enabled: false }
  const shared = { ...read, enabled: true }
  const moved = { ...read, day: '5' }
  expect(changed(read, moved, shared)).toEqual({ ...moved, enabled: true })
  expect(changed(read, shared, moved)).toEqual({ ...moved, enabled: true })
  expect(changed(read, shared, { day: '', month: '', enabled: false })).toEqual(shared)
})
