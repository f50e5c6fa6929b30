import type { Page } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible'
import { openTools } from '../../../tests/support/moderator-tools'
import { said } from '../../../tests/support/said'
import { shot } from '../../../tests/support/shot'
import { askForCode, codeFor } from '../../../tests/support/sign-in'
import { expect, type JourneyTown, loseAnswers, type Member, test } from '../../../tests/support/town'

test.beforeEach(({ town }) => town.sql('delete from dc_classes'))

const open = async (page: Page) => {
  await page.goto('/')
  await page.evaluate(() => window.TavroDigitalClassroom.open())
}
const tap = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()
const section = (page: Page, name: string) => page.getByLabel('Go to').selectOption(name)

async function host(town: JourneyTown): Promise<Member> {
  const member = await town.member()
  await town.sql('insert into hosts values ($1)', [member.id])
  return member
}

/** A class that runs, with these students. */
async function makeClass(town: JourneyTown, teacher: Member, title: string, students: Member[], kobo = 0) {
  const [made] = await town.sql<{ id: string }>(
    'insert into dc_classes (title, teacher_id, approved, price_kobo) values ($1, $2, true, $3) returning id',
    [title, teacher.id, kobo],
  )
  await town.sql('insert into dc_enrollments (class_id, student_id) select $1, unnest($2::uuid[])', [
    made!.id,
    students.map(({ id }) => id),
  ])
  return made!.id
}

