import type { Quality } from '../adventures/stage'
import { type SavedRun, TavroHillsEngine } from './engine'
import type { Hero } from './runner'
import type { View } from './scene'

/** What a member has reached and chosen. */
export interface Journey {
  run: SavedRun | null
  /** The furthest trail that is open, from 0. */
  highest: number
  hero: Hero
  quality: Quality
  cameraStyle: View
}

const LAST = TavroHillsEngine.count - 1

export const newJourney = (): Journey => ({
  run: null,
  highest: 0,
  hero: 'Akin',
  quality: 'auto',
  cameraStyle: 'cinematic',
})

/** A win opens the next trail. */
export const furthest = (highest: number, { level, phase }: Pick<SavedRun, 'level' | 'phase'>) =>
  Math.min(LAST, Math.max(highest, phase === 'won' ? level + 1 : level))

/** The trail that comes next for whoever opens the games again. */
export const nextTrail = ({ run }: Journey) =>
  run ? Math.min(LAST, run.phase === 'won' ? run.level + 1 : run.level) : 0

/** What can be used of a journey that this browser has kept. */
export function reopened(saved: unknown): Journey {
  const journey = newJourney()
  const { run, highest, hero, quality, cameraStyle } = (saved ?? {}) as Partial<Journey>
  if (Number.isInteger(highest) && highest! >= 0 && highest! <= LAST) journey.highest = highest!
  if (TavroHillsEngine.validSave(run)) {
    journey.run = run
    journey.highest = furthest(journey.highest, run)
  }
  if (hero === 'Tola') journey.hero = hero
  if (quality === 'balanced' || quality === 'high') journey.quality = quality
  if (cameraStyle === 'classic') journey.cameraStyle = cameraStyle
  return journey
}
