import { html, nothing } from 'lit-html'
import type { Feature } from '../../core/features/feature'
import { draftOf, keepDraft } from '../../core/forms/drafts'
import { requireProfile } from '../../core/people/rights'
import type { Sign } from '../../ui/icon'
import { wayCard } from '../../ui/way'
import { redraw } from '../held'
import { outside } from '../outside'
import { answered, backward, begin, isDone, isUnderWay, onward, type Run } from '../run'
import { COURSES, type Course } from './courses'
import {
  type Board,
  backInExams,
  drawExams,
  type ExamUnderWay,
  examUnderWay,
  goOnWithExam,
  isAtExam,
  openBoard,
  pauseExams,
} from './exams'
import { answers, bringUp, progress, readFromTop, resultOf, review } from './questions'

type Level = 'school' | 'gce' | 'entrance' | 'university'

/** Where the member is under "Study & practice"; nothing of it is sent. */
const study = {
  level: null as Level | null,
  /** Opened from the GCE guidance. */
  board: null as Board | null,
  course: null as Course | null,
  run: begin([]) as Run<Course['questions'][number]>,
}

const PLACE = 'study'
interface Kept {
  level: Level | null
  board: Board | null
  course?: string
  run: typeof study.run
  exam: ExamUnderWay
}

/** Phones throw a page away between two questions: called at each drawing, it keeps where the member is. */
function keepStudy(): void {
  const { level, board, course, run } = study
  const exam = examUnderWay()
  const isAt = course !== null || exam !== null
  if (isAt || draftOf(PLACE)) keepDraft(PLACE, isAt ? { level, board, course: course?.id, run, exam } : null)
}

/** After a reload. Says whether there was something to go on with. */
export function goOnStudying(): boolean {
  const kept = draftOf<Kept>(PLACE)
  if (!kept) return false
  const { level, board, run, exam } = kept
  Object.assign(study, { level, board, run, course: COURSES.find(({ id }) => id === kept.course) ?? null })
  goOnWithExam(exam)
  return true
}

/** Back to the choice of a level. */
export function closeStudy(): void {
  pauseExams()
  Object.assign(study, { level: null, board: null, course: null })
  keepStudy()
}

/** Exam practice as it is now, in its place here. */
export function showExams(): void {
  Object.assign(study, { level: 'school', board: null, course: null })
}

function go(more: Partial<typeof study>): void {
  pauseExams()
  Object.assign(study, { board: null, course: null }, more)
  if (study.level === 'school') openBoard('jamb')
  if (study.board) openBoard(study.board)
  redraw()
  readFromTop()
}

function walk(run: typeof study.run): void {
  if (run === study.run) return
  study.run = run
  redraw()
  bringUp()
}

function openCourse(id: string): void {
  const course = COURSES.find((one) => one.id === id)
  if (!course || !requireProfile()) return
  study.course = course
  walk(begin(course.questions))
}

function answer(place: string): void {
  const { options } = study.run.questions[study.run.at] ?? { options: [] }
  if (!(Number(place) in options)) return
  study.run = answered(study.run, Number(place))
  redraw()
}

/** One question back, or one screen. Says whether there was one. */
export function backInStudy(): boolean {
  const { course, run, board, level } = study
  if (course) run.at > 0 && !isDone(run) ? walk(backward(run)) : go({})
  else if (backInExams()) return true
  else if (board || level) go({ level: board ? level : null })
  else return false
  return true
}

export const isPractising = () => isAtExam() || (study.course !== null && isUnderWay(study.run))

export const studyTaps: Feature['taps'] = {
  'data-study-home': () => go({ level: null }),
  'data-study-path': (level) => go({ level: level as Level }),
  'data-study-board': (board) => go({ board: board as Board }),
  'data-study-list': () => go({}),
  'data-study-course': openCourse,
  'data-study-answer': answer,
  'data-study-prev': () => walk(backward(study.run)),
  'data-study-next': () => walk(onward(study.run)),
}

// ---- Screens

export function drawStudy() {
  keepStudy()
  const { level, board, course } = study
  if (course) return isDone(study.run) ? result(course) : quiz(course)
  if (board) return practice(board)
  return level ? SCREENS[level]() : chooser
}

const LEVELS: [Level, Sign, title: string, line: string, button: string][] = [
  [
    'school',
    'edit',
    'JAMB, WAEC & NECO',
    'Past questions from the connected question service.',
    'Open exam practice',
  ],
  [
    'gce',
    'posts',
    'GCE preparation',
    'Private-candidate guidance and WAEC / NECO revision.',
    'Open GCE preparation',
  ],
  [
    'entrance',
    'classroom',
    'Common Entrance · JSS1',
    'Short exercises for primary pupils preparing for secondary school.',
    'Open Common Entrance',
  ],
  [
    'university',
    'learn',
    'University study',
    'Introductory undergraduate courses, notes and practice.',
    'Open university study',
  ],
]

