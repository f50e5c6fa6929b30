import { expect, test } from 'vitest'
import type { Thread } from '../core/state'
import * as abroad from './abroad/rules'
import * as network from './professional/rules'
import * as talent from './talent/rules'
import * as voice from './voice/rules'

const NOW = Date.parse('2026-12-10T12:00:00Z')
const post = ({ title, body }: { title: string; body: string }) =>
  ({
    id: '1',
    authorId: 'ada',
    createdAt: NOW,
    status: 'visible',
    images: [],
    title,
    body,
  }) as unknown as Thread

test.each([
  ['[Home & Abroad] Visit: 2026-12 · A talk', 'visit', '2026-12 · A talk', true],
  ['[Home & Abroad] Visit: 2026-11 · A talk', 'visit', '2026-11 · A talk', false],
  ['[Home & Abroad] Visit: soon', 'visit', 'soon', true],
  ['[Home & Abroad] Story: Part 1: The hill', 'story', 'Part 1: The hill', true],
  ['[Home & Abroad] story: The hill', undefined, undefined, undefined],
  ['[Home & Abroad] Skill share: Baking', undefined, undefined, undefined],
])('the message board reads %s', (title, kind, headline, current) => {
  const message = abroad.messageOf(post({ title, body: '' }))
  expect([message?.kind, message?.headline]).toEqual([kind, headline])
  if (message) expect(abroad.isCurrent(message, NOW)).toBe(current)
})

const answers = { ...abroad.newMessage(), details: ' Bring chairs. ' }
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
  expect(abroad.postOf(kind, { ...answers, ...more }, NOW)).toEqual({ title, body: lines.join('\n') })
})

test.each(['2026-11', 'March', ''])('nobody comes home in %j', (month) => {
  expect(abroad.postOf('visit', { ...answers, month }, NOW)).toMatch(/^Choose a month/)
})

test('a showcase reads back as it was written, and in any case as something', () => {
  const written = {
    ...{ headline: 'I sing', category: 'Dance', place: 'Abroad', offer: 'I can teach this skill' },
    details: 'Loudly.\n\nTalent: none',
  }
  expect(talent.showcaseOf(post(talent.postOf(written)))).toMatchObject({
    ...{ headline: 'I sing', category: 'Dance', place: 'Abroad', offer: 'I can teach this skill' },
    description: 'Loudly.',
  })
  const bare = { title: '[Arkelo Talent] I sing', body: 'Talent: Flying\nHigh' }
  expect(talent.showcaseOf(post(bare))).toMatchObject({
    ...{ category: 'Other talent', place: 'Not stated', offer: 'Show my work', description: 'High' },
  })
  for (const title of ['[Arkelo Talent] ', '[arkelo talent] I sing'])
    expect(talent.showcaseOf(post({ title, body: '' }))).toBeNull()
})

test('the network knows everybody once, by the newest introduction that counts', () => {
  const introduce = (more: object) => post(network.postOf({ ...network.NEW, intro: 'Hi', ...more }))
  const posts = [
    introduce({ profession: 'Wizard' }),
    introduce({ profession: 'Lawyer', location: ' Kuve ', intro: 'One\nAbout me:\nTwo' }),
    introduce({ profession: 'Doctor' }),
  ]
  const people = network.newestOfEach(posts.flatMap((one) => network.introductionOf(one) ?? []))
  expect(people).toEqual([
    expect.objectContaining({ profession: 'Lawyer', location: 'Kuve', experience: '', about: 'One' }),
  ])
})

test.each([
  ['[Community Voice] Need: Water', 'Area: Kuve\nTopic: Water\n\nPlease', 'Kuve', 'Please'],
  ['[Community Voice] Need: Water', 'Area: Mars\r\nTopic: Water\r\n\r\nPlease', 'Not stated', 'Please'],
  ['[Community Voice] Need: Water', 'x'.repeat(481), 'Not stated', `${'x'.repeat(420)}…`],
  ['[Community Voice] Need: ', 'Area: Kuve', undefined, undefined],
  ['[Community Voice] need: Water', 'Area: Kuve', undefined, undefined],
])('the board of needs reads %s', (title, body, area, excerpt) => {
  const entry = voice.entryOf(post({ title, body }))
  expect([entry?.area, entry ? voice.excerptOf(entry) : undefined]).toEqual([area, excerpt])
})

test.each([
  ['https://arkelo.example/a', 'https://arkelo.example/a'],
  ['http://arkelo.example/', ''],
  ['https://ada@arkelo.example/', ''],
  ['javascript:alert(1)', ''],
])('a notice leads to %s: %j', (source, link) => {
  expect(voice.sourceOf(source)).toBe(link)
})
