import { hears } from '../../../tests/support/hears'
import { expect, test } from '../../../tests/support/town'

test('a moderator lets Santa greet everybody, and each browser sees him once', async ({
  town,
  page,
  memberPage,
}) => {
  const isHearing = hears(page, 'challenges')
  await page.goto('/')
  await expect(page.locator('.feed')).toBeVisible()
  await isHearing
  const moderator = await memberPage(await town.member({ moderator: true }))
  await moderator.goto('/')
  await moderator.locator('[data-action="activity"]').first().dispatchEvent('click')
  await moderator.getByRole('button', { name: 'Play Santa for everyone online' }).click()
  await expect(moderator.getByText('Greeting requested.')).toBeVisible()

  const santa = page.getByRole('complementary', { name: 'Christmas greeting' })
  await expect(santa).toBeVisible({ timeout: 20_000 })

  // Loaded anew, the page asks what it has missed, and has seen this one.
  const asked = page.waitForResponse(/tav_santa_event/)
  await page.reload()
  await asked
  await page.waitForTimeout(1000)
  await expect(santa).toBeHidden()
  // Whoever opens a page of this town next is not greeted.
  await town.sql('delete from tav_santa_events')
})
