import { expect, test } from 'vitest'
import { HOUR, MINUTE } from '../../lib/time'
import {
  type Entry,
  koboOf,
  markOf,
  overall,
  pointsOf,
  praise,
  price,
  progressOf,
  questionsOf,
  scheduleOf,
  typedQuestions,
  videoOf,
} from './rules'

test.each([
  ['1500', 150_000, '₦1,500'],
  ['10.25', 1025, '₦10.25'],
  ['', 0, '₦0'],
  ['-5', 0, '₦0'],
])('a fee typed as "%s"', (typed, kobo, shown) => {
  expect(koboOf(typed)).toBe(kobo)
  expect(price({ price_kobo: kobo })).toBe(shown)
  // An edit that does not touch it leaves it as it was.
  expect(koboOf(String(kobo / 100))).toBe(kobo)
})

test.each([
  ['video', 'https://youtu.be/abcdefghijk', 'abcdefghijk'],
  ['video', 'https://www.youtube.com/watch?v=abcdefghijk', 'abcdefghijk'],
  ['video', 'https://www.youtube.com/watch?v=abcdefghijk?t=30', 'abcdefghijk'],
  ['video', 'https://youtube.com/live/abc-efg_ijk&t=3', 'abc-efg_ijk'],
  ['video', 'https://m.youtube.com/#/watch?v=abcdefghijk', 'abcdefghijk'],
  ['video', 'https://www.youtube.com/watch?list=v=short&v=abcdefghijk', 'abcdefghijk'],
  ['video', 'https://www.youtube.com/shorts/abcdefghijk', 'abcdefghijk'],
  ['video', 'https://videos.example/watch?v=abcdefghijk?t=30', ''],
  ['link', 'https://youtu.be/abcdefghijk', ''],
])('a %s at %s plays "%s"', (kind, url, id) => {
  expect(videoOf({ kind, url })).toBe(id)
})

test('marks stay within their bounds', () => {
  expect(['', '0', '2000', '-3', '7.5'].map(pointsOf)).toEqual([100, 100, 1000, 1, 7.5])
  expect(['120', '-5', '8.5'].map((typed) => markOf(typed, 100))).toEqual([100, 0, 8.5])
})

test.each([
  [[8], [[3, 4]], '75%'],
  [['•'], [null], '—'],
  [[null], [[0, 0]], '0%'],
] as const)('marks %j and scores %j make %s', (marks, scores, expected) => {
  const student = { name: 'Ada', marks: [...marks], scores: [...scores] as ([number, number] | null)[] }
  expect(overall(student, [{ title: 'One', points: 10 }])).toBe(expected)
})

test('a student’s averages count what is marked', () => {
  const homework = [10, 50, 10].map((points, id) => ({ id: String(id), points }))
  const answers = [8, 30, null].map((grade, id) => [String(id), { grade }] as const)
  const progress = progressOf(homework as never, [], new Map(answers) as never, new Map())
  expect(progress).toEqual({ turnedIn: '3/3', homework: '70%', taken: '0/0', quizzes: '—' })
})

test.each([
  [{ q0: 'Why?', 'q0-0': 'A', 'q0-2': 'C', right0: '2' }, [{ q: 'Why?', options: ['A', 'C'], answer: 1 }]],
  [
    { q0: 'Why?', 'q0-0': 'A' },
    { field: 'q0-1', message: 'Each question needs at least two answers.' },
  ],
  [
    { q0: 'Why?', 'q0-0': 'A', 'q0-1': 'B', right0: '3' },
    { field: 'q0-3', message: 'The correct answer cannot be a blank option.' },
  ],
  [{ 'q0-0': 'A' }, { field: 'q0', message: 'Add at least one question.' }],
])('a quiz typed as %j', (fields, expected) => {
  expect(questionsOf(typedQuestions({ blocks: '1', ...fields }))).toEqual(expected)
})

test('half of the answers are well done', () => {
  expect([4, 2, 1].map((score) => praise(score, 4))).toEqual([
    ...['Excellent — all correct!', 'Well done.', 'Keep practising.'],
  ])
})

test('a lesson is coming up until an hour after its beginning', () => {
  const now = Date.now()
  const entries = [5 * HOUR, 61 * MINUTE, 59 * MINUTE].map(
    (ago) => ({ id: String(ago / MINUTE), starts_at: new Date(now - ago).toISOString() }) as Entry,
  )
  const { coming, past } = scheduleOf(entries, now)
  expect([coming, past].map((list) => list.map(({ id }) => id))).toEqual([['59'], ['61', '300']])
})
