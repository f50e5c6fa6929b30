import { expectAccessible } from '../../../tests/support/accessible.ts'
import { untilHearing } from '../../../tests/support/hearing.ts'
import { openTools } from '../../../tests/support/moderator-tools.ts'
import { said } from '../../../tests/support/said.ts'
import { expect, test } from '../../../tests/support/town.ts'

test('a moderator sees how the town is doing, and finds who did what', async ({ town, memberPage }) => {
  await town.sql(`delete from threads where title = 'Yam festival'`)
  const author = await town.member({ firstName: 'Yejide', surname: 'Alao' })
  const reader = await town.member()
  const moderator = await town.member({ moderator: true })
  const [post] = (await town.sql(
    `insert into threads (title, body, author_id) values ('Yam festival', 'Come early', $1) returning id`,
    [author.id],
  )) as { id: string }[]
  await town.sql('insert into replies (thread_id, body, author_id) values ($1, $2, $3)', [
    post!.id,
    'I bring drums',
    reader.id,
  ])
  // More than any other post of the week, whatever else happened in this town.
  await town.sql(
    `insert into replies (thread_id, body, author_id) select $1, 'Number ' || n || ' comes', $2 from generate_series(1, 50) n`,
    [post!.id, reader.id],
  )
  await town.sql('insert into likes (thread_id, user_id) values ($1, $2)', [post!.id, reader.id])

  const page = await memberPage(moderator)
  await page.goto('/')
  await (await openTools(page)).getByRole('button', { name: 'Activity' }).click()
  await expect(page.getByRole('heading', { name: 'Activity', exact: true })).toBeVisible()
  await expect(page.locator('#actPosts')).toContainText('Yam festival')
  await expectAccessible(page, '#activityView')

  const today = page
    .getByRole('group', { name: /^Posts, replies/ })
    .getByRole('button')
    .last()
  await today.click()
  await expect(page.locator('#actCaption')).toContainText(/comments?/)
  await today.click()
  await expect(page.locator('#actCaption')).toContainText("Tap a bar for that day's details.")

  const stream = page.locator('#actFeed').getByRole('listitem')
  await page.getByLabel('Search the activity').fill('bring drums')
  await expect(stream).toHaveText([/replied to Yam festival.*I bring drums/s])
  await page.getByRole('button', { name: /^Chat \(/ }).click()
  await expect(page.getByText('Nothing matches that search in this period.')).toBeVisible()
  await page.getByRole('tab', { name: 'Last 30 days' }).click()
  await expect(page.locator('#actChart button')).toHaveCount(30)
  expect(await page.locator('#actChart').evaluate((chart) => chart.scrollWidth - chart.clientWidth)).toBe(0)
  await page.getByRole('button', { name: /^Everything \(/ }).click()
  await stream.getByRole('link', { name: 'Yam festival' }).click()
  await expect(page.getByRole('heading', { name: 'Yam festival' })).toBeVisible()
})

test('who took part most last month wears the badge', async ({ town, memberPage }) => {
  const busy = await town.member({ firstName: 'Busola', surname: 'Ade' })
  const [written] = await town.sql<{ id: string }>(
    `insert into threads (title, body, author_id, created_at)
     values ('Harvest songs', 'Sing along', $1, app.last_month() + interval '20 days') returning id`,
    [busy.id],
  )
  // Late in a month the home page shows it no longer.
  const address = `/#post-${written!.id}`
  const neighbour = await memberPage(await town.member())
  await neighbour.goto(address)
  const page = await memberPage(await town.member({ moderator: true }))
  await page.goto(address)
  const post = page.getByRole('article').filter({ hasText: 'Harvest songs' })
  await expect(post).toBeVisible()
  await expect(post).not.toContainText('Ọmọ Tavro')
  await untilHearing(neighbour)
  await (await openTools(page)).getByRole('button', { name: 'Activity' }).click()
  await page.getByRole('button', { name: /^Award last month/ }).click()
  await expect(said(page)).toHaveText(/^Ọmọ Tavro awarded to \d+ members? for last month$/)
  await page.goto(address)
  await expect(post).toContainText('★ Ọmọ Tavro')
  // The open page hears of it.
  await expect(neighbour.getByRole('article').filter({ hasText: 'Harvest songs' })).toContainText(
    '★ Ọmọ Tavro',
  )
})
