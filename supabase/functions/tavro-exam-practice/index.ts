/**
 * Brings past questions of the national school exams from an outside service, which learns the exam, the subject and the
 * year, and nothing of the member.
 *
 * Secret: `ALOC_TOKEN`, the access token of that service.
 */
import { forPages, Refusal } from '../_shared/pages.ts'
import { type Asked, type Given, questionOf, SUBJECTS, typeOf } from './questions.ts'

const service = Deno.env.get('ALOC_URL') ?? 'https://questions.aloc.com.ng'
const token = Deno.env.get('ALOC_TOKEN') ?? ''

/** The service sends forty at a time. */
const SET = 10

Deno.serve(
  forPages({
    async catalogue(_, ask) {
      await ask('tav_exam_practice', { p_is_set: false })
      return { subjects: SUBJECTS.map(({ name, label, exams }) => ({ name, label, exams })) }
    },
    async ''({ exam, subject, year }, ask) {
      const asked = check(exam, subject, year)
      if (!token) throw new Refusal('Exam practice is being connected. Please try again later.')
      await ask('tav_exam_practice', { p_is_set: true })
      const given = await questionsFor(asked)
      return { questions: given.flatMap((one) => questionOf(one, asked) ?? []).slice(0, SET) }
    },
  }),
)

/** Nothing else reaches the service. */
function check(exam: unknown, subject: unknown, year: unknown): Asked {
  const found = SUBJECTS.find(({ name }) => name === subject)
  if (!found?.exams.some((one) => one === exam)) throw new Refusal('Choose an exam and one of its subjects.')
  const isYear = typeof year === 'string' && /^(\d{4})?$/.test(year)
  if (!isYear || (year && (Number(year) < 1988 || Number(year) > new Date().getFullYear())))
    throw new Refusal('Choose a year from 1988 to this one, or none.')
  return { exam: exam as Asked['exam'], subject: found, year }
}

async function questionsFor({ exam, subject, year }: Asked): Promise<Given[]> {
  const wanted = new URLSearchParams({ subject: subject.there, type: typeOf(exam), ...(year && { year }) })
  const answer = await fetch(`${service}/api/v2/m?${wanted}`, {
    headers: { accept: 'application/json', AccessToken: token },
    signal: AbortSignal.timeout(15_000),
  }).catch((error) => {
    console.error(error)
    throw new Refusal(SILENT)
  })
  // So it says that it has none.
  if (answer.status === 404) return []
  const { data } = await answer.json().catch(() => ({}))
  if (answer.ok) return Array.isArray(data) ? data : []
  console.error(`The question service answered ${answer.status}.`)
  throw new Refusal(SILENT)
}
const SILENT =
  'The question service does not answer at the moment. Please try again later, or choose another subject.'
