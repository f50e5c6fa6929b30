/*
 * Checks who may do what with classes, lessons, homework, quizzes, posts and fees, by running SQL
 * against a test database as several kinds of people. The setup opens one database and fills it
 * once for the whole file. A large table of statements then lists who succeeds with each, and
 * later tests follow single rules through several steps. The statements in the table leave no
 * trace, but the later tests keep what they write, so their order counts: the last one, for
 * example, approves the class that earlier tests need to find waiting.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { Caller } from '../../platform/ground.ts'
import { openTown, signedIn, type Town, visitor } from './town.ts'

/**
 * Pads the number to the twelve digits of the last group, so id(5) ends in 000000000005 and the
 * whole is a well-formed UUID. Ids known beforehand are needed because the table of statements
 * below is built while the file loads, before any row exists.
 */
const id = (number: number) => `80000000-0000-4000-8000-${String(number).padStart(12, '0')}`
const [maths, waiting, paid, lost] = [id(1), id(2), id(3), id(4)]
const [homework, quiz, post, answer] = [id(5), id(6), id(7), id(8)]
/**
 * The single quotes belong to the constant, so it can be put into SQL text as a finished literal.
 * "answer" is a place in "options" counted from 0: the first question has 1, which is "2", and the
 * second has 0, which is "4". Sending '{1,0}' therefore gets both right.
 */
const questions = `'[{"q": "1 + 1?", "options": ["1", "2", "3"], "answer": 1}, {"q": "2 + 2?", "options": ["4", "5"], "answer": 0}]'`

/**
 * Filled in beforeAll, so only code that runs inside a test or hook may read these. Tables given
 * to test.each are evaluated earlier, which is why they name people by strings and look them up in
 * `people` later.
 */
let town: Town
let people: Record<string, Caller>
let student: Caller
let teacher: Caller
let moderator: Caller
const idOf = ({ claims }: Caller) => claims.sub as string

beforeAll(async () => {
  town = await openTown()
  const [other, formerTeacher, staff] = [await town.caller(), await town.caller(), await town.member()]
  // One member signed in twice: with 'aal2' as moderator, and below without it. Both callers share
  // an id, so any difference between their rights comes from the second step alone.
  const second = await town.member({ moderator: true })
  ;[student, teacher, moderator] = [await town.caller(), await town.caller(), signedIn(second.id, 'aal2')]
  // The keys are the names that the expected lists use, and their order matters: the lists are
  // compared as plain strings, so a new person must be added in the same place here and in each
  // list that should hold them.
  people = {
    visitor,
    other,
    student,
    teacher,
    'former teacher': formerTeacher,
    'moderator without the second step': signedIn(second.id),
    moderator,
    'staff for live': signedIn(staff.id, 'aal2'),
  }
  // Parents go in before the rows that point to them. Maths is approved and free, Waiting is not
  // approved, Paid costs 150000 kobo (₦1,500), and the teacher of Lost is not among the hosts.
  // Homework is worth 10 points, so a grade of 10 fits and 11 does not. The answer is stored
  // without a class, yet it is later found by class_id, so the database fills that column in.
  await town.sql(`
    insert into hosts values ('${idOf(teacher)}');
    insert into app.staff_access (member_id, title, duties, accepted_at) values ('${staff.id}', 'Helper', '{live}', now());
    insert into dc_classes (id, title, teacher_id, approved, price_kobo) values
      ('${maths}', 'Maths', '${idOf(teacher)}', true, 0), ('${waiting}', 'Waiting', '${idOf(teacher)}', false, 0),
      ('${paid}', 'Paid', '${idOf(teacher)}', true, 150000), ('${lost}', 'Lost', '${idOf(formerTeacher)}', true, 0);
    insert into dc_enrollments (class_id, student_id) values ('${maths}', '${idOf(student)}');
    insert into dc_materials (class_id, title, kind, body) values ('${maths}', 'One', 'note', 'Read'), ('${lost}', 'One', 'note', 'Read');
    insert into dc_assignments (id, class_id, title, points) values ('${homework}', '${maths}', 'Homework', 10);
    insert into dc_submissions (id, assignment_id, student_id, body) values ('${answer}', '${homework}', '${idOf(student)}', 'Mine');
    insert into dc_quizzes (id, class_id, title, questions) values ('${quiz}', '${maths}', 'Quiz', ${questions});
    insert into dc_quiz_attempts (quiz_id, class_id, student_id, score, total) values ('${quiz}', '${maths}', '${idOf(student)}', 1, 2);
    insert into dc_announcements (class_id, body) values ('${maths}', 'Welcome');
    insert into dc_posts (id, class_id, author_id, body) values ('${post}', '${maths}', '${idOf(student)}', 'Why?');
    insert into dc_events (class_id, title, starts_at) values ('${maths}', 'Lesson', now());`)
})
afterAll(() => town.close())

