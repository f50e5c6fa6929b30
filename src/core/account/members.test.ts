// @vitest-environment node
import { expect, it, vi } from 'vitest'

vi.stubGlobal('document', {
  querySelectorAll: () => [],
  addEventListener() {},
  createTreeWalker: () => ({}),
  createComment: () => ({}),
})

it('copies a member on one line, with nothing that a spreadsheet would run', async () => {
  const { spreadsheet } = await import('./members')
  const row = {
    fullName: '=HYPERLINK("http://x")\tObi\nEze',
    displayName: 'Ada O.',
    phone: '+2348031234567',
    ageGroup: '34',
    area: '@home',
    interests: ['Sports', 'Education'],
    joinedAt: Date.UTC(2026, 11, 5),
  }
  expect(spreadsheet([row]).split('\n')[1]!.split('\t')).toEqual([
    `'=HYPERLINK("http://x") Obi Eze`,
    'Ada O.',
    "'+2348031234567",
    '34',
    "'@home",
    'Sports, Education',
    '2026-12-05',
  ])
})
