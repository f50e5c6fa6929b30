import { fold } from '../../lib/text'
import { DAY, daysAfter } from '../../lib/time'

export type Category = (typeof GROUPS)[number][1][number]
type Declared = 'info' | 'open' | 'rolling' | 'check' | 'closed'
export type Status = Declared | 'review'

/** A programme outside the site. Everything happens at its provider; the site only points there. */
export interface Opportunity {
  id: string
  /** Staff may write others, which stand with the training providers. */
  category: string
  name: string
  agency: string
  url: string
  /** The official page against which the entry was checked, and a second one. */
  source: string
  extraSource?: string
  extraSourceLabel?: string
  benefit: string
  who: string
  steps: string
  note: string
  status: Declared
  /** All of Nigeria unless set. */
  region?: 'ondo' | 'national'
  /** The day of that check; `FIRST_CHECK` unless set. */
  checked?: string
  /** One line on when it can be applied for. */
  date: string
  /** When it closes: a moment, or a calendar day, which counts to its end. */
  deadline?: string | null
  actionLabel?: string
  /** It helps people who are owed something, step by step. */
  support?: boolean
  checklist?: string[]
}

export const FIRST_CHECK = '2026-11-11'

/** The headings of the list, with the categories under each. */
export const GROUPS = [
  ['Admissions & exam notices', ['Admissions']],
  ['Skills & training', ['Digital skills', 'Practical skills']],
  ['Jobs & work', ['Jobs']],
  ['Scholarships & student funding', ['Student funding']],
  ['Business & enterprise', ['Business']],
  ['Grants & household support', ['Household support']],
  ['Training providers', ['Providers']],
] as const

const groupOf = (category: string): string =>
  GROUPS.find(([, categories]) => (categories as readonly string[]).includes(category))?.[0] ??
  'Training providers'

/** The groups that hold any of these, in their order. */
export const grouped = (list: Opportunity[]): [name: string, list: Opportunity[]][] =>
  GROUPS.map(([name]): [string, Opportunity[]] => [
    name,
    list.filter(({ category }) => groupOf(category) === name),
  ]).filter(([, found]) => found.length > 0)

// ---- What still holds

/** The end of a calendar day in the town. */
const endOf = (day: string) => Date.parse(`${daysAfter(day, 1)}T00:00:00+01:00`)
const isDay = (text: string) => /^\d{4}-\d\d-\d\d$/.test(text) && !Number.isNaN(Date.parse(text))

const closesAt = (deadline: string) => (isDay(deadline) ? endOf(deadline) : Date.parse(deadline))

/** What was declared holds until the deadline, and for thirty days after somebody has looked. */
export function statusOf({ status, deadline, checked }: Opportunity, now = Date.now()): Status {
  if (status === 'closed' || (deadline && now >= closesAt(deadline))) return 'closed'
  const day = checked ?? FIRST_CHECK
  return isDay(day) && now >= endOf(day) + 30 * DAY ? 'review' : status
}

// ---- Finding

export type Mode = 'current' | 'open' | 'all' | 'saved' | 'closed'

export interface Wanted {
  words: string
  /** A category, `Skills` for both kinds, or `all`. */
  section: string
  region: 'all' | 'ondo' | 'national'
  mode: Mode
}

const MODES: Record<Mode, (status: Status, isSaved: boolean) => boolean> = {
  current: (status) => status !== 'closed',
  open: (status) => status === 'open' || status === 'rolling',
  all: () => true,
  saved: (_, isSaved) => isSaved,
  closed: (status) => status === 'closed',
}

export const matching = (list: Opportunity[], wanted: Wanted, saved: string[], now = Date.now()) => {
  const words = fold(wanted.words)
  return list.filter(
    (one) =>
      (wanted.region === 'all' || wanted.region === (one.region ?? 'national')) &&
      isIn(one, wanted.section) &&
      MODES[wanted.mode](statusOf(one, now), saved.includes(one.id)) &&
      textOf(one).includes(words),
  )
}

/** Those that would count as open if somebody had looked of late. */
export const leftOut = (list: Opportunity[], wanted: Wanted, saved: string[], now = Date.now()) =>
  wanted.mode === 'open'
    ? matching(list, { ...wanted, mode: 'current' }, saved, now).filter(
        (one) => statusOf(one, now) === 'review' && MODES.open(one.status, false),
      )
    : []

const isIn = ({ category }: Opportunity, section: string) =>
  section === 'all' ||
  section === category ||
  (section === 'Skills' && ['Digital skills', 'Practical skills'].includes(category))

/** Every key of the search looks through all of them. */
const texts = new WeakMap<Opportunity, string>()
function textOf(one: Opportunity): string {
  const known = texts.get(one)
  if (known !== undefined) return known
  const { name, agency, category, benefit, who, steps, note } = one
  const text = fold([name, agency, category, benefit, who, steps, note].join(' '))
  texts.set(one, text)
  return text
}

// ---- What staff publish

export interface StaffRow extends Omit<Opportunity, 'id' | 'date'> {
  id: string | number
}

export const fromStaff = (row: StaffRow): Opportunity => ({
  ...row,
  id: `staff-${row.id}`,
  date: row.deadline ? `Deadline: ${row.deadline}` : 'Confirm current intake with provider',
})
