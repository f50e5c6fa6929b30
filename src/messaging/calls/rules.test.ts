import { expect, test } from 'vitest'
import { type LogRow, outcomeOf, timeOfCall } from './rules'

test.each<[string, Partial<LogRow>]>([
  ['Answered', { answered: true }],
  ['Answered · 0:00', { answered: true, duration_secs: 0 }],
  ['Answered · 1:15', { answered: true, duration_secs: 75 }],
  ['Declined', { outcome: 'declined' }],
  ['You declined', { outcome: 'you declined', direction: 'in' }],
  ['No answer', {}],
  ['Missed', { direction: 'in' }],
])('the log says "%s"', (words, row) => {
  const plain = { answered: false, duration_secs: null, outcome: 'missed', direction: 'out' } as LogRow
  expect(outcomeOf({ ...plain, ...row })).toBe(words)
})

test.each([
  ['Just now', '2027-03-03T12:00:10', '2027-03-03T12:00:00'],
  ['20m ago', '2027-03-02T23:50:00', '2027-03-03T00:10:00'],
  ['Yesterday', '2027-03-02T22:00:00', '2027-03-03T01:30:00'],
  ['1 Mar', '2027-03-01T23:00:00', '2027-03-03T05:00:00'],
])('a call was "%s"', (words, time, now) => {
  expect(timeOfCall(Date.parse(time), Date.parse(now)).replace('Mar 1', '1 Mar')).toBe(words)
})