test('a teacher opens a class, a moderator approves it, and a student learns in it', async ({
  town,
  memberPage,
}) => {
  test.slow()
  const [ada, tunde] = [await host(town), await town.member()]
  const teacher = await memberPage(ada)
  await open(teacher)
  await tap(teacher, '+ Create a class')
  await tap(teacher, 'Create class')
  await expect(teacher.getByText('Please give the class a title.')).toBeVisible()
  await expect(teacher.getByLabel('Title')).toBeFocused()
  await teacher.getByLabel('Title').fill('Night maths')
  // Escape is for the room, not for a form that is being filled in.
  await teacher.keyboard.press('Escape')
  await tap(teacher, 'Create class')
  await expect(teacher.getByText('Waiting for a moderator to approve this class.')).toBeVisible()
  await shot(teacher, 'classroom-new')

  const moderator = await memberPage(await town.member({ moderator: true }))
  await moderator.goto('/')
  const tools = await openTools(moderator)
  await tools.getByRole('button', { name: /^Classes to approve\s*\d/ }).click()
  await expect(moderator.getByRole('button', { name: /^Approvals/ })).toBeInViewport({ ratio: 1 })
  const card = moderator.locator('article', { hasText: 'Night maths' })
  await card.getByRole('button', { name: 'Approve' }).click()
  await expect(said(moderator)).toHaveText('Class approved — students can see it now.')
  await expect(card).toHaveCount(0)

  const student = await memberPage(tunde)
  await open(student)
  await student.getByRole('group', { name: 'Choose classes' }).getByText('Find a class').click()
  await student.getByLabel('Search classes').fill('night')
  await student.getByRole('button', { name: /Night maths/ }).click()
  await tap(student, 'Join this class')
  await expect(student.locator('.dc-tile')).toHaveCount(6)
  await shot(student, 'classroom-class')
  await expectAccessible(student, '#dcRoom')

  await section(teacher, 'Lessons')
  // Many tap everything twice: the second tap, beside the form, does not close it.
  await teacher.getByRole('button', { name: '+ Add a lesson' }).dblclick()
  await teacher.getByLabel('Title').fill('Fractions')
  await teacher.getByLabel('Type').selectOption('video')
  await teacher.getByLabel('Link (YouTube').fill('youtu.be/abcdefghijk')
  await tap(teacher, 'Add lesson')
  await expect(teacher.getByText('Please paste a valid link')).toBeVisible()
  await teacher.getByLabel('Link (YouTube').fill('HTTPS://youtu.be/abcdefghijk')
  await tap(teacher, 'Add lesson')
  await expect(teacher.locator('iframe[title="Fractions"]')).toBeVisible()

  await section(teacher, 'Homework')
  await tap(teacher, '+ Set homework')
  await teacher.getByLabel('Title').fill('Cut a yam')
  await tap(teacher, 'Set homework')
  await expect(teacher.getByText('0 turned in · 0 marked')).toBeVisible()

  await section(student, 'Homework')
  await tap(student, 'Do homework')
  await student.getByLabel('Your answer').fill('Four parts')
  await tap(student, 'Turn in')
  await expect(said(student)).toHaveText('Homework turned in.')

  await section(teacher, 'Class overview')
  await section(teacher, 'Homework')
  await tap(teacher, 'View & mark')
  await expect(teacher.getByText('Four parts')).toBeVisible()
  await tap(student, 'Edit my answer')
  await student.getByLabel('Your answer').fill('Five parts')
  await tap(student, 'Turn in')
  await expect(student.locator('dialog[open]')).toHaveCount(0)
  await expectAccessible(teacher, 'dialog')
  const mark = teacher.getByLabel('Mark (out of 100)')
  await mark.pressSequentially('8.')
  // The page is drawn anew whenever somebody writes something.
  await teacher.evaluate(() => window.TavroCommunity.refreshInterface())
  await mark.pressSequentially('5')
  await expect(mark).toHaveValue('8.5')
  await mark.fill('120')
  await tap(teacher, 'Save mark')
  await expect(teacher.getByText('This answer has changed since you opened it.')).toBeVisible()
  await expect(teacher.getByText('Five parts')).toBeVisible()
  await tap(teacher, 'Save mark')
  await expect(teacher.getByText('100/100')).toBeVisible()
  await tap(teacher, 'Close')
  await expect(teacher.getByText('1 turned in · 1 marked')).toBeVisible()
  // The student's list is from before the mark, and learns of it as soon as they go on.
  await tap(student, 'Edit my answer')
  await expect(student.getByText('Marked: 100/100')).toBeVisible()
  await tap(student, 'Cancel')
  await tap(student, 'See my answer')
  const link = student.getByLabel('Link (optional)')
  await expect(link).toHaveValue('')
  await expect(link).not.toBeEditable()
  await student.locator('dialog').getByText('Close').last().click()

  await section(teacher, 'Quizzes')
  await tap(teacher, '+ Make a quiz')
  await teacher.getByLabel('Quiz title').fill('Quick quiz')
  for (const n of [1, 2]) {
    await teacher.getByLabel(`Question ${n}`, { exact: true }).fill(`What is ${n} + ${n}?`)
    const block = teacher.getByRole('group', { name: `Question ${n}` })
    await block.getByRole('textbox', { name: 'Answer 1' }).fill(String(n + n))
    await block.getByRole('textbox', { name: 'Answer 3' }).fill('9')
    await teacher.keyboard.press('Enter')
    if (n === 1) await tap(teacher, '+ Add another question')
  }
  await tap(teacher, 'Save quiz')
  await expect(teacher.getByText('0 attempts')).toBeVisible()

  await section(student, 'Quizzes')
  await tap(student, 'Start quiz')
  await student.getByLabel('2', { exact: true }).check()
  // The phone loads the page anew: the quiz is there, with what was chosen.
  await student.reload()
  await expect(student.getByLabel('2', { exact: true })).toBeChecked()
  await tap(student, 'Back to class')
  await tap(student, 'Start quiz')
  await expect(student.getByLabel('2', { exact: true })).toBeChecked()
  await tap(student, 'Submit answers')
  await expect(student.getByText('1 / 2')).toBeVisible()
  await expect(student.getByText('Well done.')).toBeVisible()
  await expect(student.getByText('✗')).toHaveCount(0)
  await shot(student, 'classroom-quiz')
  await student.locator('.dc-content').getByRole('button', { name: 'Back to class' }).click()
  await expect(student.getByText('1/2', { exact: true })).toBeVisible()
  await tap(student, 'Try again')
  for (const answer of ['2', '4']) await student.getByLabel(answer, { exact: true }).check()
  await tap(student, 'Submit answers')
  await expect(student.getByText('Excellent — all correct!')).toBeVisible()
  await student.locator('.dc-content').getByRole('button', { name: 'Back to class' }).click()
  await expect(student.getByText('2/2', { exact: true })).toBeVisible()
  await section(student, 'Class overview')
  await student.getByRole('button', { name: 'Join a live lesson' }).click()
  // Whoever comes from the classroom finds the whole view at once.
  await expect(student.getByText('To host, send a request for moderator approval.')).toBeVisible()
  await section(teacher, 'Gradebook')
  await expect(teacher.getByRole('row', { name: new RegExp(`^${tunde.name}`) })).toContainText('100%')
})

