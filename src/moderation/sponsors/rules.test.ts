import { expect, test } from 'vitest'
import { isService, notesFor, OFFERS } from './offers'
import {
  type Asked,
  chooseBanner,
  type Enquiry,
  fullLink,
  initials,
  problemWithEnquiry,
  problemWithSpot,
  type Sponsor,
  type Spot,
  spotFor,
  standing,
  waLink,
} from './rules'

const spot = (more: Partial<Sponsor> = {}) =>
  ({
    id: 'a',
    placement: 'banner',
    starts_on: '2026-03-10',
    ends_on: '2026-03-12',
    paused: false,
    ...more,
  }) as Sponsor

test.each([
  ['2026-03-09', {}, 'scheduled'],
  ['2026-03-10', {}, 'live'],
  ['2026-03-12', {}, 'live'],
  ['2026-03-13', {}, 'ended'],
  ['2026-03-11', { paused: true }, 'paused'],
] as const)('on %s a spot of three days (%o) is %s', (today, more, is) => {
  expect(standing(spot(more), today)).toBe(is)
})

test('a page keeps its banner while it runs, and then chooses among the others', () => {
  const running = [spot(), spot({ id: 'b' }), spot({ id: 'list', placement: 'sidebar' })]
  expect(chooseBanner(running, 'b')).toBe('b')
  expect([0, 0.49, 0.5, 0.99].map((luck) => chooseBanner(running, 'gone', () => luck))).toEqual([
    'a',
    'a',
    'b',
    'b',
  ])
  expect(chooseBanner(running.slice(2), 'b')).toBeNull()
})

test('an enquiry for four weeks runs 28 days by the calendar, from today when its day has passed', () => {
  const asked = { weeks: 4, preferred_start: '2026-03-01' } as Enquiry
  // The clocks of Europe change on 29 March.
  expect(spotFor(asked, '2026-03-10')).toMatchObject({ starts_on: '2026-03-10', ends_on: '2026-04-06' })
  expect(spotFor(asked, '2026-02-10')).toMatchObject({ starts_on: '2026-03-01', ends_on: '2026-03-28' })
})

test.each([
  ['name', { name: 'A' }],
  ['link_url', { link_url: 'https://shop example' }],
  ['ends_on', { ends_on: '' }],
  ['ends_on', { ends_on: '2026-03-09' }],
  [undefined, { ends_on: '2026-03-10' }],
])('a spot is refused at %s for %o', (field, more) => {
  expect(problemWithSpot({ ...(spot({ name: 'Ferun Phones', link_url: '' }) as Spot), ...more })?.field).toBe(
    field,
  )
})

test.each([
  ['phone', { phone: '0803 CALL ME' }],
  ['email', { email: 'ada@shop' }],
  ['link_url', { link_url: 'https://my shop' }],
  ['preferred_start', { preferred_start: '' }],
  [undefined, {}],
])('an enquiry is refused at %s for %o', (field, more) => {
  const asked: Asked = {
    business: 'Bakery',
    contact_name: 'Ada',
    phone: '0803 123 4567',
    email: '',
    preferred_start: '2026-03-10',
    link_url: '',
    tagline: '',
    notes: '',
  }
  expect(problemWithEnquiry({ ...asked, ...more })?.field).toBe(field)
})

test('addresses, numbers and names as members write them', () => {
  expect(['shop.example', 'HTTP://shop.example', ' '].map(fullLink)).toEqual([
    'https://shop.example',
    'HTTP://shop.example',
    '',
  ])
  expect(['0803 123 4567', '+44 7700 900123', '080312345'].map(waLink)).toEqual([
    'https://wa.me/2348031234567',
    'https://wa.me/447700900123',
    'https://wa.me/23480312345',
  ])
  expect(waLink('1234567')).toBe('')
  expect(['Ọja', 'ferun phones & more'].map(initials)).toEqual(['Ọ', 'FP'])
})

test('the chosen package travels at the head of the notes', () => {
  const notes = (id: string) => notesFor(OFFERS.find((offer) => offer.id === id)!, 'x'.repeat(400))
  expect(notes('advert-week')).toBe(
    `[TavroBusiness:advert:advert-week] Weekly advert | ₦3,000 · 7 days\n${'x'.repeat(300)}`,
  )
  expect(['advert-week', 'advert-campaign'].map((id) => isService({ notes: notes(id) }))).toEqual([
    false,
    true,
  ])
})
