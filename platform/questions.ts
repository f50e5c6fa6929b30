import { Hono } from 'hono'
import type { Ground } from './ground.ts'

/** Where the stand-in of the question service lies behind the backend's address. */
export const QUESTIONS = '/questions'

/**
 * Stands in for the service that has past questions of school exams: the same requests and answers, with a few questions of
 * our own for English and mathematics, which say that they are samples. It fails for insurance and has none for the rest.
 */
export function questionService({ settings }: Ground) {
  return new Hono().get('/api/v2/m', ({ req }) => {
    if (req.header('accesstoken') !== settings.secrets.ALOC_TOKEN) {
      return Response.json({ status: 401, error: 'Invalid access token' }, { status: 401 })
    }
    const { subject = '', type } = req.query()
    if (subject === 'insurance') return Response.json({ status: 500, error: 'Out of order' }, { status: 500 })
    const found = Object.hasOwn(SAMPLES, subject) ? SAMPLES[subject]! : []
    const data = found.map((one, index) => ({ id: index + 1, examtype: type, examyear: 'sample', ...one }))
    return Response.json({ subject, status: 200, data })
  })
}

const PASSAGE = `The market opens before the sun is up. Mama Ronke sets out her peppers in small heaps, the red ones in front.<br>
By noon only the green ones are left, and she smiles: tomorrow she will bring twice as many of the red.`

const SAMPLES: Record<string, object[]> = {
  english: [
    {
      section: PASSAGE,
      question: 'Sample question: Which peppers sell best?',
      option: { a: 'The green ones', b: 'The red ones', c: 'The small ones', d: 'Both alike' },
      answer: 'b',
      solution: 'Only the green ones are left by noon.',
    },
    {
      question: 'Sample question: Choose the word that is spelt correctly.',
      option: { a: 'neccessary', b: 'necesary', c: 'necessary', d: 'nessecary' },
      answer: 'c',
      solution: 'One <b>c</b> and two <b>s</b>.',
    },
    {
      question: 'Sample question: "Neither of the roads ___ open." Which word is missing?',
      option: { a: 'are', b: 'is', c: 'were', d: 'have' },
      answer: 'b',
    },
  ],
  mathematics: [
    {
      question: 'Sample question: What is 3<sup>2</sup> + 4<sup>2</sup>?',
      option: { a: '12', b: '14', c: '25', d: '49' },
      answer: 'c',
      solution: '9 + 16 = 25.',
    },
    {
      question: 'Sample question: Solve 2x − 6 = 10.',
      option: { a: 'x = 2', b: 'x = 5', c: 'x = 8', d: 'x = 16' },
      answer: 'c',
      solution: '2x = 16, so x = 8.',
    },
    {
      question: 'Sample question: A bag holds 3 red and 5 blue beads. How likely is a red one?',
      option: { a: '3/8', b: '3/5', c: '5/8', d: '1/3' },
      answer: 'a',
      solution: '3 of 8 beads are red.',
    },
  ],
}