test('a link to a class leads there through the sign-in', async ({ town, page }) => {
  const tunde = await town.member()
  const id = await makeClass(town, await host(town), 'Linked', [])
  await page.goto(`/#class-${id}`)
  await askForCode(page, tunde.email)
  await page.getByLabel('Sign-in code from the email').fill(await codeFor(town, tunde.email))
  await tap(page, 'Sign in')
  await expect(page.getByRole('heading', { name: 'Linked' })).toBeVisible()
})

test('a class is open again after a reload, and not over the place to which a link has led', async ({
  town,
  memberPage,
}) => {
  const tunde = await town.member()
  const id = await makeClass(town, await host(town), 'Kept', [tunde])
  const page = await memberPage(tunde)
  await page.goto(`/#class-${id}`)
  await section(page, 'Lessons')
  await page.reload()
  await expect(page.getByText('No lessons have been added yet.')).toBeVisible()
  await page.goto('/about/')
  await page.goto('/#calendar')
  await expect(page.getByRole('button', { name: 'Open categories' })).toBeVisible()
  await page.waitForLoadState('networkidle')
  await expect(page.locator('#dcRoom')).toBeHidden()
})

test('the way back from a class leads to where it was found', async ({ town, memberPage }) => {
  const [ada, tunde] = [await host(town), await town.member()]
  for (let n = 0; n < 12; n++) await makeClass(town, ada, `Far ${n}`, [tunde])
  const page = await memberPage(tunde)
  await open(page)
  await page.getByRole('button', { name: /^Far 0/ }).click()
  await expect(page.locator('.dc-tile')).toHaveCount(6)
  await tap(page, 'All classes')
  await expect(page.getByRole('button', { name: /^Far 0/ })).toBeInViewport()
})

test('with large letters the room keeps its way out', async ({ town, memberPage }) => {
  const tunde = await town.member()
  const id = await makeClass(town, await host(town), 'Large', [tunde])
  const page = await memberPage(tunde)
  await page.goto(`/#class-${id}`)
  await section(page, 'Homework')
  await page.evaluate(() => document.documentElement.style.setProperty('font-size', '200%'))
  for (const name of ['Back to class', 'Close the classroom'])
    await expect(page.getByRole('button', { name })).toBeInViewport({ ratio: 1 })
})

test('older classes come at the end of the list, and when somebody looks for them', async ({
  town,
  memberPage,
}) => {
  const ada = await host(town)
  await town.sql(
    `insert into dc_classes (title, teacher_id, approved, created_at)
     select 'Long ' || n, $1, true, now() + interval '1 day' - n * interval '1 second' from generate_series(1, 130) n`,
    [ada.id],
  )
  const page = await memberPage(await town.member())
  await open(page)
  await page.getByRole('group', { name: 'Choose classes' }).getByText('Find a class').click()
  const cards = page.locator('.dc-card')
  await expect(cards).toHaveCount(60)
  await page.getByText('Loading more…').scrollIntoViewIfNeeded()
  await expect(cards).toHaveCount(120)
  await page.getByLabel('Search classes').fill('long 130')
  await expect(cards).toHaveText([/Long 130/])
  await shot(page, 'classroom-find')
  await page.getByLabel('Search classes').fill('')
  await expect(cards).toHaveCount(60)
})

test('whoever edits a class changes only what they have touched', async ({ town, memberPage }) => {
  const ada = await host(town)
  const id = await makeClass(town, ada, 'Edited', [], 1025)
  const page = await memberPage(ada)
  await page.goto(`/#class-${id}`)
  await tap(page, 'Edit')
  await town.sql('update dc_classes set price_kobo = 5075 where id = $1', [id])
  await page.getByLabel('Subject').fill('Sums')
  await tap(page, 'Save')
  await expect(said(page)).toHaveText('Class updated.')
  const [row] = await town.sql('select subject, price_kobo::int as fee from dc_classes where id = $1', [id])
  expect(row).toEqual({ subject: 'Sums', fee: 5075 })

  await tap(page, 'Edit')
  await page.getByLabel('Subject').fill('Numbers')
  await town.sql('delete from hosts where user_id = $1', [ada.id])
  await tap(page, 'Save')
  await expect(page.getByRole('alert')).toHaveText('Could not save. You can no longer change this.')
})

