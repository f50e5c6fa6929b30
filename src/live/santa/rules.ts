import { lagosDay, MINUTE } from '../../lib/time'

/** When he last came by himself in this browser, and how often on that day. */
interface Visits {
  /** The town's calendar day. */
  day: string
  last: number
  count: number
}

export const PAUSE = 20 * MINUTE
const MOST_A_DAY = 3

export const isSeason = (now: number) => ['12', '01'].includes(lagosDay(now).slice(5, 7))

/** He comes by himself at most three times a day, and not soon again. */
export const mayVisit = (visits: Visits | null, now: number) =>
  isSeason(now) &&
  (!visits || (now - visits.last >= PAUSE && (visits.day !== lagosDay(now) || visits.count < MOST_A_DAY)))

export function withVisit(visits: Visits | null, now: number): Visits {
  const day = lagosDay(now)
  return { day, last: now, count: visits?.day === day ? visits.count + 1 : 1 }
}

/** Anything else that lies under the key counts as nothing. */
export function toVisits(kept: unknown): Visits | null {
  const visits = kept as Visits | null
  return typeof visits?.day === 'string' && Number.isFinite(visits.last) && Number.isFinite(visits.count)
    ? visits
    : null
}
