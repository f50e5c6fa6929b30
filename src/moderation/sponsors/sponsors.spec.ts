import type { Page } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { untilHearing } from '../../../tests/support/hearing.ts'
import { openTools } from '../../../tests/support/moderator-tools.ts'
import { said } from '../../../tests/support/said.ts'
import { expect, loseAnswers, test } from '../../../tests/support/town.ts'

test.beforeEach(({ town }) => town.sql('delete from ad_requests; delete from sponsors'))

const openSponsors = async (page: Page) => {
  await page.goto('/')
  return (await openTools(page)).getByRole('button', { name: /^Sponsors/ })
}

test('a business asks for an advert, and the moderators hear of it once', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/(ERR_FAILED|status of 409) .*ad_requests/)
  const moderator = await memberPage(await town.member({ moderator: true }))
  const entry = await openSponsors(moderator)
  await untilHearing(moderator)

  const owner = await memberPage(await town.member())
  await owner.goto('/#business')
  await expect(owner.getByRole('heading', { name: 'Tavro for Business' })).toBeVisible()
  await expectAccessible(owner, '#advertiseView')
  await owner.getByRole('button', { name: 'Choose this' }).nth(1).click()
  await expect(owner.getByLabel('What would you like?')).toHaveValue('advert-month')
  await owner.getByLabel('Business / organisation').fill('Ferun Phones')
  await owner.getByRole('button', { name: 'Send request' }).click()
  await expect(owner.getByText('Enter your name.')).toBeInViewport()
  await expect(owner.getByLabel('Your name')).toBeFocused()
  // A phone reloads a page by itself when another app needs room.
  await owner.reload()
  await expect(owner.getByLabel('Business / organisation')).toHaveValue('Ferun Phones')
  await owner.getByLabel('Your name').fill('Ada Obi')
  await owner.getByLabel('WhatsApp number').fill('0803 123 4567')
  await owner.getByLabel('Website, Instagram').fill('ferun.example')
  await owner.getByLabel('Short message').fill('10% off repairs')
  // It has arrived, but nobody hears of it, and the phone loads the page anew.
  await loseAnswers(owner, '**/rest/v1/ad_requests*')
  await owner.getByRole('button', { name: 'Send request' }).click()
  await expect(owner.getByText('Check your connection and try again.')).toBeVisible()
  await owner.unrouteAll()
  await owner.reload()
  await owner.getByRole('button', { name: 'Send request' }).click()
  await expect(owner.getByText('Request received. Thank you!')).toBeVisible()

  await expect(entry).toContainText('1 new')
  await entry.click()
  await expect(moderator.getByRole('heading', { name: 'Business enquiries waiting (1)' })).toBeVisible()
  await expect(moderator.getByRole('article')).toContainText('“10% off repairs”')
})

test('two moderators schedule the same advert, and everybody sees it', async ({
  town,
  page,
  memberPage,
  faults,
}) => {
  faults.expect(/status of 409 .*sponsors/)
  await town.sql(`
    insert into ad_requests (business, contact_name, phone, weeks, preferred_start, tagline, link_url)
    values ('Ferun Phones', 'Ada Obi', '0803 123 4567', 4, app.lagos_day(), '10% off repairs', 'https://ferun.example')`)
  const moderator = await memberPage(await town.member({ moderator: true }))
  await (await openSponsors(moderator)).click()
  await moderator.getByRole('button', { name: 'Review & schedule' }).click()
  await expect(moderator.getByRole('heading', { name: 'Approve ad: Ferun Phones' })).toBeVisible()
  await expectAccessible(moderator, '#sponsorsView')
  await moderator.getByRole('button', { name: 'Save sponsor' }).click()
  await expect(said(moderator)).toHaveText('Confirm payment and the agreed package before publishing.')
  await moderator.getByLabel(/I have confirmed payment/).check()
  await moderator.getByRole('button', { name: 'Review & schedule' }).click()
  await expect(moderator.getByLabel(/I have confirmed payment/)).not.toBeChecked()
  await moderator.getByLabel(/I have confirmed payment/).check()
  const colleague = await memberPage(await town.member({ moderator: true }))
  await (await openSponsors(colleague)).click()
  await colleague.getByRole('button', { name: 'Review & schedule' }).click()
  await colleague.getByLabel(/I have confirmed payment/).check()
  for (const one of [moderator, colleague]) {
    await one.getByRole('button', { name: 'Save sponsor' }).click()
    await expect(said(one)).toHaveText('Ad approved and scheduled')
  }
  expect(await town.sql('select from sponsors')).toHaveLength(1)
  await expect(moderator.getByText('Business enquiries waiting')).toBeHidden()

  await page.goto('/')
  const banner = page.getByRole('link', { name: /Ferun Phones/ }).first()
  await expect(banner).toHaveAttribute('href', 'https://ferun.example')
  const opened = page.waitForEvent('popup')
  await banner.click()
  await (await opened).close()
  await expect
    .poll(async () => (await town.sql('select clicks from sponsor_clicks')) as object[])
    .toEqual([{ clicks: 1 }])
  const member = await memberPage(await town.member())
  await member.goto('/')
  await member.getByRole('button', { name: 'See all' }).click()
  await expect(member.getByRole('region', { name: 'Advert Corner' })).toContainText('10% off repairs')
  await expectAccessible(member, '#listView')
})

