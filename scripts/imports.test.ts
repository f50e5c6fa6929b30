import { expect, test } from 'vitest'
import { mayImport } from './imports.ts'

test.each([
  ['feed/card.ts', 'core/state.ts', true],
  ['feed/card.ts', 'feed/media/frames.ts', true],
  ['core/state.ts', 'lib/time.ts', true],
  ['feed/card.ts', 'games/games.ts', false],
  ['core/state.ts', 'feed/card.ts', false],
  ['lib/time.ts', 'ui/draw.ts', false],
  ['feed/card.ts', '../platform/text.ts', false],
])('%s may import %s: %s', (file, target, allowed) => {
  expect(mayImport(file, target)).toBe(allowed)
})
