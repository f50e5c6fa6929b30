import type { Page } from '@playwright/test'
import { findChromium } from '../../scripts/browser.ts'
import { hears } from '../support/hears.ts'
import { expect, test } from '../support/town.ts'
import { workerReady } from '../support/worker.ts'

// Only a browser with windows shows notifications.
test.use({
  serviceWorkers: 'allow',
  permissions: ['notifications'],
  launchOptions: { executablePath: findChromium(), args: ['--disable-quic'] },
})

const workerOf = async (page: Page) =>
  page.context().serviceWorkers()[0] ?? (await page.context().waitForEvent('serviceworker'))

/** Hands a push to the page's worker, as the browser does, and waits until the worker is done with it. */
async function pushesTo(page: Page, site: string) {
  const worker = await workerOf(page)
  await worker.evaluate(() => {
    const { waitUntil } = ExtendableEvent.prototype
    Object.assign(self, { done: 0 })
    ExtendableEvent.prototype.waitUntil = function (work: Promise<unknown>) {
      waitUntil.call(this, work)
      if (this.type === 'push') void work.then(() => (self as unknown as { done: number }).done++)
    }
  })
  let pushed = 0
  const browser = await page.context().newCDPSession(page)
  const registration = new Promise<string>((done) => {
    browser.on('ServiceWorker.workerRegistrationUpdated', ({ registrations }) => {
      const ours = registrations.find((one) => one.scopeURL.startsWith(site))
      if (ours) done(ours.registrationId)
    })
  })
  await browser.send('ServiceWorker.enable')
  const registrationId = await registration
  return async (payload: object) => {
    await browser.send('ServiceWorker.deliverPushMessage', {
      origin: site,
      registrationId,
      data: JSON.stringify(payload),
    })
    pushed++
    await expect.poll(() => worker.evaluate('done')).toBe(pushed)
  }
}

test('the installed app shows a pushed notice while the page is away, and opens its post in the window that is there', async ({
  town,
  memberPage,
}) => {
  const ada = await town.member({ firstName: 'Ada' })
  const [post] = await town.sql<{ id: string }>(
    `insert into threads (title, body, author_id) values ('Rain on the hills', 'At last.', $1) returning id`,
    [ada.id],
  )
  const page = await memberPage(await town.member())
  await page.goto('/')
  await workerReady(page)

  const push = await pushesTo(page, town.siteUrl)
  const notices = () =>
    page.evaluate(async () => {
      const registration = await navigator.serviceWorker.ready
      return (await registration.getNotifications()).map((notice) => notice.title)
    })

  await push({ title: 'While you look' })
  await page.goto(`${town.backendUrl}/outbox`)
  await push({ title: 'Ada wrote', url: `/#post-${post!.id}` })
  await page.goto('/')
  await expect.poll(notices).toEqual(['Ada wrote'])

  // The member has left something open over the page.
  await page.waitForFunction(() => window.TavroSearch)
  await page.getByRole('button', { name: 'Open categories' }).click()
  await page.getByRole('button', { name: 'Feedback' }).first().click()
  await expect(page.getByRole('dialog', { name: 'Help improve Tavro' })).toBeVisible()

  // The browser has no hand to tap a notice with; its worker is told of the tap.
  const worker = await workerOf(page)
  await worker.evaluate(async () => {
    const worker = self as unknown as ServiceWorkerGlobalScope
    const [notification] = await worker.registration.getNotifications()
    worker.dispatchEvent(new NotificationEvent('notificationclick', { notification: notification! }))
  })
  await expect(page.getByRole('heading', { name: 'Rain on the hills' })).toBeVisible()
  await expect(page.getByRole('dialog')).toBeHidden()
})

test('a phone that wants to see every push sees it, and the open page that tells the same puts it away', async ({
  town,
  memberPage,
}) => {
  const page = await memberPage(await town.member())
  const isHearing = hears(page, 'safety')
  await page.goto('/')
  await workerReady(page)
  await isHearing
  const push = await pushesTo(page, town.siteUrl)
  const worker = await workerOf(page)
  await worker.evaluate(() => {
    const { registration } = self as unknown as ServiceWorkerGlobalScope
    const show = registration.showNotification.bind(registration)
    const shown: string[] = []
    Object.assign(self, { shown })
    registration.showNotification = async (title, options) => {
      await show(title, options)
      shown.push(title)
    }
    Object.defineProperty(navigator, 'userAgent', {
      value:
        'Mozilla/5.0 (iPhone; CPU iPhone OS 18_1 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko)',
    })
  })
  const notices = () =>
    worker.evaluate(async () => {
      const { registration, shown } = self as unknown as ServiceWorkerGlobalScope & { shown: string[] }
      return { shown, left: (await registration.getNotifications()).length }
    })
  await push({ title: 'New message from Ada O.', tag: 'direct-1' })
  await expect.poll(notices).toEqual({ shown: ['New message from Ada O.'], left: 0 })
})
