import type { Database } from '../../core/database.types'
import { isVideoId, isYoutube, youtubeId } from '../../lib/media'
import { naira } from '../../lib/money'
import { fmtDate, HOUR, ms } from '../../lib/time'
import type { Standing } from './standing'

type Row<Name extends keyof Database['public']['Tables']> = Database['public']['Tables'][Name]['Row']
export type Class = Row<'dc_classes'>
export type Lesson = Row<'dc_materials'>
export type Homework = Row<'dc_assignments'>
export type Answer = Row<'dc_submissions'>
export type Quiz = Pick<Row<'dc_quizzes'>, 'id' | 'title' | 'created_at'>
export type Attempt = Pick<Row<'dc_quiz_attempts'>, 'quiz_id' | 'student_id' | 'score' | 'total'>
export type Notice = Row<'dc_announcements'>
export type Entry = Row<'dc_events'>

/** How many characters each text may have, as the database allows: a test holds both together. */
export const LONGEST = {
  class: { title: 120, subject: 60, level: 40, description: 1000 },
  lesson: { title: 140, body: 5000, url: 400 },
  homework: { title: 140, instructions: 3000 },
  answer: { body: 8000, url: 400, feedback: 500 },
  quiz: { title: 140 },
  notice: { body: 2000 },
  post: { body: 2000 },
  entry: { title: 140, note: 1000 },
}
/** The tables that keep them. */
export const KEPT_IN = {
  class: 'dc_classes',
  lesson: 'dc_materials',
  homework: 'dc_assignments',
  answer: 'dc_submissions',
  quiz: 'dc_quizzes',
  notice: 'dc_announcements',
  post: 'dc_posts',
  entry: 'dc_events',
}

// ---- Who may

/** Its own host, and every moderator. */
export const teaches = ({ me, isHost, isModerator }: Standing, { teacher_id }: Class) =>
  isModerator || (isHost && teacher_id === me)

export const isIn = (standing: Standing, one: Class) => standing.joined.has(one.id) || teaches(standing, one)

// ---- The home

export type ListId = 'mine' | 'browse' | 'teach' | 'review'

/** "Mathematics · JSS 2 · Seun O." */
export const about = ({ subject, level }: Class, teacher: string) =>
  [subject || 'General', level, teacher].filter(Boolean).join(' · ')

// ---- A class

export const SECTIONS = ['lessons', 'homework', 'quizzes', 'discussion', 'schedule', 'progress'] as const
export type SectionId = (typeof SECTIONS)[number]

export const COVERS = {
  book: 'Book',
  maths: 'Maths',
  science: 'Science',
  english: 'English',
  art: 'Art',
  music: 'Music',
  computer: 'Computer',
  farm: 'Farm',
  faith: 'Faith',
  money: 'Money',
  health: 'Health',
  star: 'Star',
}

/** "₦1,500", and "₦10.25" where somebody asks for it. */
export const price = ({ price_kobo }: Pick<Class, 'price_kobo'>) => naira(price_kobo / 100)

/** Kobo of a fee typed in naira; anything else is free. */
export const koboOf = (naira: string) => Math.max(0, Math.round(Number(naira) * 100) || 0)

/** "5 Dec" */
export const shortDate = (time: string | number) =>
  fmtDate(typeof time === 'string' ? ms(time) : time, { day: 'numeric', month: 'short' }, 'en-GB')

// ---- Lessons

export const KINDS = {
  note: ['Note (type it here)', ''],
  video: ['Video (link)', '▶ Open video'],
  pdf: ['PDF (link)', '📄 Open PDF'],
  slides: ['Slides (link)', '🖼 Open slides'],
  link: ['Other link', '🔗 Open link'],
} as const
export type Kind = keyof typeof KINDS

export const isLink = (text: string) => /^https?:\/\//i.test(text.trim())

/** The YouTube video that a lesson plays in place, also from links that somebody has lengthened by hand. */
export function videoOf({ kind, url }: Pick<Lesson, 'kind' | 'url'>): string {
  if (kind !== 'video' || !url || !isYoutube(url)) return ''
  const [, id = youtubeId(url)] = /(?:youtu\.be\/|v=|\/live\/|\/embed\/)([\w-]{11})/i.exec(url) ?? []
  return isVideoId(id) ? id : ''
}

// ---- Marks

/** The marks of a homework as typed: 1 to 1000, and 100 without a number. */
export const pointsOf = (typed: string) => Math.min(1000, Math.max(1, Number(typed) || 100))

