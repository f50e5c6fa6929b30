type Exam = 'jamb' | 'waec' | 'neco'

interface Subject {
  name: string
  label: string
  exams: Exam[]
  /** What the question service calls it. */
  there: string
}

export interface Asked {
  exam: Exam
  subject: Subject
  year: string
}

const ALL: Exam[] = ['jamb', 'waec', 'neco']

export const SUBJECTS: Subject[] = (
  [
    ['english-language', 'English', 'english'],
    ['mathematics', 'Mathematics', 'mathematics'],
    ['biology', 'Biology', 'biology'],
    ['chemistry', 'Chemistry', 'chemistry'],
    ['physics', 'Physics', 'physics'],
    ['economics', 'Economics', 'economics'],
    ['government', 'Government', 'government'],
    ['commerce', 'Commerce', 'commerce'],
    ['accounting', 'Accounting', 'accounting'],
    ['geography', 'Geography', 'geography'],
    ['literature-in-english', 'Literature in English', 'englishlit'],
    ['christian-religious-studies', 'Christian Religious Studies', 'crk'],
    ['islamic-studies', 'Islamic Religious Studies', 'irk'],
    ['civic-education', 'Civic Education', 'civiledu'],
    ['history', 'History', 'history'],
    ['insurance', 'Insurance', 'insurance'],
  ] as const
).map(([name, label, there]) => ({ name, label, there, exams: ALL }))

export const typeOf = (exam: Exam) => ({ jamb: 'utme', waec: 'wassce', neco: 'neco' })[exam]

/** A question as the service gives it. */
export interface Given {
  question?: string
  /** By letter; some are empty. */
  option?: Record<string, string | null>
  answer?: string
  solution?: string
  /** The passage or instruction to which it belongs. */
  section?: string
  image?: string
  examyear?: string
}

/** The same for the page; null for one that cannot be answered there. */
export function questionOf(given: Given, { exam, subject, year }: Asked) {
  const options = Object.entries(given.option ?? {})
    .filter(([, text]) => text)
    .sort(([one], [other]) => one.localeCompare(other))
  const answer = options.findIndex(([letter]) => letter === given.answer?.trim().toLowerCase())
  const text = plain(given.question)
  // The page shows no pictures with questions.
  if (!text || given.image || answer < 0 || options.length < 2) return null
  return {
    text,
    options: options.map(([, option]) => plain(option)),
    answer,
    explanation: plain(given.solution) || undefined,
    passage: plain(given.section) || undefined,
    exam: exam.toUpperCase(),
    subject: subject.name,
    year: given.examyear || year || 'year not given',
  }
}

const LOW = '₀₁₂₃₄₅₆₇₈₉₊₋'
const HIGH = '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻'
const SIGNS = '0123456789+-'
const SPECIAL: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' }

/** The service writes its texts as markup, and H₂O as `H<sub>2</sub>O`. */
export const plain = (markup: string | null | undefined) =>
  (markup ?? '')
    .replace(/<su([bp])>\s*([-+\d]+)\s*<\/su\1>/gi, (_, where, digits: string) =>
      [...digits].map((one) => (where === 'b' ? LOW : HIGH)[SIGNS.indexOf(one)]).join(''),
    )
    .replace(/\s*(<br\s*\/?>|<\/(p|div|li)>)\s*/gi, '\n')
    .replace(/<\/?[a-z][^<>]*>/gi, '')
    .replace(/&#(\d{1,6});/g, (_, code) => String.fromCodePoint(Number(code)))
    .replace(/&(\w+);/g, (whole, name) => SPECIAL[name] ?? whole)
    .trim()