/**
 * Everyone in `people` except the visitor, in the order of its keys.
 */
const members =
  'other, student, teacher, former teacher, moderator without the second step, moderator, staff for live'
const inClass = 'student, teacher, moderator'
const teaching = 'teacher, moderator'
/**
 * Values are pasted in as SQL, so callers bring their own quotes. Author columns are left out on
 * purpose, to let the database set them; the case 'write as another' names one and must fail.
 * `returning id` makes a successful insert give back a row.
 */
const add = (table: string, columns: string, values: string) =>
  `insert into ${table} (class_id, ${columns}) values ('${maths}', ${values}) returning id`

// An empty list of names means that nobody may do it. Changes end in `returning` because in
// Postgres an update or delete that matches no row is no error: 'leave' raises nothing for a
// teacher who is not enrolled, and only the missing row tells it from success. Reads use `select
// from` without columns where the row alone matters. The quiz is the exception: its title and its
// questions are asked for separately, since the questions hold the right answers and are closed
// even to the teacher.
test.each<[what: string, statement: string, who: string]>([
  ['find a class', `select from dc_classes where id = '${maths}'`, members],
  [
    'see one that waits',
    `select from dc_classes where id = '${waiting}'`,
    'teacher, moderator, staff for live',
  ],
  ['make one', `insert into dc_classes (title) values ('New') returning id`, 'teacher'],
  [
    'make one that is approved',
    `insert into dc_classes (title, approved) values ('New', true) returning id`,
    '',
  ],
  [
    'make one for somebody else',
    `insert into dc_classes (title, teacher_id) values ('New', '${id(99)}') returning id`,
    '',
  ],
  ['change it', `update dc_classes set title = 'Sums' where id = '${maths}' returning id`, teaching],
  ['approve it by hand', `update dc_classes set approved = true where id = '${waiting}' returning id`, ''],
  ['remove it', `delete from dc_classes where id = '${maths}' returning id`, ''],
  ['approve it', `select dc_review_class('${waiting}', true)`, 'moderator, staff for live'],
  ['decline one that runs', `select dc_review_class('${maths}', false)`, ''],

  ['know who is in', `select from dc_enrollments where class_id = '${maths}'`, inClass],
  [
    'join',
    `insert into dc_enrollments (class_id) values ('${maths}') returning class_id`,
    'other, former teacher, moderator without the second step, staff for live',
  ],
  [
    'join one that waits',
    `insert into dc_enrollments (class_id) values ('${waiting}') returning class_id`,
    '',
  ],
  ['join without paying', `insert into dc_enrollments (class_id) values ('${paid}') returning class_id`, ''],
  ['leave', `delete from dc_enrollments where class_id = '${maths}' returning class_id`, 'student'],

  ['read lessons', `select from dc_materials where class_id = '${maths}'`, inClass],
  [
    'read those of a class that has lost its teacher',
    `select from dc_materials where class_id = '${lost}'`,
    'moderator',
  ],
  ['add a lesson', add('dc_materials', 'title, kind, body', `'Two', 'note', 'Read'`), teaching],
  ['remove lessons', `delete from dc_materials where class_id = '${maths}' returning id`, teaching],

  ['read homework', `select from dc_assignments where class_id = '${maths}'`, inClass],
  ['set homework', add('dc_assignments', 'title', `'Two'`), teaching],
  ['remove homework', `delete from dc_assignments where class_id = '${maths}' returning id`, teaching],

  ['read answers', `select from dc_submissions where class_id = '${maths}'`, inClass],
  [
    'change an answer',
    `update dc_submissions set body = 'Better' where id = '${answer}' returning id`,
    'student',
  ],
  ['mark it', `update dc_submissions set grade = 10 where id = '${answer}' returning id`, teaching],
  ['mark it above all marks', `update dc_submissions set grade = 11 where id = '${answer}' returning id`, ''],
  ['remove it', `delete from dc_submissions where id = '${answer}' returning id`, ''],

  ['see that there is a quiz', `select id, title from dc_quizzes where class_id = '${maths}'`, inClass],
  ['read the right answers', `select questions from dc_quizzes where class_id = '${maths}'`, ''],
  ['make a quiz', add('dc_quizzes', 'title, questions', `'Two', ${questions}`), teaching],
  ['remove a quiz', `delete from dc_quizzes where id = '${quiz}' returning id`, teaching],
  ['open a quiz', `select dc_quiz_take('${quiz}')`, inClass],
  ['take a quiz', `select dc_quiz_submit('${quiz}', '{1,0}')`, 'student'],
  ['read attempts', `select from dc_quiz_attempts where class_id = '${maths}'`, inClass],
  [
    'write an attempt',
    `insert into dc_quiz_attempts (quiz_id, class_id, student_id, score, total)
    values ('${quiz}', '${maths}', auth.uid(), 2, 2) returning id`,
    '',
  ],

  ['read notices', `select from dc_announcements where class_id = '${maths}'`, inClass],
  ['post a notice', add('dc_announcements', 'body', `'Hello'`), teaching],
  ['remove notices', `delete from dc_announcements where class_id = '${maths}' returning id`, teaching],

  ['read the board', `select from dc_posts where class_id = '${maths}'`, inClass],
  ['write on it', add('dc_posts', 'body', `'Hello'`), inClass],
  ['answer there', add('dc_posts', 'body, parent_id', `'Because', '${post}'`), inClass],
  ['write as another', add('dc_posts', 'body, author_id', `'Hello', '${id(99)}'`), ''],
  ['remove a post', `delete from dc_posts where id = '${post}' returning id`, inClass],

  ['read dates', `select from dc_events where class_id = '${maths}'`, inClass],
  ['add a date', add('dc_events', 'title, starts_at', `'Lesson', now()`), teaching],
  ['remove dates', `delete from dc_events where class_id = '${maths}' returning id`, teaching],
])('%s', async (_, statement, who) => {
  // Each person's attempt has to be undone before the next one's. 'remove lessons' expects both
  // teacher and moderator to get rows back, and the moderator would find none if the teacher's
  // delete had stayed.
  expect(await town.whoMay(people, statement)).toBe(who)
})