test('on a broken line the classes stay, and whoever has joined reads so', async ({
  town,
  memberPage,
  faults,
}) => {
  const tunde = await town.member()
  await makeClass(town, await host(town), 'Far away', [])
  const page = await memberPage(tunde)
  await page.clock.install()
  await open(page)
  await page.getByRole('group', { name: 'Choose classes' }).getByText('Find a class').click()
  faults.expect(/ERR_/)
  const failure = page.getByText('We could not load your classroom')
  await page.route('**/rest/v1/**', (route) => route.fulfill({ status: 504 }))
  await page.getByLabel('Search classes').fill('far')
  await expect(failure).toBeVisible()
  await page.unrouteAll()
  await tap(page, 'Try again')
  await expect(failure).toHaveCount(0)

  await page.context().setOffline(true)
  await page.getByRole('button', { name: /^Far away/ }).click()
  // Over a broken line the page asks for seven seconds, again and again.
  const isTold = () => page.clock.fastForward(4000).then(() => failure.isVisible())
  await expect.poll(isTold).toBe(true)
  await page.context().setOffline(false)
  await expect(page.getByText('Join to open this class')).toBeVisible()
  await page.route('**/rest/v1/dc_enrollments*', async (route) => {
    if (route.request().method() !== 'POST') return route.continue()
    await route.fetch()
    await route.abort()
  })
  await tap(page, 'Join this class')
  await expect(said(page)).toHaveText('You have joined the class.')
})

test('the gradebook weighs homework and quizzes', async ({ town, memberPage }) => {
  const [ada, tunde] = [await host(town), await town.member()]
  const id = await makeClass(town, ada, 'Sums', [tunde])
  await town.sql(
    `with homework as (insert into dc_assignments (class_id, title, points) values ($1, 'One', 10) returning id),
       quiz as (insert into dc_quizzes (class_id, title, questions)
         values ($1, 'Two', '[{"q": "?", "options": ["a", "b"], "answer": 0}]') returning id)
     select id from homework`,
    [id],
  )
  await town.sql(
    `insert into dc_submissions (assignment_id, student_id, body, grade)
     select id, $2, 'Done', 8 from dc_assignments where class_id = $1`,
    [id, tunde.id],
  )
  await town.sql(
    `insert into dc_quiz_attempts (quiz_id, class_id, student_id, score, total)
     select id, $1, $2, 3, 4 from dc_quizzes where class_id = $1`,
    [id, tunde.id],
  )
  const page = await memberPage(ada)
  await page.goto(`/#class-${id}`)
  await section(page, 'Gradebook')
  await expect(page.getByRole('row', { name: `${tunde.name} 8 3/4 75%` })).toBeVisible()
  await shot(page, 'classroom-gradebook')
  await expectAccessible(page, '#dcRoom')
})

test('an answer from another device is read before it is replaced', async ({ town, memberPage, faults }) => {
  const tunde = await town.member()
  const id = await makeClass(town, await host(town), 'Devices', [tunde])
  await town.sql(`insert into dc_assignments (class_id, title) values ($1, 'Cut a yam')`, [id])
  const [phone, tablet] = [await memberPage(tunde), await memberPage(tunde)]
  for (const page of [phone, tablet]) {
    await page.goto(`/#class-${id}`)
    await section(page, 'Homework')
    // Both see that nothing has been turned in.
    const read = page.waitForResponse(/dc_submissions/)
    await tap(page, 'Do homework')
    await read
    await page.getByLabel('Your answer').fill(page === phone ? 'Four parts' : 'Five parts')
  }
  await tap(phone, 'Turn in')
  await expect(said(phone)).toHaveText('Homework turned in.')
  faults.expect(/409/)
  await tap(tablet, 'Turn in')
  await expect(tablet.getByText('Another answer of yours has arrived.')).toBeVisible()
  await expect(tablet.getByText('Four parts')).toBeVisible()
  expect(await town.sql('select body from dc_submissions')).toEqual([{ body: 'Four parts' }])
  await tap(tablet, 'Turn in')
  await expect(said(tablet)).toHaveText('Homework turned in.')
  expect(await town.sql('select body from dc_submissions')).toEqual([{ body: 'Five parts' }])
})