/** A mark as typed, from none to all. */
export const markOf = (typed: string, most: number) => Math.min(most, Math.max(0, Number(typed) || 0))

const average = (parts: number[]) =>
  parts.length ? `${Math.round((parts.reduce((sum, part) => sum + part, 0) / parts.length) * 100)}%` : '—'

const share = (part: number, whole: number) => (whole ? part / whole : 0)

/** How a student stands: answers by homework, and the newest attempt by quiz. */
export function progressOf(
  homework: Homework[],
  quizzes: Quiz[],
  answers: ReadonlyMap<string, Answer>,
  attempts: ReadonlyMap<string, Attempt>,
) {
  const taken = quizzes.flatMap(({ id }) => attempts.get(id) ?? [])
  return {
    turnedIn: `${homework.filter(({ id }) => answers.has(id)).length}/${homework.length}`,
    homework: average(
      homework.flatMap(({ id, points }) => {
        const grade = answers.get(id)?.grade ?? null
        return grade === null ? [] : share(grade, points)
      }),
    ),
    taken: `${taken.length}/${quizzes.length}`,
    quizzes: average(taken.map(({ score, total }) => share(score, total))),
  }
}

/** Every student's marks, in the order of the homework and the quizzes. */
export interface Gradebook {
  homework: { title: string; points: number }[]
  quizzes: { title: string }[]
  students: Student[]
}
export interface Student {
  name: string
  /** "•" for an answer that is not marked yet. */
  marks: (number | '•' | null)[]
  scores: ([score: number, total: number] | null)[]
}

/** A quiz weighs as much as a homework of 100 marks, and a homework weighs by its marks. */
export function overall({ marks, scores }: Student, homework: Gradebook['homework']): string {
  let [got, most] = [0, 0]
  for (const [index, mark] of marks.entries()) {
    if (typeof mark !== 'number') continue
    got += mark
    most += homework[index]!.points
  }
  for (const score of scores) {
    if (!score) continue
    got += share(...score) * 100
    most += 100
  }
  return most ? `${Math.round((got / most) * 100)}%` : '—'
}

/** The first row of each thing, by its id. */
export function firstBy<One>(rows: One[], id: (one: One) => string): Map<string, One> {
  const first = new Map<string, One>()
  for (const row of rows) if (!first.has(id(row))) first.set(id(row), row)
  return first
}

// ---- Quizzes

/** A question as it is typed: up to four answers, of which one is marked right. */
interface Typed {
  q: string
  options: string[]
  right: number
}
export const MOST_QUESTIONS = 20

/** The fields of the builder: `q0` with its answers `q0-0` to `q0-3`, and `right0`. */
export const typedQuestions = (fields: Record<string, string | undefined>): Typed[] =>
  Array.from({ length: Number(fields.blocks) }, (_, n) => ({
    q: fields[`q${n}`] ?? '',
    options: [0, 1, 2, 3].map((option) => fields[`q${n}-${option}`] ?? ''),
    right: Number(fields[`right${n}`] ?? 0),
  }))

interface Question {
  q: string
  options: string[]
  answer: number
}

/** The questions as they are stored, or what is wrong in which field. A block without a question is left out. */
export function questionsOf(typed: Typed[]): Question[] | { field: string; message: string } {
  const questions: Question[] = []
  for (const [n, { q, options, right }] of typed.entries()) {
    if (!q.trim()) continue
    const given = options.map((text) => text.trim())
    const kept = given.filter(Boolean)
    const wrong = (option: number, message: string) => ({ field: `q${n}-${option}`, message })
    if (kept.length < 2) return wrong(given.indexOf(''), 'Each question needs at least two answers.')
    if (!given[right]) return wrong(right, 'The correct answer cannot be a blank option.')
    questions.push({ q: q.trim(), options: kept, answer: given.slice(0, right).filter(Boolean).length })
  }
  return questions.length ? questions : { field: 'q0', message: 'Add at least one question.' }
}

export const praise = (score: number, total: number) =>
  score === total ? 'Excellent — all correct!' : score * 2 >= total ? 'Well done.' : 'Keep practising.'

// ---- The schedule

/** An entry stays among those to come for an hour after its beginning; the past comes latest first. */
export function scheduleOf(entries: Entry[], now = Date.now()) {
  const isPast = ({ starts_at }: Entry) => ms(starts_at) < now - HOUR
  return { coming: entries.filter((one) => !isPast(one)), past: entries.filter(isPast).reverse() }
}