describe('the home', () => {
  // Squeezes each list into one string of titles, found and total, such as 'Maths 1/1'. Titles are
  // sorted here, so the order in which the database returns them is not checked. A list without
  // classes starts with a space, as in ' 0/1'.
  const names = async (who: Caller, text = '', most = 60) => {
    type Lists = Record<string, { total: number; found: number; classes: { title: string }[] }>
    const lists = (await town.ask(who, 'dc_home($1, $2)', text, most)) as Lists
    return Object.fromEntries(
      Object.entries(lists).map(([name, { total, found, classes }]) => [
        name,
        `${classes.map(({ title }) => title).sort()} ${found}/${total}`,
      ]),
    )
  }

  // toEqual also fails on a list that should not be there. A class already under `mine` or `teach`
  // is left out of `browse`: the student sees Maths only as their own, and the moderator, who gets
  // all four under `teach`, has no `browse` at all.
  test.each([
    ['student', { mine: 'Maths 1/1', browse: 'Lost,Paid 2/2' }],
    ['teacher', { teach: 'Maths,Paid,Waiting 3/3', browse: 'Lost 1/1', review: 'Waiting 1/1' }],
    ['former teacher', { browse: 'Lost,Maths,Paid 3/3' }],
    ['moderator', { teach: 'Lost,Maths,Paid,Waiting 4/4', review: 'Waiting 1/1' }],
    ['staff for live', { browse: 'Lost,Maths,Paid 3/3', review: 'Waiting 1/1' }],
  ])('shows a %s their lists', async (who, expected) => {
    expect(await names(people[who]!)).toEqual(expected)
  })

  test('finds a class by what is said of it and by its teacher, and shows the newest', async () => {
    // The name is read back from the profile because the setup never chose one.
    const [{ name }] = (await town.sql('select display_name as name from profiles where id = $1', [
      idOf(teacher),
    ])) as [{ name: string }]
    // Puts Paid a day behind Lost, so it is certain which of the two is newer when only one may be
    // shown below.
    await town.sql(
      `update dc_classes set level = 'JSS 2', created_at = now() - interval '1 day' where id = $1`,
      [paid],
    )
    // Case and extra spaces do not count: ' jss  2' finds 'JSS 2'. The total keeps counting what
    // the search leaves out, hence 0/1 for their own class and 1/2 for the rest.
    expect(await names(student, ' jss  2')).toEqual({ mine: ' 0/1', browse: 'Paid 1/2' })
    expect(await names(student, name.toUpperCase())).toMatchObject({ mine: 'Maths 1/1' })
    // Newer classes of others take no room from the member's own.
    expect(await names(student, '', 1)).toEqual({ mine: 'Maths 1/1', browse: 'Lost 2/2' })
  })
})

