import type { Quality } from '../adventures/stage'
import { DIFFICULTIES, type DifficultyId, type Save, valid } from './mission'
import type { Hero } from './people'
import { COUNT, clamp } from './trail'

/** What a member has reached and chosen. */
export interface Journey {
  run: Save | null
  /** The furthest mission that is open, from 0. */
  highest: number
  quality: Quality
  difficulty: DifficultyId
  hero: Hero
  sound: boolean
  blood: boolean
  campaignComplete: boolean
}

const LAST = COUNT - 1

export const newJourney = (): Journey => ({
  run: null,
  highest: 0,
  quality: 'auto',
  difficulty: 'normal',
  hero: 'Akin',
  sound: true,
  blood: true,
  campaignComplete: false,
})

/** What can be used of a journey that this browser has kept. */
export function reopened(saved: unknown): Journey {
  const journey = newJourney()
  const kept = (saved ?? {}) as Partial<Journey>
  if (Number.isInteger(kept.highest)) journey.highest = clamp(kept.highest!, 0, LAST)
  if (valid(kept.run)) {
    journey.run = kept.run
    journey.highest = Math.max(journey.highest, kept.run.highest)
  }
  if (kept.quality === 'balanced' || kept.quality === 'high') journey.quality = kept.quality
  if (Object.hasOwn(DIFFICULTIES, kept.difficulty ?? '')) journey.difficulty = kept.difficulty!
  if (kept.hero === 'Tola') journey.hero = kept.hero
  journey.sound = kept.sound !== false
  journey.blood = kept.blood !== false
  const { run } = journey
  journey.campaignComplete = kept.campaignComplete === true || (run?.chapter === LAST && run.progress === 3)
  return journey
}

/** The mission that comes next for whoever opens the game. */
export const nextMission = ({ run }: Journey) =>
  run ? Math.min(LAST, run.chapter + (run.progress === 3 ? 1 : 0)) : 0

/** The saved run, when a start of this mission goes on with it. */
export function goesOn({ run, difficulty }: Journey, chapter: number): Save | null {
  const fits = run?.chapter === chapter && run.difficulty === difficulty && run.lives > 0 && run.progress < 3
  return fits ? run : null
}

/** The saved run that a start of this mission would replace, when workers were rescued in it. */
export const atStake = (journey: Journey, chapter: number): Save | null => {
  const { run } = journey
  const isUnfinished = run !== null && run.lives > 0 && run.progress > 0 && run.progress < 3
  return isUnfinished && !goesOn(journey, chapter) ? run : null
}

export const isDone = ({ highest, campaignComplete }: Journey, chapter: number) =>
  chapter < highest || (chapter === LAST && campaignComplete)
