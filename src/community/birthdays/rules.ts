import { DAY, HOUR, lagosDay } from '../../lib/time'

export interface Birthday {
  user_id: string
  display_name: string
  /** Empty until the shout-out comes at six in the morning. */
  message: string
  celebrated_on: string
}

/** The list of one day; it says nothing about any other. */
export interface Today {
  day: string
  rows: Birthday[]
}

export const shoutOuts = ({ day, rows }: Today, now = Date.now()) =>
  day === lagosDay(now) ? rows.filter((row) => row.message && row.celebrated_on === day) : []

/** The town's clock is an hour ahead of UTC all year: its next midnight, and its next six o'clock. */
export const nextMidnight = (now: number) => next(23 * HOUR, now)
export const nextShoutOut = (now: number) => next(5 * HOUR, now)

const next = (time: number, now: number) => (Math.floor((now - time) / DAY) + 1) * DAY + time

export const MONTHS = [
  ...['January', 'February', 'March', 'April', 'May', 'June', 'July'],
  ...['August', 'September', 'October', 'November', 'December'],
]

/** How many days a month can have; 31 before one is chosen. */
export const daysIn = (month: string) =>
  month ? new Date(Date.UTC(2024, Number(month), 0)).getUTCDate() : 31

export interface Chosen {
  day: string
  month: string
  enabled: boolean
}

/** A day that the month does not have is no longer chosen. */
export const fitting = (chosen: Chosen): Chosen =>
  Number(chosen.day) > daysIn(chosen.month) ? { ...chosen, day: '' } : chosen

/** Both, or neither while nothing is shared. */
export const isWhole = ({ day, month, enabled }: Chosen) =>
  Boolean(day) === Boolean(month) && (Boolean(day) || !enabled)

/** What was changed since it was read, and the rest as it is `now`: another device may have saved meanwhile. */
export function changed(read: Chosen, chosen: Chosen, now: Chosen): Chosen {
  const isNewDate = chosen.day !== read.day || chosen.month !== read.month
  const { day, month } = isNewDate ? chosen : now
  const all = { day, month, enabled: chosen.enabled === read.enabled ? now.enabled : chosen.enabled }
  return isWhole(all) ? all : chosen
}
