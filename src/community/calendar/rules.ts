import { naira } from '../../lib/money'
import { DAY, fmtDate, HOUR, lagosDay, MINUTE, SECOND } from '../../lib/time'

/** How many characters each text may have, as the database allows: a test holds both together. */
export const LONGEST = { title: 120, place: 160, details: 2000 }
/** The table that keeps them. */
export const KEPT_IN = 'town_events'

export interface TownEvent {
  id: string
  kind: string
  title: string
  startsAt: number
  /** Null when nobody has said: then it lasts three hours. */
  endsAt: number | null
  place: string
  details: string
  isPublished: boolean
  createdBy: string | null
  /** Written as the database does, to the microsecond. */
  createdAt: string
  /** In kobo; 0 is free. */
  price: number
}

export interface Kind {
  name: string
  icon: string
}

export const KINDS: Record<string, Kind> = {
  festival: { name: 'Festival', icon: '✦' },
  homecoming: { name: 'Homecoming', icon: '⌂' },
  meeting: { name: 'Town meeting', icon: '◎' },
  other: { name: 'Event', icon: '•' },
}

export const FROM = [
  ['arkelo', 'From Arkelo'],
  ['nigeria', 'From elsewhere in Nigeria'],
  ['abroad', 'From abroad'],
] as const

type Times = Pick<TownEvent, 'startsAt' | 'endsAt'>

export const endOf = ({ startsAt, endsAt }: Times) => endsAt ?? startsAt + 3 * HOUR
export const isPast = (event: Times, now = Date.now()) => endOf(event) < now
export const isOn = (event: Times, now = Date.now()) => event.startsAt <= now && !isPast(event, now)

/** What is left until it starts, in boxes, or words for what has begun. */
export function countdown(event: Times, now = Date.now()): string | [number: string, unit: string][] {
  if (isPast(event, now)) return 'This has passed'
  if (isOn(event, now)) return '● Happening now'
  const left = event.startsAt - now
  const days = Math.floor(left / DAY)
  return [
    [String(days), days === 1 ? 'day' : 'days'],
    [String(Math.floor(left / HOUR) % 24), 'hrs'],
    [String(Math.floor(left / MINUTE) % 60), 'mins'],
    [String(Math.floor(left / SECOND) % 60).padStart(2, '0'), 'secs'],
  ]
}

// ---- Which events a list shows

export const LISTS = [
  ['upcoming', 'All upcoming events'],
  ['festival', 'Festivals'],
  ['homecoming', 'Homecomings'],
  ['meeting', 'Town meetings'],
  ['other', 'Other events'],
  ['past', 'Past events'],
] as const

/**
 * `events` are in the order of their start; what is past comes latest first. One from before `pastSince`, to which a link
 * has led, stands above the others: between it and them some are missing.
 */
export function listed(events: TownEvent[], list: string, pastSince = 0, now = Date.now()): TownEvent[] {
  const published = events.filter((event) => event.isPublished && isPast(event, now) === (list === 'past'))
  const isOlder = ({ startsAt }: TownEvent) => startsAt < pastSince
  if (list === 'past') return published.reverse().sort((a, b) => Number(isOlder(b)) - Number(isOlder(a)))
  return list === 'upcoming' ? published : published.filter((event) => kindOf(event) === list)
}

/** As many of these as fit, in their order: what is over gives way first, and of that what has been over the longest. */
export function nearest<Event extends Times>(events: Event[], most: number, now = Date.now()): Event[] {
  const past = events.filter((event) => isPast(event, now))
  const coming = events.filter((event) => !isPast(event, now)).slice(0, most)
  const shown = new Set([...past.reverse().slice(0, most - coming.length), ...coming])
  return events.filter((event) => shown.has(event))
}

export const kindOf = ({ kind }: TownEvent) => (Object.hasOwn(KINDS, kind) ? kind : 'other')

// ---- Times: the town's clock is an hour ahead of UTC all year

/** On the town's clock, unless asked otherwise. */
const written = (time: number, options: Intl.DateTimeFormatOptions) =>
  fmtDate(time, { timeZone: 'Africa/Lagos', ...options }, 'en-GB')

const SHORT = { weekday: 'short', day: 'numeric', month: 'short' } as const
const CLOCK = { hour: 'numeric', minute: '2-digit' } as const

export const dayOf = (time: number) => written(time, { ...SHORT, year: 'numeric' })
const timeOf = (time: number) => written(time, CLOCK)

export const tileOf = (time: number) => ({
  month: written(time, { month: 'short' }),
  day: written(time, { day: 'numeric' }),
  weekday: written(time, { weekday: 'short' }),
})

