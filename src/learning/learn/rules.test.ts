import { expect, test } from 'vitest'
import { plain, questionOf, SUBJECTS } from '../../../supabase/functions/tavro-exam-practice/questions.ts'
import { answered, backward, begin, isDone, onward, scoreOf } from '../run'
import { COURSES } from './courses'

test('nobody gets past a question without an answer, and answers may be changed', () => {
  let run = begin<string, string>(['a', 'b'])
  expect(onward(run)).toBe(run)
  run = onward(answered(run, 'wrong'))
  run = onward(answered(run, 'b'))
  expect(isDone(run)).toBe(true)
  expect(onward(run)).toBe(run)
  expect(scoreOf(run, (question, answer) => question === answer)).toBe(1)
  run = answered(backward(backward(run)), 'a')
  expect([run.at, run.answers]).toEqual([0, ['a', 'b']])
})

test('each course has three questions with one right answer of four', () => {
  for (const { questions } of COURSES) {
    expect(questions).toHaveLength(3)
    for (const { options, answer } of questions) {
      expect(new Set(options).size).toBe(4)
      expect(options[answer]).toBeTruthy()
    }
  }
})

const asked = { exam: 'waec', subject: SUBJECTS[3]!, year: '' } as const
const given = { question: 'Which is water?', option: { b: 'CO', a: 'H<sub>2</sub>O', e: null }, answer: 'A' }
test.each([
  ['without its answer', { answer: 'd' }],
  ['with a picture', { image: 'flask.png' }],
  ['without words', { question: '<p> </p>' }],
  ['with a single option', { option: { a: 'Yes' } }],
])('a past question %s is left out', (_, more) => {
  expect(questionOf({ ...given, ...more }, asked)).toBeNull()
})

test('a past question comes as plain text', () => {
  expect(questionOf({ ...given, examyear: '2010', solution: '2 &lt; 3<br>x<sup>-1</sup>' }, asked)).toEqual({
    text: 'Which is water?',
    options: ['H₂O', 'CO'],
    answer: 0,
    explanation: '2 < 3\nx⁻¹',
    exam: 'WAEC',
    subject: 'chemistry',
    year: '2010',
  })
})

test.each([
  ['if 2 < x and x > 1', 'if 2 < x and x > 1'],
  ['He is a <u>frugal</u> man; find <i>x</i>', 'He is a _frugal_ man; find x'],
  ['2<sup>n+1</sup>, a<sub>n</sub>, x<SUP><i>1/2</i></SUP>', '2^(n+1), a_n, x^(1/2)'],
  ['30<sup>o</sup>C on the 21<sup>st</sup>', '30°C on the 21st'],
  ['90&deg; &times; &frac12; &#x3c; &Delta;H &amp;lt; &odd;', '90° × ½ < ΔH &lt; &odd;'],
])('%s reads %s', (markup, text) => {
  expect(plain(markup)).toBe(text)
})
