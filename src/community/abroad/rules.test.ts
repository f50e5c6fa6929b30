import { expect, test } from 'vitest'
import { postWith } from '../../../tests/support/post-row.ts'
import { isCurrent, messageOf, newMessage, postOf } from './board-rules'
import { type Circle, withNews } from './rules'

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

test('news of a group join what the page has, in order', () => {
  const said = (id: string, body = id) => ({ id, body, created_at: `2026-12-10T12:00:0${id}` })
  const group = (...messages: object[]) =>
    ({ messages, people: [{ display_name: 'Ada O.', side: 'arkelo' }], known: {} }) as unknown as Circle
  const had = group(said('2'), said('3'))
  const now = group(said('2'), said('3'), said('4'))
  const { people: _, ...news } = group(said('5'), said('1', 'from long ago'), said('3', 'removed'))
  const { messages, people } = withNews(had, now, news)
  expect(messages.map(({ body }) => body)).toEqual(['2', 'removed', '4', '5'])
  expect(people).toEqual(had.people)
})
