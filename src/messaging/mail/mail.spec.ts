import { comment, publish } from '../../../tests/support/posts.ts'
import { expect, test } from '../../../tests/support/town.ts'

test('an e-mail about a comment stops by one tap, and again by the member’s own choice', async ({
  town,
  page,
  memberPage,
  faults,
}) => {
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  await comment(town, bola, await publish(town, ada, 'Market day'), 'Are there yams?')
  const mails = async () => (await town.outbox()).filter(({ to }) => to === ada.email)
  await expect.poll(async () => (await mails()).length).toBe(1)
  const [letter] = await mails()
  await page.setContent(letter!.html)
  const link = await page.getByRole('link', { name: 'Stop e-mails about comments' }).getAttribute('href')

  await page.goto(link!)
  await expect(
    page.getByText("Done. You won't get emails about comments on your posts any more."),
  ).toBeVisible()
  expect(page.url()).toBe(`${town.siteUrl}/`)
  await page.getByRole('button', { name: 'OK' }).tap()
  await page.goto(`/?email-off=${'0'.repeat(36)}&what=comments#privacy`)
  await expect(page.getByText("That link didn't work.")).toBeVisible()
  expect(page.url()).toBe(`${town.siteUrl}/#privacy`)

  // A backend that does not answer keeps nobody waiting, nor the code in the address.
  await page.route(`${town.backendUrl}/**`, () => {})
  await page.goto(`/?email-off=${ada.id}`, { waitUntil: 'commit' })
  await expect(page.getByText('One moment…')).toBeVisible()
  expect(page.url()).toBe(`${town.siteUrl}/`)
  await page.unrouteAll({ behavior: 'ignoreErrors' })

  const own = await memberPage(ada)
  await own.goto('/')
  await own.evaluate(() => window.TavroCommunity.signIn())
  const choice = own.getByRole('checkbox', { name: /Comments on my posts/ })
  await expect(choice).not.toBeChecked()
  // What was not stored springs back, and the member goes on reading why.
  faults.expect(/ERR_FAILED/)
  await own.route(/tav_email_prefs_set/, (route) => route.abort())
  await own.route(/tav_email_prefs_get/, (route) => route.abort(), { times: 1 })
  const isReadAnew = own.waitForResponse(/tav_email_prefs_get/)
  await choice.tap()
  await expect(own.getByText('Not saved. Please try again.')).toBeVisible()
  await expect(choice).toBeEnabled()
  await expect(choice).not.toBeChecked()
  await isReadAnew
  await expect(own.getByText('Not saved. Please try again.')).toBeVisible()
  await own.unroute(/tav_email_prefs_set/)
  await choice.check()
  await expect(own.getByText('Saved.', { exact: true })).toBeVisible()
})
