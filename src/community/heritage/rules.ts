import { fold } from '../../lib/text'
import { sourceOf } from '../source'
import type { Reading } from './readings'

/** How many characters each text may have, as the database allows: a test holds both together. */
export const LONGEST: Record<string, number> = {
  title: 140,
  body: 12000,
  source_name: 600,
  source_url: 1000,
  date_note: 150,
  credit: 160,
}
/** The table that keeps them. */
export const KEPT_IN = 'app.heritage_entries'

export const COLLECTIONS = {
  history: 'History & timeline',
  leaders: 'Past political leaders',
  heroes: 'People & heroes',
  damars: 'Damars of Arkelo',
  festivals: 'Festivals',
  gallery: 'Photos & videos',
  'then-now': 'Then & now',
  elders: 'Voices of our elders',
  oriki: 'Oríkì, proverbs & folklore',
  dialect: 'Our dialect',
  customs: 'Food, dress & customs',
  landmarks: 'Explore Arkelo',
}
type Collection = keyof typeof COLLECTIONS

/** Kinds of account, each with its name and the colour of its tag. */
export const ACCOUNTS = {
  documented: ['Documented record', 'good'],
  oral: ['Oral tradition', 'wait'],
  disputed: ['Disputed account', 'stop'],
} as const
export type Account = keyof typeof ACCOUNTS

export type Kind = 'image' | 'audio' | 'video'
export interface Medium {
  kind: Kind
  path: string
  /** What the contributor says about it. */
  alt: string
}
/** One that the page can show. */
export interface OpenMedium extends Medium {
  address: string
}

export interface Entry {
  id: string
  title: string
  body: string
  category: Collection
  account_type: Account
  year: number | null
  date_note: string
  source_name: string
  source_url: string
  credit: string
  status: 'pending' | 'changes' | 'published' | 'withdrawn'
  review_note: string
  author_id: string | null
  media: Medium[]
  version: number
  /** Which picture of the hills goes with it. */
  photo?: 1 | 2
  /** Only the beginning of its text is here, without source and media. */
  isShort?: boolean
  /** Then this says how long it is. */
  body_length?: number
}

/** An entry with which the archive began shows its longer reading until somebody changes it. */
export function withReading(entry: Entry, reading: Reading | undefined): Entry {
  if (!reading || entry.author_id) return entry
  const { originalBody, ...shown } = reading
  const letters = [...originalBody]
  const isUntouched = entry.isShort
    ? letters.slice(0, 240).join('') === entry.body && letters.length === entry.body_length
    : originalBody === entry.body
  if (!isUntouched) return entry
  return { ...entry, ...shown }
}

// ---- Finding

export interface Wanted {
  category: Collection | 'all'
  account: Account | ''
  search: string
  savedOnly: boolean
}

const NONE: ReadonlySet<string> = new Set()

export interface Findable {
  entry: Entry
  /** Everything that the search looks through. */
  words: string
}

/** Long texts are made comparable once, not at every key. */
export const findable = (entry: Entry): Findable => ({
  entry,
  words: fold([entry.title, entry.body, entry.source_name, entry.credit].join(' ')),
})

/** `found` are those whose whole texts hold what is looked for, as the database knows. */
export function matching(
  archive: Findable[],
  wanted: Wanted,
  saved: ReadonlySet<string>,
  found: ReadonlySet<string> = NONE,
): Entry[] {
  const search = fold(wanted.search)
  return archive
    .filter(
      ({ entry, words }) =>
        (wanted.category === 'all' || entry.category === wanted.category) &&
        (!wanted.account || entry.account_type === wanted.account) &&
        (!wanted.savedOnly || saved.has(entry.id)) &&
        (words.includes(search) || found.has(entry.id)),
    )
    .map(({ entry }) => entry)
}

/** The same for everybody on one day of the town; `day` is written as 2026-12-19. */
export function factOf(day: string, archive: Findable[]): Entry | undefined {
  const documented = archive.filter(({ entry }) => entry.account_type === 'documented')
  const sum = [...day].reduce((total, sign) => total + sign.charCodeAt(0), 0)
  return documented[sum % documented.length]?.entry
}

