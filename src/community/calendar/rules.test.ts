import { expect, test } from 'vitest'
import {
  calendarFile,
  countdown,
  fileName,
  fromField,
  isOn,
  isPast,
  koboOf,
  listed,
  nearest,
  ownTime,
  problemWith,
  type TownEvent,
  timeText,
  toField,
  typedFrom,
} from './rules'

const at = (time: string) => Date.parse(time)
const event = (more: Partial<TownEvent> = {}): TownEvent => ({
  id: 'e1',
  kind: 'festival',
  title: 'Arkelo Day',
  startsAt: at('2026-12-12T09:00Z'),
  endsAt: null,
  place: '',
  details: '',
  isPublished: true,
  createdBy: null,
  createdAt: '2026-12-01T00:00:00Z',
  price: 0,
  ...more,
})

test.each([
  ['2026-12-11T09:00Z', '1 day, 0 hrs, 0 mins, 00 secs'],
  ['2026-12-11T09:00:01Z', '0 days, 23 hrs, 59 mins, 59 secs'],
  ['2026-12-12T09:00Z', '● Happening now'],
  ['2026-12-12T12:00Z', '● Happening now'],
  ['2026-12-12T12:00:01Z', 'This has passed'],
])('at %s the countdown reads %s', (now, text) => {
  const left = countdown(event(), at(now))
  expect(typeof left === 'string' ? left : left.map((box) => box.join(' ')).join(', ')).toBe(text)
  expect([isOn(event(), at(now)), isPast(event(), at(now))]).toEqual([
    text.startsWith('●'),
    text.endsWith('passed'),
  ])
})

test('times are the town’s, and the member’s own clock is shown where it differs', () => {
  expect(timeText(event({ endsAt: at('2026-12-12T14:00Z') }))).toBe(
    'Sat, 12 Dec 2026, 10:00 – 15:00 (Arkelo time)',
  )
  expect(timeText(event({ endsAt: at('2026-12-12T23:30Z') }))).toContain('– Sun, 13 Dec 2026, 0:30')
  expect(ownTime(event(), 'America/New_York')).toMatch(/^Your time: Sat,? 12 Dec, 0?4:00$/)
  // The same clock under another name.
  expect(ownTime(event(), 'Europe/Paris')).toBe('')
  expect(toField(fromField('2026-12-12T00:30'))).toBe('2026-12-12T00:30')
})

test('lists hold what is published, the past latest first', () => {
  const [old, older, next, draft] = [
    event({ id: 'old', startsAt: at('2026-02-01') }),
    event({ id: 'older', startsAt: at('2026-01-01') }),
    event({ id: 'next', kind: 'party' }),
    event({ id: 'draft', isPublished: false }),
  ]
  const ids = (list: string, pastSince = 0) =>
    listed([older, old, next, draft], list, pastSince, at('2026-06-01')).map((one) => one.id)
  expect([ids('past'), ids('upcoming'), ids('other'), ids('festival')]).toEqual([
    ['old', 'older'],
    ['next'],
    ['next'],
    [],
  ])
  // A link has led to it, and others that lie between have not been read.
  expect(ids('past', at('2026-02-01'))).toEqual(['older', 'old'])
})

test('where not all fit, the next events are shown, and of the past what is missing', () => {
  const day = (id: string) => event({ id, startsAt: at(`2026-06-${id}`), endsAt: null })
  const all = ['01', '02', '03', '11', '12', '13'].map(day)
  const ids = (most: number) => nearest(all, most, at('2026-06-10')).map((one) => one.id)
  expect([ids(2), ids(5), ids(9)]).toEqual([
    ['11', '12'],
    ['02', '03', '11', '12', '13'],
    ['01', '02', '03', '11', '12', '13'],
  ])
})

test('the calendar file holds UTC times and escaped texts', () => {
  const file = calendarFile(
    event({ title: 'Food; music', place: 'Town hall, Soriba', details: 'Come early\r\nBring a chair' }),
    { domain: 'arkelo.example', origin: 'https://arkelo.example' },
    at('2026-12-01T08:00:00.123Z'),
  )
  expect(file.split('\r\n').slice(4, 11)).toEqual([
    'UID:e1@arkelo.example',
    'DTSTAMP:20261201T080000Z',
    'DTSTART:20261212T090000Z',
    'DTEND:20261212T120000Z',
    'SUMMARY:Food\\; music',
    'LOCATION:Town hall\\, Soriba\\, Arkelo',
    'DESCRIPTION:Come early\\nBring a chair\\n\\nhttps://arkelo.example/#event-e1',
  ])
})

test.each([
  ['Arkelo Day: Homecoming!', 'Arkelo-Day-Homecoming.ics'],
  ['Ọdún Festival', 'd-n-Festival.ics'],
  ['Ọ̀', '.ics'],
])('%s is saved as %s', (title, name) => expect(fileName(event({ title }))).toBe(name))

test.each([
  ['Quiz', '2027-05-01T18:00', '', undefined],
  [' Q ', '2027-05-01T18:00', '', 'title'],
  ['Quiz', '', '', 'starts'],
  ['Quiz', '0027-05-01T18:00', '', 'starts'],
  ['Quiz', '202712-05-01T18:00', '', 'starts'],
  ['Quiz', '2027-05-01T18:00', '2027-05-01T17:59', 'ends'],
  ['Quiz', '2027-05-01T18:00', '20271-05-01T20:00', 'ends'],
])('"%s" from %s to "%s" is wrong in: %s', (title, starts, ends, field) => {
  expect(problemWith({ ...typedFrom(undefined), title, starts, ends })?.field).toBe(field)
})

test('prices are whole kobo and never negative', () => {
  expect(['1500', '-50', 'x', ''].map(koboOf)).toEqual([150_000, 0, 0, 0])
})
