/*
 * Checks what reopened accepts of a stored journey and which trail nextTrail then offers, using
 * snapshots from the real engine.
 */
import { expect, test } from 'vitest'
import { TavroHillsEngine } from './engine'
import { newJourney, nextTrail, reopened } from './saved'

/**
 * Overwriting the phase of a fresh snapshot gives a won or lost run without playing one.
 */
const run = (level: number, phase: 'playing' | 'won' | 'over') => ({
  ...TavroHillsEngine.snapshot(TavroHillsEngine.create(level)),
  phase,
})

// Each row holds a name, the stored value, the highest trail and the next one. The lost run shows
// that these two may differ.
test.each([
  ['a run goes on where it was', { run: run(3, 'playing'), highest: 2 }, 3, 3],
  ['a win opens the next trail', { run: run(3, 'won'), highest: 3 }, 4, 4],
  ['the last trail stays the last', { run: run(9, 'won'), highest: 9 }, 9, 9],
  ['a lost run keeps its trail', { run: run(2, 'over'), highest: 5 }, 5, 2],
  ['a damaged run counts as none', { run: { ...run(3, 'playing'), score: -1 }, highest: 4 }, 4, 0],
  ['nothing that can be read', 'trail 9', 0, 0],
])('%s', (_, saved, highest, trail) => {
  const journey = reopened(saved)
  expect(journey.highest).toBe(highest)
  expect(nextTrail(journey)).toBe(trail)
})

test('choices are kept, unknown ones are not', () => {
  const chosen = { hero: 'Tola', quality: 'high', cameraStyle: 'classic' }
  expect(reopened(chosen)).toMatchObject(chosen)
  // A highest trail of 12 lies beyond the last, 9, so it is dropped like the rest and a new
  // journey remains.
  expect(reopened({ hero: 'Zed', quality: 'ultra', cameraStyle: 1, highest: 12 })).toEqual(newJourney())
})
