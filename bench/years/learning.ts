/*
 * Builds a school of classes with their enrolments, lessons, homework, submissions and talk, and
 * debates with their players, then asks what a member's pages ask. Rows find their parent by
 * arithmetic on n, so the amounts and the divisors belong together.
 */
import { ANYBODY, ME, one, rows, text, type Years } from '../years.ts'

/**
 * Gives the asking member every 300th row, so that their own pages have something to show: 8 of
 * the first 2400 enrolments and 26 of the first 8000 submissions.
 */
const STUDENT = `case when n % 300 = 0 then ${ME} else ${ANYBODY} end`

/**
 * Each divisor is the child's yearly amount over the parent's: 2400 enrolments for 80 classes make
 * n / 30, 8000 submissions for 400 pieces of homework make n / 20. Change one amount and its
 * divisor must follow. The division is of whole numbers, so n = 59 gives 1 + 1, class 2. The
 * limits n > 60 and n > 3 do not grow with the years: sixty classes stay unarchived and three
 * debates stay waiting.
 */
export default {
  written: [
    rows(
      'dc_classes',
      { aYear: 80 },
      {
        id: one('lesson'),
        title: `'Class ' || n`,
        subject: `'Maths'`,
        description: text(300),
        teacher_id: ANYBODY,
        approved: 'true',
        archived: 'n > 60',
        created_at: 'at',
      },
    ),
    rows(
      'dc_enrollments',
      { aYear: 2400 },
      { class_id: one('lesson', '1 + n / 30'), student_id: STUDENT, created_at: 'at' },
    ),
    rows(
      'dc_materials',
      { aYear: 800 },
      {
        class_id: one('lesson', '1 + n / 10'),
        title: `'Lesson ' || n`,
        kind: `'note'`,
        body: text(1000),
        created_at: 'at',
      },
    ),
    rows(
      'dc_assignments',
      { aYear: 400 },
      {
        id: one('homework'),
        class_id: one('lesson', '1 + n / 5'),
        title: `'Homework ' || n`,
        created_at: 'at',
      },
    ),
    rows(
      'dc_submissions',
      { aYear: 8000 },
      {
        assignment_id: one('homework', '1 + n / 20'),
        class_id: one('lesson', '1 + n / 100'),
        student_id: STUDENT,
        body: text(300),
        created_at: 'at',
      },
    ),
    rows(
      'dc_announcements',
      { aYear: 400 },
      { class_id: one('lesson', '1 + n / 5'), body: text(100), created_at: 'at' },
    ),
    rows(
      'dc_events',
      { aYear: 400 },
      { class_id: one('lesson', '1 + n / 5'), title: `'Exam'`, starts_at: 'at', created_at: 'at' },
    ),
    rows(
      'dc_posts',
      { aYear: 4000 },
      { class_id: one('lesson', '1 + n / 50'), author_id: ANYBODY, body: text(100), created_at: 'at' },
    ),
    rows(
      'app.arenas',
      { aYear: 100 },
      {
        id: one('arena'),
        kind: `'debate'`,
        title: `'Debate ' || n`,
        host_id: ANYBODY,
        status: `case when n > 3 then 'finished' else 'waiting' end`,
        created_at: 'at',
      },
    ),
    rows(
      'app.arena_players',
      { aYear: 800 },
      { arena_id: one('arena', '1 + n / 8'), member_id: ANYBODY, team: `'For'`, joined_at: 'at' },
    ),
  ],
  questions: {
    'classes of the Digital Classroom': { ask: `dc_home()` },
    'a search for a class': {
      ask: `dc_home('maths')`,
      because: 'looks through all, once somebody has typed',
    },
    'the member’s classes': { ask: `select class_id from dc_enrollments where student_id = ${ME}` },
    'debates and spelling bees': { ask: `tav_arena('list')` },
    'how a class does': { ask: `dc_class_counts(${one('lesson', '1')})` },
  },
} satisfies Years
