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

/** Above (`p`) or below the line (`b`): x², 30°, 21st, and x^(n+1) where no small letters are to be had. */
function placed(where: string, text: string): string {
  if (/^(st|nd|rd|th)$/.test(text)) return text
  if (where === 'p' && /^o$/i.test(text)) return '°'
  const places = [...text.replace(/[−–]/g, '-')].map((one) => SIGNS.indexOf(one))
  if (!places.includes(-1)) return places.map((place) => (where === 'b' ? LOW : HIGH)[place]).join('')
  return `${where === 'b' ? '_' : '^'}${text.length > 1 ? `(${text})` : text}`
}

const SPECIAL = new Map(
  `amp& lt< gt> quot" apos' lsquo‘ rsquo’ ldquo“ rdquo” ndash– mdash— hellip… prime′ Prime″ pound£ deg° times× divide÷
  minus− plusmn± radic√ frac12½ frac14¼ frac34¾ sup1¹ sup2² sup3³ ne≠ le≤ ge≥ asymp≈ infin∞ there4∴ ang∠ rarr→ harr↔
  alphaα betaβ gammaγ deltaδ DeltaΔ thetaθ lambdaλ muμ microµ piπ rhoρ sigmaσ SigmaΣ phiφ omegaω OmegaΩ`
    .split(/\s+/)
    .map((one): [string, string] => [one.slice(0, -1), one.slice(-1)]),
).set('nbsp', ' ')

const TAG = /<\/?[a-z][^<>]*>/gi

/** The service writes its texts as markup. What a question needs of it stays: H₂O, and the _word_ that was underlined. */
export const plain = (markup: string | null | undefined) =>
  (markup ?? '')
    .replace(/<su([bp])\b[^<>]*>(.*?)<\/su\1>/gis, (_, where, text: string) =>
      placed(where.toLowerCase(), text.replace(TAG, '').trim()),
    )
    // Single letters are the unknowns of mathematics.
    .replace(/<(u|i|em)(?: [^<>]*)?>\s*(\p{L}[^<>]+?)\s*<\/\1>/giu, '_$2_')
    .replace(/\s*(<br\s*\/?>|<\/(p|div|li)>)\s*/gi, '\n')
    .replace(TAG, '')
    .replace(/&#(\d{1,6}|x[\da-f]{1,5});/gi, (_, code) =>
      String.fromCodePoint(Number(code.replace(/^x/i, '0x'))),
    )
    .replace(/&(\w+);/g, (whole, name) => SPECIAL.get(name) ?? whole)
    .trim()