test('nobody reads of a class by its figures what they may not read there', async () => {
  const other = people.other!
  // The student's figures come first to prove that there is something to count, so the zeros below
  // mean hidden and not empty.
  expect(await town.ask(student, 'dc_class_counts($1)', maths)).toMatchObject({ materials: 1, posts: 1 })
  expect(await town.ask(other, 'dc_class_counts($1)', maths)).toMatchObject({ materials: 0, posts: 0 })
  // Someone outside the class gets an empty answer here, not an error, in the same shape as a full
  // one.
  expect(await town.ask(other, 'dc_gradebook($1)', maths)).toEqual({
    homework: [],
    quizzes: [],
    students: [],
  })
  expect(await town.ask(other, 'dc_tallies($1)', maths)).toEqual({ homework: {}, quizzes: {} })
})

// Each entry breaks the format in one way. In the third, two options have the places 0 and 1, so
// an answer of 2 points past the end.
test.each([
  ['no question', '[]'],
  ['one answer', '[{"q": "Yes?", "options": ["Yes"], "answer": 0}]'],
  ['a right answer that is not there', '[{"q": "Yes?", "options": ["Yes", "No"], "answer": 2}]'],
  ['no right answer', '[{"q": "Yes?", "options": ["Yes", "No"]}]'],
  ['a number for an answer', '[{"q": "Yes?", "options": ["Yes", 2], "answer": 0}]'],
  ['something else in it', '[{"q": "Yes?", "options": ["Yes", "No"], "answer": 0, "more": 1}]'],
  ['no list', '{"q": "Yes?"}'],
])('a quiz with %s is refused', async (_, questions) => {
  const insert = `insert into dc_quizzes (class_id, title, questions) values ($1, 'Quiz', $2)`
  // The teacher may add quizzes to this class, so a refusal can only come from the content.
  // Looking for 'check constraint' makes sure that the table itself refuses, whichever way the row
  // arrives.
  expect(await town.try(teacher, insert, [maths, questions])).toContain('check constraint')
})

