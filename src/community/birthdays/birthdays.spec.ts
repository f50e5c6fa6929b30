import { expectAccessible } from '../../../tests/support/accessible.ts'
import { untilHearing } from '../../../tests/support/hearing.ts'
import { shot } from '../../../tests/support/shot.ts'
import { expect, test } from '../../../tests/support/town.ts'

test('a member shares a birthday: others see the cake beside the name, until sharing is switched off', async ({
  town,
  memberPage,
}) => {
  await town.sql(`delete from threads where title = 'Good morning'`)
  const ada = await town.member({ firstName: 'Adaeze' })
  await town.sql(
    `insert into threads (title, body, author_id) values ('Good morning', 'Rain at last.', $1)`,
    [ada.id],
  )
  const page = await memberPage(await town.member())
  await page.goto('/')
  const cake = page.getByText('Birthday today').first()
  await expect(page.getByText('Rain at last.')).toBeVisible()

  const [today] = await town.sql<{ day: string; month: string }>(
    `select extract(day from app.lagos_day())::text as day, extract(month from app.lagos_day())::text as month`,
  )
  const member = await memberPage(ada)
  await member.goto('/#daily-update')
  await member.getByRole('button', { name: 'My birthday' }).click()
  const dialog = member.getByRole('dialog')
  const save = dialog.getByRole('button', { name: 'Save birthday' })
  await dialog.getByLabel('Month').selectOption(today!.month)
  await dialog.getByLabel(/Celebrate my birthday/).check()
  await save.click()
  await expect(dialog.getByText('Choose both a day and month')).toBeVisible()
  await dialog.getByLabel('Day', { exact: true }).selectOption(today!.day)
  await expectAccessible(member, 'dialog')
  await untilHearing(page)
  await shot(member, 'birthday-form')
  await save.click()
  await expect(dialog.getByText('Saved! We’ll celebrate you on your birthday.')).toBeVisible()
  await dialog.getByRole('button', { name: 'Close' }).last().click()
  const isMorning =
    Number(
      new Date().toLocaleString('en', { hour: 'numeric', hourCycle: 'h23', timeZone: 'Africa/Lagos' }),
    ) >= 6
  if (isMorning)
    await expect(member.getByRole('heading', { name: 'Happy birthday, Adaeze O.!' })).toBeVisible()
  await shot(member, 'birthday-corner')

  await expect(cake).toBeAttached()
  await shot(page, 'birthday-home')
  await page.getByRole('button', { name: 'View Adaeze O. profile' }).click()
  await expect(page.getByRole('dialog').getByText('Birthday today')).toBeAttached()
  await page.keyboard.press('Escape')
  await member.getByRole('button', { name: 'My birthday' }).click()
  await dialog.getByLabel(/Celebrate my birthday/).uncheck()
  await save.click()
  await expect(dialog.getByText('Saved. Birthday sharing is off.')).toBeVisible()
  await expect(cake).not.toBeAttached()
  await expect(member.getByRole('heading', { name: 'Happy birthday, Adaeze O.!' })).toHaveCount(0)
})

test('a suspended member stops sharing a birthday, and the corner is back after a failed answer', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/status of (400|500)/)
  const ada = await town.member({ suspended: true })
  await town.sql(`insert into birthday_preferences values ($1, 5, 3, true)`, [ada.id])
  const page = await memberPage(ada)
  await page.clock.install()
  await page.route('**/rpc/birthday_today', (route) => route.fulfill({ status: 500 }), { times: 1 })
  const failed = page.waitForResponse('**/rpc/birthday_today')
  await page.goto('/#daily-update')
  await failed
  await page.clock.runFor('01:05')
  await page.getByRole('button', { name: 'My birthday' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel(/Celebrate my birthday/).uncheck()
  await dialog.getByRole('button', { name: 'Save birthday' }).click()
  await expect(dialog.getByText('Saved. Birthday sharing is off.')).toBeVisible()
  await dialog.getByLabel(/Celebrate my birthday/).check()
  await dialog.getByRole('button', { name: 'Save birthday' }).click()
  await expect(dialog.getByText('Your account is suspended, so you can read but not post.')).toBeVisible()
  expect(await town.sql('select enabled from birthday_preferences where user_id = $1', [ada.id])).toEqual([
    { enabled: false },
  ])
})
