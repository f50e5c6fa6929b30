import { expect, test } from 'vitest'
import { postWith } from '../../../tests/support/post-row.ts'
import { isCurrent, messageOf, newMessage, postOf } from './rules'

const NOW = Date.parse('2026-12-10T12:00:00Z')

test.each([
  ['[Home & Abroad] Visit: 2026-12 · A talk', 'visit', '2026-12 · A talk', true],
  ['[Home & Abroad] Visit: 2026-11 · A talk', 'visit', '2026-11 · A talk', false],
  ['[Home & Abroad] Visit: soon', 'visit', 'soon', true],
  ['[Home & Abroad] Story: Part 1: The hill', 'story', 'Part 1: The hill', true],
  ['[Home & Abroad] story: The hill', undefined, undefined, undefined],
  ['[Home & Abroad] Skill share: Baking', undefined, undefined, undefined],
])('the message board reads %s', (title, kind, headline, current) => {
  const message = messageOf(postWith({ title, body: '' }))
  expect([message?.kind, message?.headline]).toEqual([kind, headline])
  if (message) expect(isCurrent(message, NOW)).toBe(current)
})

const answers = { ...newMessage(), details: ' Bring chairs. ' }
test.each([
  [
    'meet',
    { topic: 'Farming', time: '2026-12-27T18:00' },
    '[Home & Abroad] Gathering: Farming',
    [
      'Gathering suggestion (not yet confirmed)',
      'Topic: Farming',
      'Proposed time: 2026-12-27 at 18:00 (Nigeria time)',
      '',
      'Bring chairs.',
      '',
      'An approved host must confirm the time before this goes live.',
    ],
  ],
  [
    'school',
    { school: 'Hill School' },
    '[Home & Abroad] School: Hill School · Offer a career talk',
    ['School: Hill School', 'Connection: Offer a career talk', '', 'Bring chairs.'],
  ],
] as const)('a message about %s becomes a post', (kind, more, title, lines) => {
  expect(postOf(kind, { ...answers, ...more }, NOW)).toEqual({ title, body: lines.join('\n') })
})

test.each(['2026-11', 'March', ''])('nobody comes home in %j', (month) => {
  expect(postOf('visit', { ...answers, month }, NOW)).toMatch(/^Choose a month/)
})