test('an answer stays as it is once it is marked, and says how often it was changed before', async () => {
  // Works on the seeded answer, whose text is 'Mine', and keeps what it writes, so the calls below
  // build on each other.
  const change = (body: string) =>
    town.as(student, `update dc_submissions set body = $2 where id = $1 returning changes`, [answer, body])
  expect(await change('Better')).toEqual([{ changes: 1 }])
  // The same text again is not a change, so the count stays at 1.
  expect(await change('Better')).toEqual([{ changes: 1 }])
  // From here on the answer is marked, which closes its text to the student.
  await town.as(teacher, `update dc_submissions set grade = 7 where id = $1`, [answer])
  await expect(change('Best')).rejects.toThrow('Your teacher has already marked this answer.')
  const grade = `update dc_submissions set grade = 10 where id = '${answer}'`
  expect(await town.try(student, grade)).toContain('Only your teacher can mark this answer.')
})

test('a quiz is marked by the database, and a repeated call is one attempt', async () => {
  // The last argument names the attempt. The caller makes it up, so a call sent again can be
  // recognised as the same attempt.
  const submit = (answers: string, attempt: string) =>
    town.ask(student, 'dc_quiz_submit($1, $2, $3)', quiz, answers, attempt)
  const attempt = crypto.randomUUID()
  // Counted first because the setup has already stored an attempt.
  const before = await town.sql('select from dc_quiz_attempts')
  // Both rounds send the same attempt and must get the same result. Of '{1,-1}' the 1 is right and
  // -1 matches no option, which gives 1 of 2.
  for (let i = 0; i < 2; i++)
    expect(await submit('{1,-1}', attempt)).toEqual({
      score: 1,
      total: 2,
      answers: [1, 0],
      results: [true, false],
    })
  expect(await submit('{}', crypto.randomUUID())).toMatchObject({ score: 0, total: 2 })
  // Two more rows from three calls: one for the repeated attempt and one for the empty answers,
  // which count as an attempt with a score of 0.
  expect(await town.sql('select from dc_quiz_attempts')).toHaveLength(before.length + 2)
  // The answer tells what is right: another student does not get it without an attempt of their own.
  await town.sql('insert into dc_enrollments (class_id, student_id) values ($1, $2)', [
    maths,
    idOf(people.other!),
  ])
  // The enrolment above is needed so that this refusal is about the attempt, which belongs to the
  // first student, and not about being outside the class.
  expect(await town.try(people.other!, 'select dc_quiz_submit($1, $2, $3)', [quiz, '{}', attempt])).toContain(
    'Open this quiz again',
  )
})

describe('a class fee', () => {
  const begin = (who: Caller, naira = 1500) =>
    town.try(who, `select tav_pay_begin('class_fee', ${naira}, 'a@arkelo.test', '${paid}')`)
  // Begins a payment and returns a function that reports it as paid. Keeping the two apart lets a
  // test have several payments open at once and report the same one twice. Payments begin in naira
  // and are reported in kobo, so 1500 becomes 150000.
  const pay = async (who: Caller) => {
    const [begun] = await town.as<{ reference: string }>(
      who,
      `select tav_pay_begin('class_fee', 1500, 'a@arkelo.test', $1) ->> 'reference' as reference`,
      [paid],
    )
    return () => town.sql(`select srv_payment_heard($1, 'success', 150000, 'NGN')`, [begun!.reference])
  }
  const isIn = async (who: Caller) =>
    (await town.sql('select from dc_enrollments where class_id = $1 and student_id = $2', [paid, idOf(who)]))
      .length > 0

  test('lets in once; who leaves pays again, and a second payment is shown to moderators', async () => {
    // Both must begin before either is paid, because a member of the class can no longer begin
    // one, as the check below shows.
    const [first, second] = [await pay(student), await pay(student)]
    await first()
    expect(await isIn(student)).toBe(true)
    expect(await begin(student)).toContain('You are in this class already.')
    // The student is in already, so this money buys nothing: it must show up in the moderators'
    // log and in a notice to the student.
    await second()
    expect(
      await town.sql(`select from mod_log where action = 'must give back a second class fee of'`),
    ).toHaveLength(1)
    const notices = `select body from member_notices where title like 'Your ₦1,500%comes back'`
    expect(await town.as(student, notices)).toHaveLength(1)
    await town.as(student, 'delete from dc_enrollments where class_id = $1', [paid])
    // Reports the first payment again after the student has left. It was used up by the first
    // entry, so it must not let them back in.
    await first()
    expect(await isIn(student)).toBe(false)
  })

  test('is the class’s own, and not asked from whoever may not take part', async () => {
    // The amount is sent by the caller, so the database has to compare it with the price of the
    // class: 100 is refused against 1500.
    expect(await begin(people.other!, 100)).toContain('The price is now ₦1,500.')
    expect(await begin(teacher)).toContain('You teach this class.')
    expect(await begin(await town.caller({ suspended: true }))).toContain('Your account is suspended')
  })
})

