import { rmSync } from 'node:fs'
import { ask, befriend } from '../support/friends.ts'
import { nextRelease, openHost } from '../support/host.ts'
import { expect, test } from '../support/town.ts'
import { workerReady } from '../support/worker.ts'

test.use({ serviceWorkers: 'allow' })

const built = () => process.env.BUILT_SITE!
let next: string
test.beforeAll(() => {
  next = nextRelease(built())
})
test.afterAll(() => rmSync(next, { recursive: true }))

for (const missing of [404, 'the page'] as const) {
  test(`a new release reaches open pages, where the host answers for missing files with ${missing}`, async ({
    town,
    page,
    memberPage,
    faults,
  }) => {
    faults.expect(/status of 404|MIME type|Failed to fetch|module script/)
    const host = await openHost(town, missing)
    host.put(built())
    const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
    const chat = await befriend(town, ada, bola)
    const [adas, bolas] = [await memberPage(ada), await memberPage(bola)]
    const greeting = (name: string) => ({ name: `Ẹ káàbọ̀, ${name}` })
    for (const [open, name] of [
      [adas, 'Ada'],
      [bolas, 'Bola'],
    ] as const) {
      await open.goto(host.url)
      await expect(open.getByRole('heading', greeting(name))).toBeVisible()
      await workerReady(open)
      await open.waitForFunction(() => window.TavroSearch)
    }
    await bolas.getByRole('button', { name: 'Share a post' }).click()
    await bolas.locator('#post-body').fill('Half a story')
    const codeOf = (open: typeof page) => open.locator('script[type=module]').first().getAttribute('src')
    const old = await codeOf(adas)

    // The page was copied before its code.
    host.loseCode()
    host.put(next, /html$|sw\.js$/)
    await page.goto(host.url)
    await expect(page.getByText('A new version may just be on its way.')).toBeVisible()
    await adas.reload()
    await expect(adas.getByRole('heading', greeting('Ada'))).toBeVisible()
    expect(await codeOf(adas)).toBe(old)
    await adas.waitForFunction(() => window.TavroReferral)
    await adas.evaluate(() => window.TavroReferral!.open())
    await expect(adas.getByText('Please try again in a moment.')).toBeVisible()

    host.put(next)
    await page.getByRole('link', { name: 'Try again' }).click()
    await expect(page.getByRole('button', { name: 'Join Tavro Arkelo' })).toBeVisible()

    // It rings in the old page; what answers comes with the new one.
    await ask(town, bola, 'tav_call_start($1)', chat)
    await expect.poll(() => codeOf(adas)).not.toBe(old)
    await adas.getByRole('button', { name: 'Answer call' }).click()
    await expect(adas.getByRole('dialog', { name: 'Private voice call' })).toBeVisible()

    // Whoever is writing decides when.
    await bolas.evaluate(() => window.TavroReferral!.open())
    await bolas.getByRole('button', { name: 'Reload' }).click()
    await expect(bolas.getByText('You have a draft.')).toBeVisible()
    expect(await codeOf(bolas)).not.toBe(old)
    for (const open of [page, adas, bolas]) await open.close()
    host.close()
  })
}

test('a page that nobody touches goes over to the new release by itself', async ({ town, page }) => {
  const host = await openHost(town, 404)
  host.put(built())
  await page.clock.install()
  await page.goto(host.url)
  await workerReady(page)
  const code = () => page.locator('script[type=module]').first().getAttribute('src')
  const old = await code()
  // The worker of a first visit came after the page: the next one is there from the beginning.
  await page.reload()
  await page.waitForFunction(() => window.TavroSearch)
  host.put(next)
  let isTaken = false
  void page
    .evaluate(() => new Promise((done) => navigator.serviceWorker.addEventListener('controllerchange', done)))
    .finally(() => {
      isTaken = true
    })
    .catch(() => {})
  // Again where the browser was still busy with its own look at the release before. The hour passes in one leap: all that
  // a page asks in so many minutes would keep the town from answering.
  const anHourLater = async () => {
    await page.clock.fastForward('01:00:00')
    return isTaken
  }
  await expect.poll(anHourLater, { intervals: [500] }).toBe(true)
  // In steps, for the host takes a moment to answer.
  const later = async () => {
    await page.clock.runFor('00:00:09')
    return code()
  }
  await expect.poll(later, { intervals: [100] }).not.toBe(old)
  await page.close()
  host.close()
})
