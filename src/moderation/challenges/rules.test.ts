import { expect, test } from 'vitest'
import {
  type Challenge,
  currentOf,
  firstOf,
  leftUntil,
  nextMonday,
  phaseOf,
  pollShares,
  siteOf,
} from './rules'

const DAY = 864e5
const now = Date.parse('2027-03-03T12:00Z')
const challenge = (id: string, opens: number, closes: number, confirmed = false) =>
  ({
    id,
    opens_at: new Date(now + opens * DAY).toISOString(),
    closes_at: new Date(now + closes * DAY).toISOString(),
    winners_confirmed_at: confirmed ? new Date(now).toISOString() : null,
  }) as Challenge

test('a challenge passes its phases by the clock and by the confirmation', () => {
  expect(
    [challenge('a', 1, 8), challenge('a', -1, 6), challenge('a', -8, -1), challenge('a', -8, -1, true)].map(
      (one) => phaseOf(one, now),
    ),
  ).toEqual(['scheduled', 'open', 'closed', 'finished'])
})

test('home shows the open challenge, then for three days the last one; the place never opens with a coming one', () => {
  const coming = challenge('coming', 4, 11)
  const open = challenge('open', -2, 4)
  const last = challenge('last', -9, -2.9)
  const older = challenge('older', -16, -9.9, true)
  expect(currentOf([coming, open, last], now)?.id).toBe('open')
  expect(currentOf([coming, last, older], now)?.id).toBe('last')
  expect(currentOf([coming, older], now)).toBeUndefined()
  expect(firstOf([coming, older], now)?.id).toBe('older')
  expect(firstOf([coming], now)).toBeUndefined()
})

test('a countdown shows seconds only in its last day', () => {
  const text = (seconds: number) =>
    leftUntil(now + seconds * 1000, now)
      .flat()
      .join('')
  expect(text(2 * 86_400 + 5 * 3600 + 7 * 60)).toBe('2d5h07m')
  expect(text(5 * 3600 + 7 * 60 + 9)).toBe('5h07m09s')
  expect(text(-5)).toBe('0h00m00s')
})

test.each([
  ['2027-02-28', '2027-03-01'],
  ['2027-03-01', '2027-03-08'],
  ['2027-03-02', '2027-03-08'],
  ['2027-03-06', '2027-03-08'],
])('after %s the next Monday is %s', (today, monday) => expect(nextMonday(today)).toBe(monday))

test('a link says where it leads, a poll how it stands', () => {
  expect(
    ['https://www.tiktok.com/@a', 'https://youtu.be/x', 'https://instagram.com/p', 'https://localhost/x'].map(
      siteOf,
    ),
  ).toEqual(['tiktok', 'youtu', 'instagram', 'video'])
  expect(pollShares(['Yam', 'Rice'], [{ choice: 1, answers: 2 }])).toEqual([
    { text: 'Yam', count: 0, percent: 0 },
    { text: 'Rice', count: 2, percent: 100 },
  ])
  expect(pollShares(['Yam'], [])[0]!.percent).toBe(0)
})