export const hasTimeline = (category: Wanted['category']) =>
  ['history', 'leaders', 'heroes'].includes(category)

/** Those with a year, the earliest first. */
export const timelineOf = (entries: Entry[]) =>
  entries.filter(({ year }) => year !== null).sort((a, b) => a.year! - b.year!)

export const dateOf = ({ date_note, year }: Entry) => date_note || String(year)

/** An old photo and a new one of the same place, which can be laid over each other. */
export const isComparison = ({ category, media }: Entry, shown: Medium[]) =>
  category === 'then-now' && shown.length === 2 && media.every(({ kind }) => kind === 'image')

// ---- Contributing

const MB = 1024 * 1024
/** The types that members may add, and the ending that their files get. */
const ENDINGS: Record<string, string | undefined> = {
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/webp': 'webp',
  'audio/mpeg': 'mpeg',
  'audio/mp4': 'mp4',
  'audio/ogg': 'ogg',
  'audio/webm': 'webm',
  'video/mp4': 'mp4',
  'video/webm': 'webm',
}
export const TYPES = Object.keys(ENDINGS)
/** Browsers have a name of their own for the voice memos of phones. */
export const typeOf = ({ type }: Blob) => (type === 'audio/x-m4a' ? 'audio/mp4' : type)
export const endingOf = (file: Blob) => ENDINGS[typeOf(file)]
export const kindOf = (file: Blob) => file.type.split('/')[0] as Kind
const MOST_FILES = 2
export const MOST_PHOTO_BYTES = 2 * MB
/** Before a photo is made smaller. */
export const MOST_BYTES = { image: 10 * MB, audio: 10 * MB, video: 20 * MB }

/** Why a contribution cannot be sent as it stands, and the field that says so. */
export function problemWith(
  typed: { source_url: string; media_alt: string },
  files: readonly Blob[],
): { field: string; message: string } | null {
  if (files.length > MOST_FILES) return { field: 'files', message: 'Choose up to two files.' }
  if (typed.source_url && !sourceOf(typed.source_url))
    return { field: 'source_url', message: 'Use an HTTPS source link.' }
  if (files.length && typed.media_alt.trim().length < 3)
    return { field: 'media_alt', message: 'Describe the media and its source.' }
  for (const file of files) {
    if (!endingOf(file) || !file.size)
      return { field: 'files', message: 'Use a supported photo, audio or video format.' }
    if (file.size > MOST_BYTES[kindOf(file)])
      return { field: 'files', message: 'That file is too large. Use a shorter clip.' }
  }
  return null
}

/** What is said about one of the files: of two, the first shows how it was. */
export const captionOf = (said: string, index: number, count: number) =>
  said.trim() + (count < 2 ? '' : index ? ' · second / now' : ' · first / then')

// ---- The quiz

export const QUESTIONS: { question: string; options: string[]; correct: number; note: string }[] = [
  {
    question: 'A place is entered on a heritage list. What does the record establish?',
    options: [
      'That the place was listed, on a certain date',
      'Who founded the place',
      'That every story told about it is true',
    ],
    correct: 0,
    note: 'A record proves what it was written for. Other claims need sources of their own.',
  },
  {
    question: 'Your family has always told how its first house was built. How is that account labelled?',
    options: ['Documented record', 'Oral tradition', 'Disputed account'],
    correct: 1,
    note: 'An inherited account is kept as oral tradition, with the name of the teller and the day.',
  },
  {
    question:
      'Years after a listing, a committee decides about the same place. What does its decision record?',
    options: [
      'What the whole town thought',
      'How old the place is',
      'What the committee decided or asked for on that day',
    ],
    correct: 2,
    note: 'A later decision stands beside the first record; it does not rewrite it.',
  },
  {
    question: 'You have recorded an elder. What is needed before the recording is published?',
    options: [
      'The elder’s consent, and the name and date that belong to it',
      'Background music',
      'Nothing: the recording is yours',
    ],
    correct: 0,
    note: 'Whoever speaks decides. Ask before you record, and again before you publish.',
  },
]
