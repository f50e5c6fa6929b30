import { expect, test } from 'vitest'
import { postWith } from '../../../tests/support/post-row.ts'
import { sourceOf } from '../source'
import { entryOf, excerptOf } from './rules'

test.each([
  ['[Community Voice] Need: Water', 'Area: Kuve\nTopic: Water\n\nPlease', 'Kuve', 'Please'],
  ['[Community Voice] Need: Water', 'Area: Mars\r\nTopic: Water\r\n\r\nPlease', 'Not stated', 'Please'],
  ['[Community Voice] Need: Water', 'x'.repeat(481), 'Not stated', `${'x'.repeat(420)}…`],
  ['[Community Voice] Need: ', 'Area: Kuve', undefined, undefined],
  ['[Community Voice] need: Water', 'Area: Kuve', undefined, undefined],
])('the board of needs reads %s', (title, body, area, excerpt) => {
  const entry = entryOf(postWith({ title, body }))
  expect([entry?.area, entry ? excerptOf(entry) : undefined]).toEqual([area, excerpt])
})

test.each([
  ['https://arkelo.example/a', 'https://arkelo.example/a'],
  ['http://arkelo.example/', ''],
  ['https://ada@arkelo.example/', ''],
  ['javascript:alert(1)', ''],
])('a notice leads to %s: %j', (source, link) => {
  expect(sourceOf(source)).toBe(link)
})
