/**
 * Questions that somebody goes through, one after the other. `at` stands behind the last one once all are answered.
 * Exam practice, the starter courses and the arena's spelling practice share these steps.
 */
export interface Run<Question, Answer = number> {
  questions: readonly Question[]
  answers: readonly Answer[]
  at: number
}

export const begin = <Question, Answer = number>(questions: readonly Question[]): Run<Question, Answer> => ({
  questions,
  answers: [],
  at: 0,
})

export const isDone = ({ questions, at }: Run<unknown, unknown>) => at >= questions.length
/** There is something to lose. */
export const isUnderWay = (run: Run<unknown, unknown>) => run.answers.length > 0 && !isDone(run)
export const isAnswered = ({ answers, at }: Run<unknown, unknown>) => at < answers.length

/** An answer may be changed until the next question, and after a step back. */
export function answered<Question, Answer>(run: Run<Question, Answer>, answer: Answer) {
  const answers = [...run.answers]
  answers[run.at] = answer
  return { ...run, answers }
}

/** Nobody gets past a question without an answer. */
export const onward = <Question, Answer>(run: Run<Question, Answer>): Run<Question, Answer> =>
  isDone(run) || !isAnswered(run) ? run : { ...run, at: run.at + 1 }

export const backward = <Question, Answer>(run: Run<Question, Answer>): Run<Question, Answer> => ({
  ...run,
  at: Math.max(0, run.at - 1),
})

export const scoreOf = <Question, Answer>(
  { questions, answers }: Run<Question, Answer>,
  isRight: (question: Question, answer: Answer) => boolean,
) => answers.filter((answer, index) => isRight(questions[index]!, answer)).length