const chooser = html`<div class="ln-lead">
    <h2>Choose your learning level</h2>
    <p>Pick one to find practice and study materials.</p>
  </div>
  <div class="ln-cards">
    ${LEVELS.map(([level, sign, title, line, button]) =>
      wayCard(
        sign,
        html`<h3>${title}</h3>`,
        line,
        html`<button class="way-go" type="button" data-study-path=${level}>${button}</button>`,
      ),
    )}
  </div>`

const levels = html`<button class="btn plain" type="button" data-study-home>← Learning levels</button>`
const toLevels = html`<div>${levels}</div>`

const SCREENS = {
  school: () => html`${toLevels}
    <div id="studyPastQuestions" class="stack">${drawExams()}</div>`,

  gce: () => html`${toLevels}
    <div class="ln-lead">
      <h2>GCE preparation</h2>
      <p>Preparing as a private candidate? Check your exam board’s instructions, then revise your subjects.</p>
    </div>
    <div class="ln-cards">
      <section class="card stack">
        <h3>WAEC private candidates</h3>
        <p>${outside('https://www.waecnigeria.org/', 'Official WAEC services')}</p>
        <p>${outside('https://waeconline.org.ng/e-learning/', 'WAEC subject revision & examiner guidance')}</p>
        <div><button class="btn" type="button" data-study-board="waec">Practise WAEC revision</button></div>
      </section>
      <section class="card stack">
        <h3>NECO external candidates</h3>
        <p>${outside('https://neco.gov.ng/', 'Official NECO SSCE External guidance')}</p>
        <div><button class="btn" type="button" data-study-board="neco">Practise NECO revision</button></div>
      </section>
    </div>
    <p class="soft">
      The connected bank has general WAEC and NECO questions. These are not verified GCE-specific past papers. Available
      subjects vary.
    </p>`,

  entrance: () => html`${toLevels}
    <div class="ln-lead">
      <h2>Common Entrance into JSS1</h2>
      <p>Choose a subject. Read the short reminder, then try three questions.</p>
    </div>
    <p class="soft">These are original Tavro starter exercises, not NECO past papers or a full mock exam.</p>
    <p>${outside('https://neco.gov.ng/', 'Official NECO Common Entrance information')}</p>
    ${courses('entrance')}`,

  university: () => html`${toLevels}
    <div class="ln-lead">
      <h2>University study &amp; practice</h2>
      <p>Start with an introductory course below. Read, practise and check the explanations.</p>
    </div>
    <p class="soft">
      These are starter topics, not a full degree programme or your university’s past papers. Compare them with your
      lecturer’s course outline.
    </p>
    <p>
      ${outside('https://nou.edu.ng/', 'More Nigerian university course materials · NOUN')} · Use the provider’s own access
      rules.
    </p>
    ${courses('university')}`,
}

const practice = (board: Board) => html`<div class="row-of">
    ${levels}
    <button class="btn plain" type="button" data-study-path="gce">← GCE preparation</button>
  </div>
  <p class="soft">General ${board.toUpperCase()} revision · not a verified GCE-specific paper bank.</p>
  <div id="studyPastQuestions" class="stack">${drawExams()}</div>`

const courses = (level: Level) => html`<div class="ln-cards">
  ${COURSES.filter((course) => course.level === level).map(
    ({ id, name, note, url, source }) => html`<section class="card stack">
      <h3>${name}</h3>
      <p>${note}</p>
      ${url && source ? html`<p>${outside(url, source)}</p>` : nothing}
      <div>
        <button class="btn" type="button" data-study-course=${id}>Practise ${name}</button>
        <p class="soft">3 original questions · answers explained</p>
      </div>
    </section>`,
  )}
</div>`

const toCourses = ({ level }: Course) => html`<div>
  <button class="btn plain" type="button" data-study-list>
    ${level === 'entrance' ? '← Common Entrance subjects' : '← University courses'}
  </button>
</div>`

const CONTROLS = {
  answer: 'data-study-answer',
  back: { 'data-study-prev': '' },
  on: { 'data-study-next': '' },
}

const quiz = (course: Course) => html`${toCourses(course)}
  <section class="card stack" data-study-focus tabindex="-1">
    <p class="kicker">${course.name} · Original practice</p>
    <h2>${progress(study.run)}</h2>
    <p class="as-written"><b>${study.run.questions[study.run.at]!.text}</b></p>
    ${answers(study.run, CONTROLS)}
  </section>`

const result = (course: Course) => html`${toCourses(course)}
  <section class="card stack" data-study-focus tabindex="-1">
    <h2>Your result: ${resultOf(study.run)}</h2>
    <p>${course.name} · Original Tavro practice</p>
    ${review(study.run, ({ why }) => html`<p>${why}</p>`)}
    <p class="soft">Results stay only while this practice is open.</p>
    <div><button class="btn" type="button" data-study-course=${course.id}>Try again</button></div>
  </section>`
