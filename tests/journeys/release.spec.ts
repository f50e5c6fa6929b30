import { rmSync } from 'node:fs'
import type { Page } from '@playwright/test'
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

const codeOf = (open: Page) => open.locator('script[type=module]').first().getAttribute('src')

/** A member who has the release from before open, and on the device. */
async function opened(page: Page, url: string): Promise<Page> {
  await page.goto(url)
  await expect(page.getByRole('heading', { name: /^Ẹ káàbọ̀, / })).toBeVisible()
  await workerReady(page)
  await page.waitForFunction(() => window.TavroSearch)
  return page
}

for (const missing of [404, 'the page'] as const) {
  test.describe(`where the host answers for missing files with ${missing}`, () => {
    test.beforeEach(({ faults }) => faults.expect(/status of 404|MIME type|Failed to fetch|module script/))

    test('a page that was copied before its code keeps nobody out', async ({ town, page, memberPage }) => {
      const host = await openHost(town, missing)
      host.put(built())
      const member = await opened(await memberPage(await town.member()), host.url)
      const old = await codeOf(member)

      host.loseCode()
      host.put(next, /html$|sw\.js$/)
      await page.goto(host.url)
      await expect(page.getByText('A new version may just be on its way.')).toBeVisible()
      await opened(member, host.url)
      expect(await codeOf(member)).toBe(old)
      await member.waitForFunction(() => window.TavroReferral)
      await member.evaluate(() => window.TavroReferral!.open())
      await expect(member.getByText('Please try again in a moment.')).toBeVisible()

      host.put(next)
      await page.getByRole('link', { name: 'Try again' }).click()
      await expect(page.getByRole('button', { name: 'Join Tavro Arkelo' })).toBeVisible()
      for (const open of [page, member]) await open.close()
      host.close()
    })

    test('a new release reaches open pages, and whoever is writing decides when', async ({
      town,
      memberPage,
    }) => {
      const host = await openHost(town, missing)
      host.put(built())
      const [ada, bola] = [await town.member(), await town.member()]
      const chat = await befriend(town, ada, bola)
      const adas = await opened(await memberPage(ada), host.url)
      const bolas = await opened(await memberPage(bola), host.url)
      await bolas.getByRole('button', { name: 'Share a post' }).click()
      await bolas.locator('#post-body').fill('Half a story')
      const old = await codeOf(adas)
      host.loseCode()
      host.put(next)

      // It rings in the old page; what answers comes with the new one.
      const renewed = adas.waitForEvent('load', { timeout: 0 })
      await ask(town, bola, 'tav_call_start($1)', chat)
      await renewed
      await adas.getByRole('button', { name: 'Answer call' }).click()
      await expect(adas.getByRole('dialog', { name: 'Private voice call' })).toBeVisible()
      expect(await codeOf(adas)).not.toBe(old)

      await bolas.evaluate(() => window.TavroReferral!.open())
      await bolas.getByRole('button', { name: 'Reload' }).click()
      await expect(bolas.getByText('You have a draft.')).toBeVisible()
      expect(await codeOf(bolas)).not.toBe(old)
      for (const open of [adas, bolas]) await open.close()
      host.close()
    })
  })
}

test('a page that nobody touches goes over to the new release by itself', async ({ town, page }) => {
  const host = await openHost(town, 404)
  host.put(built())
  await page.clock.install()
  await page.goto(host.url)
  await workerReady(page)
  const old = await codeOf(page)
  // The worker of a first visit came after the page: the next one is there from the beginning.
  await page.reload()
  await page.waitForFunction(() => window.TavroSearch)
  host.put(next)
  const told = (event: 'updatefound' | 'controllerchange') =>
    page.evaluate(async (event) => {
      const teller = event === 'updatefound' ? await navigator.serviceWorker.ready : navigator.serviceWorker
      await new Promise((done) => teller.addEventListener(event, done, { once: true }))
    }, event)
  const takesOver = told('controllerchange')
  let isFound = false
  void told('updatefound').then(() => {
    isFound = true
  })
  // Again where the browser was still busy with its own look at the release before. The hour passes in one leap: all that
  // a page asks in so many minutes would keep the town from answering.
  const anHourLater = async () => {
    await page.clock.fastForward('01:00:00')
    return isFound
  }
  await expect.poll(anHourLater, { intervals: [500] }).toBe(true)
  // It fetches all its files first.
  await takesOver
  // In steps, for the host takes a moment to answer.
  const later = async () => {
    await page.clock.runFor('00:00:09')
    return codeOf(page)
  }
  await expect.poll(later, { intervals: [100] }).not.toBe(old)
  await page.close()
  host.close()
})
