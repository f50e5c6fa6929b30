import { expect, it } from 'vitest'
import { spreadsheet } from './spreadsheet'

it('copies a member on one line, with nothing that a spreadsheet would run', () => {
  const row = {
    fullName: '=HYPERLINK("http://x")\tObi\nEze',
    displayName: '-2+3 O.',
    phone: '+2348031234567',
    ageGroup: '34',
    area: '@home',
    interests: ['Sports', 'Education'],
    joinedAt: Date.UTC(2026, 11, 5),
  }
  expect(spreadsheet([row]).split('\n')[1]!.split('\t')).toEqual([
    `'=HYPERLINK("http://x") Obi Eze`,
    "'-2+3 O.",
    '+2348031234567',
    '34',
    "'@home",
    'Sports, Education',
    '2026-12-05',
  ])
})
