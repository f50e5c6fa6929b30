import { expect, it } from 'vitest'
import type { Report } from '../core/state'
import { endOf, filterWord, groupReports } from './rules'

const report = (target: string, reason: string, details = ''): Report => ({
  target_type: 'reply',
  target_id: target,
  reason,
  details,
  created_at: '2027-01-01T10:00:00Z',
})

it('puts the reports about one thing together, with every reason once', () => {
  const groups = groupReports([
    report('a', 'spam', 'Again and again'),
    report('b', 'insult'),
    report('a', 'threat', '  '),
    report('a', 'spam', 'I know him'),
  ])
  expect(groups.map((group) => [group.key, [...group.reasons], group.notes])).toEqual([
    [
      'reply:a',
      [
        ['spam', 2],
        ['threat', 1],
      ],
      ['Again and again', 'I know him'],
    ],
    ['reply:b', [['insult', 1]], []],
  ])
})

it.each([
  ['  Useless   FELLOW ', 'useless fellow'],
  ["idiot's", "idiot's"],
  ['a', null],
  ['a'.repeat(41), null],
  ['olódo', null],
  ['catch 22', null],
])('the filter keeps %j as %j', (typed, kept) => expect(filterWord(typed)).toBe(kept))

it('ends a suspension to the millisecond, or never', () => {
  expect(endOf('24', 0)).toBe('1970-01-02T00:00:00.000Z')
  expect(endOf('perm', 0)).toBeNull()
})