/** "Sat, 12 Dec 2026, 10:00 – 14:00 (Arkelo time)". */
export function timeText({ startsAt, endsAt }: Times): string {
  const start = `${dayOf(startsAt)}, ${timeOf(startsAt)}`
  if (!endsAt) return `${start} (Arkelo time)`
  const end = lagosDay(endsAt) === lagosDay(startsAt) ? '' : `${dayOf(endsAt)}, `
  return `${start} – ${end}${timeOf(endsAt)} (Arkelo time)`
}

/** The start on the member's own clock; empty where that shows the same as the town's. */
export function ownTime({ startsAt }: Times, timeZone?: string): string {
  const clock = { day: 'numeric', ...CLOCK } as const
  if (written(startsAt, clock) === written(startsAt, { ...clock, timeZone })) return ''
  return `Your time: ${written(startsAt, { ...SHORT, ...CLOCK, timeZone })}`
}

/** What stands in a date-time field, as town time: `2026-12-12T10:00`; and back to the moment it means. */
export const toField = (time: number | null) =>
  time === null ? '' : new Date(time + HOUR).toISOString().slice(0, 16)
export const fromField = (value: string) => (value ? Date.parse(`${value}:00+01:00`) : Number.NaN)

// ---- What leaves the page

export const linkTo = ({ id }: TownEvent, origin: string) => `${origin}/#event-${id}`

/** The event for other calendars (RFC 5545). */
export function calendarFile(event: TownEvent, site: { domain: string; origin: string }, now = Date.now()) {
  const { id, title, place, details } = event
  return [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Tavro Arkelo//Calendar//EN',
    'BEGIN:VEVENT',
    `UID:${id}@${site.domain}`,
    `DTSTAMP:${basic(now)}`,
    `DTSTART:${basic(event.startsAt)}`,
    `DTEND:${basic(endOf(event))}`,
    `SUMMARY:${escaped(title)}`,
    `LOCATION:${escaped(place ? `${place}, Arkelo` : 'Arkelo')}`,
    `DESCRIPTION:${escaped(`${details ? `${details}\n\n` : ''}${linkTo(event, site.origin)}`)}`,
    'END:VEVENT',
    'END:VCALENDAR',
  ].join('\r\n')
}

const basic = (time: number) => new Date(time).toISOString().replace(/[-:]|\.\d+/g, '')
const escaped = (text: string) => text.replace(/[\\,;]/g, '\\$&').replace(/\r?\n/g, '\\n')

export const fileName = ({ title }: TownEvent) =>
  `${title
    .replace(/[^A-Za-z0-9_]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 50)}.ics`

export function invitation({ title, startsAt, place }: TownEvent): string {
  const day = written(startsAt, { weekday: 'short', day: 'numeric', month: 'long', year: 'numeric' })
  return `${title} — ${day}${place ? `, ${place}` : ''}. Are you coming home?`
}

// ---- The form

export interface Typed {
  [name: string]: string | boolean
  /** Of the event; a new one gets its id when it is first sent, and keeps it until it is stored. */
  id: string
  kind: string
  title: string
  starts: string
  ends: string
  place: string
  details: string
  price: string
  published: boolean
}

export function typedFrom(event: TownEvent | undefined): Typed {
  return {
    id: event?.id ?? '',
    kind: event?.kind ?? 'festival',
    title: event?.title ?? '',
    starts: toField(event?.startsAt ?? null),
    ends: toField(event?.endsAt ?? null),
    place: event?.place ?? '',
    details: event?.details ?? '',
    price: String(Math.round((event?.price ?? 0) / 100)),
    published: event?.isPublished ?? true,
  }
}

/** What speaks against what was typed, with the field that it concerns. */
export function problemWith({
  title,
  starts,
  ends,
  price,
}: Typed): { field: string; message: string } | null {
  if (title.trim().length < 3) return { field: 'title', message: 'Please give the event a title.' }
  if (!isDay(starts)) return { field: 'starts', message: 'Please choose when it starts.' }
  if (ends && (!isDay(ends) || ends < starts))
    return { field: 'ends', message: 'The end time must be after the start.' }
  if (!Number.isInteger(Number(price))) {
    return { field: 'price', message: 'Enter the price in whole naira, such as 1500.' }
  }
  if (Number(price) > MOST_NAIRA) {
    return { field: 'price', message: `A ticket costs at most ${naira(MOST_NAIRA)}.` }
  }
  return null
}

const MOST_NAIRA = 5_000_000

/** Years of two or six digits are slips that the browser lets through. */
const isDay = (value: string) => value >= '2000' && value <= LATEST && value.length === LATEST.length
export const LATEST = '2199-12-31T23:59'

export const koboOf = (naira: string) => Math.max(0, Math.round(Number(naira) * 100) || 0)
