import type { Database } from '../../core/database.types'
import type { MemberId } from '../../core/state'
import { DAY, daysAfter, ms } from '../../lib/time'

/** How many characters each text may have, as the database allows: a test holds both together. */
export const LONGEST = { title: 120, description: 2000, rules: 2000 }
/** The table that keeps them. */
export const KEPT_IN = 'challenges'

type Tables = Database['public']['Tables']
export type Challenge = Tables['challenges']['Row']
export type Entry = Tables['challenge_entries']['Row']
export type Award = Pick<Tables['challenge_awards']['Row'], 'challenge_id' | 'user_id' | 'place' | 'points'>
export interface Result {
  entry_id: string
  votes: number
  rank: number
}

export const TYPES: Record<string, string> = {
  photo: 'Photo',
  text: 'Text',
  video: 'Short video link',
  poll: 'Poll answer',
}

type Phase = keyof typeof PHASES
export const PHASES = {
  scheduled: 'Coming up',
  open: 'Open now',
  closed: 'Closed · winners coming soon',
  finished: 'Finished',
}

export function phaseOf({ opens_at, closes_at, winners_confirmed_at }: Challenge, now = Date.now()): Phase {
  if (now < ms(opens_at)) return 'scheduled'
  if (now < ms(closes_at)) return 'open'
  return winners_confirmed_at ? 'finished' : 'closed'
}

/** For three days after its close the last challenge still stands on the home page. */
export const AFTERGLOW = 3 * DAY

/** The open challenge, or else the one that closed last and not long ago. */
export function currentOf(list: readonly Challenge[], now = Date.now()): Challenge | undefined {
  return (
    list.find((one) => phaseOf(one, now) === 'open') ??
    list
      .filter((one) => ms(one.closes_at) <= now && now - ms(one.closes_at) < AFTERGLOW)
      .sort((a, b) => ms(b.closes_at) - ms(a.closes_at))[0]
  )
}

/** What the place opens with: this week's challenge, or the latest that has begun. */
export const firstOf = (list: readonly Challenge[], now = Date.now()) =>
  currentOf(list, now) ?? list.find((one) => phaseOf(one, now) !== 'scheduled')

const MEDALS = ['', '🥇', '🥈', '🥉']
export const medal = (place: number) => MEDALS[place] ?? ''
export const placeWord = (place: number) => ['', '1st', '2nd', '3rd'][place] ?? ''

export const winnersOf = (challenge: string, awards: readonly Award[]) =>
  awards.filter((one) => one.challenge_id === challenge && one.place > 0).sort((a, b) => a.place - b.place)

/** What the member sees of the entries: by rank once there are results, else in the order in which they came. */
export function shownEntries(
  entries: readonly Entry[],
  results: readonly Result[] | null,
  me: MemberId | null,
  isModerator: boolean,
): Entry[] {
  const ranks = new Map(results?.map((one) => [one.entry_id, one.rank]))
  const rank = (entry: Entry) => ranks.get(entry.id) ?? Number.MAX_SAFE_INTEGER
  return entries
    .filter((one) => one.status === 'visible' || one.author_id === me || isModerator)
    .sort((a, b) => rank(a) - rank(b))
}

/** Each answer of a poll with its count and its share in whole percent. */
export function pollShares(
  options: readonly string[],
  counts: readonly { choice: number; answers: number }[],
) {
  const all = counts.reduce((sum, one) => sum + one.answers, 0)
  return options.map((text, choice) => {
    const count = counts.find((one) => one.choice === choice)?.answers ?? 0
    return { text, count, percent: all ? Math.round((100 * count) / all) : 0 }
  })
}

/** What a link's button calls the site: "tiktok" for www.tiktok.com. */
export function siteOf(url: string): string {
  const labels = url.match(/^https:\/\/([a-z0-9-]+(?:\.[a-z0-9-]+)+)/i)?.[1]?.split('.') ?? []
  return labels[labels.length > 2 ? 1 : 0]?.toLowerCase() ?? 'video'
}

/** The Monday after this day; on a Monday the one a week later. */
export function nextMonday(today: string): string {
  const weekday = new Date(`${today}T12:00:00Z`).getUTCDay()
  return daysAfter(today, (8 - weekday) % 7 || 7)
}

/** A countdown's numbers: seconds only in the last day, days only while there are any. */
export function leftUntil(until: number, now = Date.now()): [number: string, unit: string][] {
  const seconds = Math.max(0, Math.floor((until - now) / 1000))
  const two = (n: number) => String(n).padStart(2, '0')
  const days = Math.floor(seconds / 86_400)
  const hours = [String(Math.floor(seconds / 3600) % 24), 'h'] as [string, string]
  const minutes = [two(Math.floor(seconds / 60) % 60), 'm'] as [string, string]
  return days ? [[String(days), 'd'], hours, minutes] : [hours, minutes, [two(seconds % 60), 's']]
}
