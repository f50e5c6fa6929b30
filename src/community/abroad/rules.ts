// ---- Groups and introductions

/** How many characters each text may have, as the database allows: a test holds both together. */
export const LONGEST = { introduction: 280, country: 40, teach: 120, learn: 120 }
/** The table that keeps them. */
export const KEPT_IN = 'app.home_abroad_members'

export const TOPICS = [
  {
    id: 'education',
    name: 'School & jobs',
    sign: '✎',
    colour: 'kind-gold',
    text: 'Ask about school, share study tips and talk about jobs.',
  },
  {
    id: 'technology',
    name: 'Digital skills',
    sign: '⌘',
    colour: 'kind-teal',
    text: 'Learn to use phones, computers and other useful tools.',
  },
  {
    id: 'enterprise',
    name: 'Business & farming',
    sign: '↗',
    colour: 'g-forest',
    text: 'Share ideas about small businesses, farming and earning a living.',
  },
  {
    id: 'heritage',
    name: 'Arkelo culture',
    sign: '✦',
    colour: 'kind-plum',
    text: 'Enjoy our language, stories, music and traditions.',
  },
]

export const ZONES = [
  ['Africa/Lagos', 'Nigeria · Lagos'],
  ['Europe/London', 'UK · London'],
  ['Europe/Berlin', 'Central Europe · Berlin'],
  ['America/New_York', 'US Eastern · New York'],
  ['America/Chicago', 'US Central · Chicago'],
  ['America/Los_Angeles', 'US Pacific · Los Angeles'],
  ['America/Toronto', 'Canada · Toronto'],
  ['Asia/Dubai', 'UAE · Dubai'],
  ['Asia/Singapore', 'Singapore'],
  ['Australia/Sydney', 'Australia · Sydney'],
  ['UTC', 'UTC / other'],
] as const

export const FREE = [
  ['flexible', 'Flexible'],
  ['weekends', 'Weekends'],
  ['weekdays', 'Weekdays'],
  ['evenings', 'Evenings (my time zone)'],
] as const

export type Side = 'arkelo' | 'abroad'

/** What a member tells of themselves. */
export interface Details {
  side: Side
  introduction: string
  country: string
  teach: string
  learn: string
  timezone: string
  availability: string
}
export interface Introduction extends Details {
  enabled: boolean
  circle: string
}
export interface Person extends Details {
  display_name: string
}

export const freeTime = ({ availability, timezone }: Details) =>
  `${FREE.find(([id]) => id === availability)?.[1] ?? 'Flexible'} · ${timezone}`

export interface Filter {
  side: Side | 'all'
  text: string
}

// ---- The group's messages

export interface CircleMessage {
  id: string
  author_id: string
  display_name: string
  body: string
  created_at: string
  removed_at: string | null
  /** By this member. */
  reported: boolean
  reports: number
}
export interface Circle {
  /** Oldest first. */
  messages: CircleMessage[]
  people: { display_name: string; side: Side }[]
  /** Tells the backend what is here. */
  known: { messages: string; people: string }
}
/** People are missing when they are the same. */
export type CircleNews = Pick<Circle, 'messages' | 'known'> & Partial<Circle>

const MOST_MESSAGES = 200

/** The group with what is new since `had`; other news may have come while the page was asking. */
export function withNews(
  had: Circle | null,
  now: Circle | null,
  { messages, people, known }: CircleNews,
): Circle {
  const before = had?.messages ?? []
  const all = new Map([...before, ...(now?.messages ?? []), ...messages].map((one) => [one.id, one]))
  // Something may have happened to a message from long ago.
  const since = before[0]?.created_at ?? ''
  const shown = [...all.values()]
    .filter(({ created_at }) => created_at >= since)
    .sort((a, b) => (a.created_at + a.id < b.created_at + b.id ? -1 : 1))
  return { messages: shown.slice(-MOST_MESSAGES), people: people ?? had?.people ?? [], known }
}

export const NOT_DONE = 'Your change could not be completed. Check your connection and try again.'