test('a class stays with its students when the account of its teacher goes', async () => {
  // A teacher of its own for this test, because the account is deleted below and the shared
  // teacher is still needed.
  const gone = await town.caller()
  await town.sql('insert into hosts values ($1)', [idOf(gone)])
  const make = async (title: string) =>
    (
      await town.as<{ id: string }>(gone, 'insert into dc_classes (title) values ($1) returning id', [title])
    )[0]!.id
  const [kept, waits] = [await make('Kept'), await make('Never approved')]
  // Approval has to come before the enrolment, since nobody can join a class that waits.
  await town.as(moderator, 'select dc_review_class($1, true)', [kept])
  await town.as(student, 'insert into dc_enrollments (class_id) values ($1)', [kept])
  await town.sql('delete from auth.users where id = $1', [idOf(gone)])
  const join = `insert into dc_enrollments (class_id) values ('${kept}')`
  // The class is still approved, but without a teacher it takes no new students. Those who are in
  // stay in, as the next check shows.
  expect(await town.try(people.other!, join)).toContain('This class is not open.')
  expect(
    await town.as(student, 'select class_id from dc_enrollments where class_id = $1', [kept]),
  ).toHaveLength(1)
  // A moderator can carry on the class, and its student can read what is added.
  await town.as(
    moderator,
    `insert into dc_materials (class_id, title, kind, body) values ($1, 'One', 'note', 'Read')`,
    [kept],
  )
  expect(await town.as(student, 'select from dc_materials where class_id = $1', [kept])).toHaveLength(1)
  // Declining a class that was never approved deletes its row, whereas the table above expects
  // nobody to be able to decline Maths, which runs.
  await town.as(moderator, 'select dc_review_class($1, false)', [waits])
  expect(await town.sql('select from dc_classes where id = $1', [waits])).toEqual([])
})

test('staff leave their own class to others', async () => {
  const own = await town.sql<{ id: string }>(
    `insert into dc_classes (title, teacher_id, approved) values ('Mine', $1, false) returning id`,
    [idOf(people['staff for live']!)],
  )
  // In the table above 'staff for live' may approve a class of another teacher, so only the
  // ownership set here can be what leaves them out.
  expect(await town.whoMay(people, `select dc_review_class('${own[0]!.id}', true)`)).toBe('moderator')
})

test('the teacher hears what became of a new class', async () => {
  // This approval stays, unlike the attempts made through whoMay, so tests that need Waiting to
  // wait belong above this one.
  await town.as(moderator, 'select dc_review_class($1, true)', [waiting])
  const [notice] = await town.as(teacher, 'select title, address from member_notices')
  expect(notice).toEqual({ title: 'Your class was approved', address: `#class-${waiting}` })
})