test('a class with a fee lets in who has paid', async ({ town, memberPage }) => {
  const [ada, tunde] = [await host(town), await town.member()]
  const id = await makeClass(town, ada, 'Paid evening', [], 150_000)
  const page = await memberPage(tunde)
  await open(page)
  await page.getByRole('group', { name: 'Choose classes' }).getByText('Find a class').click()
  await page.getByRole('button', { name: /Paid evening.*₦1,500/ }).click()
  await tap(page, 'Pay ₦1,500 to join')
  const panel = page.getByRole('dialog', { name: 'Join Paid evening' })
  await expect(panel).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(panel).toHaveCount(0)
  await town.sql('update dc_classes set price_kobo = 200000 where id = $1', [id])
  await tap(page, 'Pay ₦1,500 to join')
  await panel.getByRole('button', { name: 'Pay ₦2,000' }).click()
  await page.getByRole('button', { name: 'Pay', exact: true }).click()
  await expect(page.getByRole('heading', { name: "You're enrolled!" })).toBeVisible()
  await tap(page, 'Done')
  await expect(page.locator('.dc-tile')).toHaveCount(6)
  const question = page.waitForEvent('dialog')
  const leaving = tap(page, 'Leave')
  const asked = await question
  expect(asked.message()).toContain('you pay the fee again')
  await asked.dismiss()
  await leaving
})

test('the board keeps what is typed, and a lost answer makes one post', async ({
  town,
  memberPage,
  faults,
}) => {
  const [ada, tunde] = [await host(town), await town.member()]
  await makeClass(town, ada, 'Talk', [tunde])
  const page = await memberPage(tunde)
  await open(page)
  await page.getByRole('button', { name: /^Talk/ }).click()
  await section(page, 'Discussion')
  await page.getByLabel('New discussion post').fill('Why?')
  await page.reload()
  await expect(page.getByLabel('New discussion post')).toHaveValue('Why?')
  faults.expect(/ERR_FAILED|409/)
  await loseAnswers(page, '**/rest/v1/dc_posts*')
  await tap(page, 'Post')
  await expect(said(page)).toHaveText('Could not post. Please try again.')
  await expect(page.locator('#dcNewPost textarea')).toHaveValue('Why?')
  await page.unrouteAll()
  await tap(page, 'Post')
  await expect(page.locator('.comment')).toHaveCount(1)
  expect(await town.sql(`select from dc_posts where body = 'Why?'`)).toHaveLength(1)
  await expect(page.locator('div[data-section=discussion]')).not.toContainText(/comment/i)
  // The device's Back goes one step at a time.
  for (const shown of ['Class overview', '']) {
    await page.evaluate(() => window.tavroBack())
    if (shown) await expect(page.getByLabel('Go to')).toHaveValue('')
    else await expect(page.getByRole('heading', { name: 'My classes' })).toBeVisible()
  }
})

test('staff for live sessions decide about classes, and hear of new ones', async ({ town, memberPage }) => {
  const [ada, helper] = [await host(town), await town.member({ moderator: true })]
  const page = await memberPage(helper)
  // Signed in with the second step, and no moderator any more.
  await town.sql('delete from admins where user_id = $1', [helper.id])
  await town.sql(
    `insert into app.staff_access (member_id, title, duties, accepted_at) values ($1, 'Helper', '{live}', now())`,
    [helper.id],
  )
  await page.goto('/')
  await page.getByRole('button', { name: 'Open categories' }).click()
  const line = page.getByRole('button', { name: /^Classes to approve/ }).first()
  await town.sql('insert into hosts values ($1)', [helper.id])
  await town.as(helper, `insert into dc_classes (title) values ('My own')`)
  await town.as(ada, `insert into dc_classes (title) values ('Weaving')`)
  await expect(line).toBeVisible()
  await line.click()
  page.on('dialog', (question) => question.accept())
  const own = page.locator('article', { hasText: 'My own' })
  await expect(own).toContainText('Waiting for a moderator to approve this class.')
  await expect(own.getByRole('button')).toHaveCount(0)
  await page.locator('article', { hasText: 'Weaving' }).getByRole('button', { name: 'Decline' }).click()
  await expect(said(page)).toHaveText('Class declined.')
  expect(await town.sql(`select from dc_classes where title = 'Weaving'`)).toEqual([])
})