test('who reads on for long on a wide screen is shown the sponsor again, once', async ({ town, page }) => {
  const author = await town.member()
  await town.sql(
    `insert into sponsors (name, starts_on, ends_on) values ('Soriba Bakery', '2020-01-01', '2040-01-01')`,
  )
  await town.sql(
    `insert into threads (title, body, author_id, category) select 'Shout-out ' || n, repeat(E'Thank you\\n', 20), $1, 'shoutouts'
     from generate_series(1, 15) n`,
    [author.id],
  )
  // Its clock goes only as far as it is put, however long this machine takes.
  const start = Date.now()
  await page.clock.install()
  await page.clock.setFixedTime(start)
  await page.setViewportSize({ width: 1000, height: 700 })
  await page.goto('/')
  await expect(page.getByText('SPONSORED').first()).toBeVisible()
  const card = page.getByRole('complementary', { name: 'Sponsored advert' })
  const read = async () => {
    for (let step = 0; step < 4; step++) {
      await page.mouse.wheel(0, 500)
      await page.clock.runFor(100)
    }
  }
  await read()
  await expect(card).toBeHidden()
  await page.clock.setFixedTime(start + 8000)
  await read()
  await expect(card).toBeVisible()
  await page.clock.runFor(10_000)
  await expect(card).toBeHidden()
  await page.reload()
  await expect(page.getByText('SPONSORED').first()).toBeVisible()
  await page.clock.setFixedTime(start + 27_000)
  await read()
  await expect(card).toBeHidden()
})

test('a moderator keeps a sponsor: new logo, a pause, the end', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member({ moderator: true }))
  await (await openSponsors(page)).click()
  await page.getByRole('button', { name: 'Add sponsor' }).click()
  await page.getByLabel('Sponsor name').fill('Arkelo Motors')
  await page.getByLabel('Website, Instagram').fill('my shop')
  await page.getByRole('button', { name: 'Save sponsor' }).click()
  await expect(page.getByText('Check the link: it can’t contain spaces.')).toBeVisible()
  await expect(page.getByLabel('Website, Instagram')).toBeFocused()
  await page.getByLabel('Website, Instagram').fill('')
  const save = async (picture: string) => {
    await page.getByLabel('Choose logo').setInputFiles(picture)
    await expect(page.getByRole('button', { name: 'Remove photo' })).toBeVisible()
    await page.getByRole('button', { name: 'Save sponsor' }).click()
    await expect(page.locator('#sponsorPanel')).toBeHidden()
    const [sponsor] = (await town.sql('select logo from sponsors')) as { logo: string }[]
    return sponsor!.logo
  }
  const first = await save('tests/journeys/files/portrait.jpg')
  await page.getByRole('button', { name: 'Edit' }).click()
  const second = await save('tests/journeys/files/portrait.jpg')
  expect(second).not.toBe(first)
  const files = () => town.sql('select name from storage.objects where name = any ($1)', [[first, second]])
  await expect.poll(files).toEqual([{ name: second }])

  await page.getByRole('button', { name: 'Pause' }).click()
  await expect(said(page)).toHaveText('Arkelo Motors is paused')
  await page.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByText('No sponsors yet')).toBeVisible()
  await expect.poll(files).toEqual([])
})
