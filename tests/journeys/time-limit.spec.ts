import { places } from '../support/places.ts'
import { expect, test } from '../support/town.ts'

const WORDS = 'canceling statement due to statement timeout'

/** Where members and moderators go, as the features name their places. */
const addresses = [...places].map(([name, { address }]) => address ?? `#${name}`)

test('where the database runs out of time, members read a sentence of the site, in every place', async ({
  town,
  memberPage,
  faults,
}) => {
  test.slow()
  faults.expect(/status of 500/)
  const page = await memberPage(await town.member({ owner: true }))
  await page.goto('/')
  await expect(page.getByText('What is happening in Arkelo today?')).toBeVisible()
  const answers = { status: 500, json: { code: '57014', message: WORDS, details: null, hint: null } }
  await page.route('**/rest/v1/**', (route) => route.fulfill(answers))
  for (const address of addresses) {
    const asked = page.waitForResponse('**/rest/v1/**', { timeout: 300 }).catch(() => {})
    await page.evaluate((hash) => location.assign(hash), address)
    await asked
    await page.evaluate(() => new Promise(requestAnimationFrame))
    await expect(page.locator('body'), address).not.toContainText(/canceling|57014/)
  }
})
