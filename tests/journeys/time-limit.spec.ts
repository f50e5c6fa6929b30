import { readdirSync } from 'node:fs'
import type { About } from '../../src/core/features/feature.ts'
import { expect, test } from '../support/town.ts'

const WORDS = 'canceling statement due to statement timeout'
const sources = new URL('../../src/', import.meta.url)

/** Where members and moderators go, as the features name their places. */
async function addresses(): Promise<string[]> {
  const files = readdirSync(sources, { recursive: true, encoding: 'utf8' })
  const abouts = files
    .filter((name) => name.endsWith('about.ts'))
    .map(async (name): Promise<About> => (await import(new URL(name, sources).href)).default)
  return (await Promise.all(abouts)).flatMap(({ places = {} }) =>
    Object.entries(places).map(([name, { address }]) => address ?? `#${name}`),
  )
}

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
  for (const address of await addresses()) {
    const asked = page.waitForResponse('**/rest/v1/**', { timeout: 300 }).catch(() => {})
    await page.evaluate((hash) => location.assign(hash), address)
    await asked
    await page.evaluate(() => new Promise(requestAnimationFrame))
    await expect(page.locator('body'), address).not.toContainText(/canceling|57014/)
  }
})
