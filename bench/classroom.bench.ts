/*
 * Weighs what reaches a teacher's phone at each step through a large class, and then how smoothly
 * the gradebook scrolls. The class is written straight into the database before the page opens.
 * The steps share one page and one line and must keep their order: the class has to be open before
 * its homeworks, and the gradebook has to be on the screen when the scrolling is measured.
 */
import type { Page } from '@playwright/test'
import { makeMember } from '../tests/support/members.ts'
import { fillTown, memberId } from './big-town.ts'
import { kilobytes } from './line.ts'
import { openPhones } from './phones.ts'
import type { Figure } from './run.ts'
import { textOf } from './texts.ts'

/** What a class of 300 students with 40 homeworks, all of them answered, costs its teacher's phone. */
export async function measureClassroom(): Promise<Figure[]> {
  const phones = await openPhones()
  const { town, line } = phones
  try {
    const teacher = await makeMember(town)
    await town.ground.database.asService((query) => fillTown(query))
    // The insert into hosts runs although nothing reads from `host`: Postgres carries out a
    // writing `with` part in any case.
    const [school] = await town.sql<{ id: string }>(
      `with host as (insert into hosts values ($1))
       insert into dc_classes (title, teacher_id, approved) values ('Maths', $1, true) returning id`,
      [teacher.id],
    )
    const students = Array.from({ length: 300 }, (_, n) => memberId(n + 1))
    const texts = Array.from({ length: 300 }, () => textOf(500))
    await town.sql('insert into dc_enrollments (class_id, student_id) select $1, unnest($2::uuid[])', [
      school!.id,
      students,
    ])
    await town.sql(
      `insert into dc_assignments (class_id, title, instructions, created_at)
       select $1, 'Homework ' || n, left(($2::text[])[n], 500), now() - n * interval '1 day' from generate_series(1, 40) n`,
      [school!.id, texts],
    )
    // Each of 40 homeworks meets each of 300 students, which makes 12,000 answers. Homework 1, the
    // newest, gets null as its grade and so still waits for marks; the others get a number from 0
    // to 100 out of a hash.
    await town.sql(
      `insert into dc_submissions (assignment_id, student_id, body, grade)
       select homework.id, student, text, case when title <> 'Homework 1' then abs(hashtext(title || n)) % 101 end
       from dc_assignments homework
       cross join unnest($1::uuid[], $2::text[]) with ordinality one (student, text, n)`,
      [students, texts],
    )
    // Otherwise the news of these rows could reach the phone and count as weight.
    await town.sql('delete from realtime.changes where true')

    const page = await (await phones.phone(teacher)).newPage()
    await page.goto(town.siteUrl)
    await line.quiet()
    await page.evaluate(() => window.TavroDigitalClassroom.open())
    await line.quiet()
    // The first take drops what travelled earlier, the second holds what the act brought. Without
    // the quiet between them, late answers would be counted for the next step.
    const cost = async (act: () => Promise<unknown>) => {
      line.take()
      await act()
      await line.quiet()
      return kilobytes(line.take())
    }
    const section = (name: string) => page.getByLabel('Go to').selectOption(name)
    const open = await cost(async () => {
      await page.getByText('Teaching').click()
      await page.getByRole('button', { name: /^Maths/ }).click()
      await page.locator('.dc-tile').first().waitFor()
    })
    const homework = await cost(() => section('Homework'))
    // Opening the answers stands outside `cost`, so its weight belongs to none of the figures.
    await page.getByRole('button', { name: 'View & mark' }).first().click()
    await line.quiet()
    await page.getByLabel('Mark (out of 100)').first().fill('80')
    const mark = await cost(() => page.getByRole('button', { name: 'Save mark' }).first().click())
    await page.getByRole('button', { name: 'Close', exact: true }).click()
    const book = await cost(async () => {
      await section('Gradebook')
      await page.locator('.dc-book').waitFor()
    })
    return [
      { what: 'a teacher opens a class of 300 students', measured: open, unit: 'KB', atMost: 60 },
      { what: 'its 40 homeworks', measured: homework, unit: 'KB', atMost: 60 },
      { what: 'a saved mark', measured: mark, unit: 'KB', atMost: 3 },
      { what: 'its gradebook', measured: book, unit: 'KB', atMost: 150 },
      {
        what: 'pictures of the gradebook while it scrolls',
        measured: await pace(page),
        unit: 'a second',
        atLeast: 60,
      },
    ]
  } finally {
    await phones.close()
  }
}

/** How many pictures a second the browser paints while a finger moves the table. */
const pace = (page: Page) =>
  page.evaluate(async () => {
    const table = document.querySelector('.dc-book')!
    const frames = 180
    // Starts the clock at a picture, not somewhere between two.
    await new Promise(requestAnimationFrame)
    const start = performance.now()
    for (let n = 0; n < frames; n++) {
      // Of 60 steps 30 go 12 to the right and 30 go 8 back, so the table sways sideways and still
      // gains 120, while it moves down by 40 each time.
      table.scrollBy(n % 60 < 30 ? 12 : -8, 40)
      await new Promise(requestAnimationFrame)
    }
    // 180 pictures in 3,000 ms are 60 a second; in 4,000 ms they are 45.
    return (frames * 1000) / (performance.now() - start)
  })
