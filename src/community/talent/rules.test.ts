import { expect, test } from 'vitest'
import { postWith } from '../../../tests/support/post-row.ts'
import { postOf, showcaseOf } from './rules'

test('a showcase reads back as it was written, and in any case as something', () => {
  const written = {
    headline: 'I sing',
    category: 'Dance',
    place: 'Abroad',
    offer: 'I can teach this skill',
    details: 'Loudly.\n\nTalent: none',
  }
  expect(showcaseOf(postWith(postOf(written)))).toMatchObject({
    headline: 'I sing',
    category: 'Dance',
    place: 'Abroad',
    offer: 'I can teach this skill',
    description: 'Loudly.',
  })
  const bare = { title: '[Arkelo Talent] I sing', body: 'Talent: Flying\nHigh' }
  expect(showcaseOf(postWith(bare))).toMatchObject({
    category: 'Other talent',
    place: 'Not stated',
    offer: 'Show my work',
    description: 'High',
  })
  for (const title of ['[Arkelo Talent] ', '[arkelo talent] I sing'])
    expect(showcaseOf(postWith({ title, body: '' }))).toBeNull()
})
