import { expect, test } from 'vitest'
import { OPPORTUNITIES } from './records/all'
import {
  fromStaff,
  grouped,
  leftOut,
  matching,
  type Opportunity,
  type Status,
  statusOf,
  type Wanted,
} from './rules'

const one = (more: Partial<Opportunity> = {}): Opportunity => ({
  id: 'one',
  category: 'Jobs',
  name: 'Fish farm',
  agency: 'State',
  url: 'https://x.ng',
  source: 'https://x.ng',
  benefit: 'A place',
  who: 'Students',
  steps: 'Ask',
  note: 'Free',
  status: 'open',
  date: 'Now',
  checked: '2026-12-03',
  ...more,
})
const at = (time: string) => Date.parse(time)

test.each<[why: string, more: Partial<Opportunity>, now: string, status: Status]>([
  ['holds for 30 days after the check', {}, '2027-01-02T23:59:59+01:00', 'open'],
  ['then asks for a new one', {}, '2027-01-03T00:00:00+01:00', 'review'],
  [
    'counts from the first check without one of its own',
    { checked: undefined },
    '2026-12-12T00:00:00+01:00',
    'review',
  ],
  ['is open on its last day', { deadline: '2026-12-10' }, '2026-12-10T23:59:59+01:00', 'open'],
  [
    'closes when that day ends in the town',
    { deadline: '2026-12-10' },
    '2026-12-11T00:00:00+01:00',
    'closed',
  ],
  ['closes at its moment', { deadline: '2026-12-10T17:00:00+01:00' }, '2026-12-10T17:00:00+01:00', 'closed'],
  ['stays closed, however old its check', { status: 'closed' }, '2027-06-01T00:00:00+01:00', 'closed'],
  [
    'ignores days that are none',
    { deadline: 'soon', checked: 'lately' },
    '2027-06-01T00:00:00+01:00',
    'open',
  ],
])('a programme %s', (_, more, now, status) => {
  expect(statusOf(one(more), at(now))).toBe(status)
})

const anything: Wanted = { words: '', section: 'all', region: 'all', mode: 'all' }
const list = [
  one({ id: 'fish', category: 'Practical skills', region: 'ondo' }),
  one({ id: 'award', category: 'Student funding', benefit: 'A scholarship for Ọ̀wọ̀', status: 'rolling' }),
  one({ id: 'over', category: 'Digital skills', status: 'closed', region: 'national' }),
]
test.each<[Partial<Wanted>, string]>([
  [{ words: ' SCHOLAR ' }, 'award'],
  [{ words: 'owo' }, 'award'],
  [{ region: 'ondo' }, 'fish'],
  [{ region: 'national' }, 'award over'],
  [{ section: 'Skills' }, 'fish over'],
  [{ mode: 'current' }, 'fish award'],
  [{ mode: 'closed' }, 'over'],
  [{ mode: 'saved' }, 'over'],
])('%j finds %s', (wanted, ids) => {
  const found = matching(list, { ...anything, ...wanted }, ['over'], at('2026-12-04T12:00:00Z'))
  expect(found.map(({ id }) => id).join(' ')).toBe(ids)
})

test('who looks for open programmes hears of those that nobody has looked up of late', () => {
  const wanted: Wanted = { ...anything, mode: 'open' }
  const stale = [...list, one({ id: 'unsure', status: 'check' })]
  const [day, month] = [at('2026-12-04T12:00:00Z'), at('2027-01-04T12:00:00Z')]
  expect(leftOut(stale, wanted, [], day)).toEqual([])
  expect(leftOut(stale, wanted, [], month).map(({ id }) => id)).toEqual(['fish', 'award'])
  expect(leftOut(stale, anything, [], month)).toEqual([])
})

test('what staff publish stands with the others, and an unknown kind with the training providers', () => {
  const { id: _, date: __, ...row } = one({ category: 'Music', deadline: '2026-12-10' })
  const published = fromStaff({ ...row, id: 7 })
  expect(published).toMatchObject({ id: 'staff-7', date: 'Deadline: 2026-12-10' })
  expect(grouped([published])).toEqual([['Training providers', [published]]])
})

test('the directory’s own entries have ids of their own and lead to official pages', () => {
  expect(new Set(OPPORTUNITIES.map(({ id }) => id)).size).toBe(44)
  for (const { id, url, source, extraSource = source, date } of OPPORTUNITIES) {
    expect(date).toMatch(/^.{30,80}$/)
    expect(id).not.toMatch(/^staff-/)
    for (const address of [url, source, extraSource]) expect(new URL(address).protocol).toBe('https:')
  }
})
