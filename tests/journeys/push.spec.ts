import { findChromium } from '../../scripts/browser.ts'
import { expect, test } from '../support/town.ts'
import { workerReady } from '../support/worker.ts'

// Only a browser with windows shows notifications.
test.use({
  serviceWorkers: 'allow',
  permissions: ['notifications'],
  launchOptions: { executablePath: findChromium(), args: ['--disable-quic'] },
})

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

  const browser = await page.context().newCDPSession(page)
  const registration = new Promise<string>((done) => {
    browser.on('ServiceWorker.workerRegistrationUpdated', ({ registrations }) => {
      const ours = registrations.find((one) => one.scopeURL.startsWith(town.siteUrl))
      if (ours) done(ours.registrationId)
    })
  })
  await browser.send('ServiceWorker.enable')
  const registrationId = await registration
  const push = (title: string) =>
    browser.send('ServiceWorker.deliverPushMessage', {
      origin: town.siteUrl,
      registrationId,
      data: JSON.stringify({ title, url: `/#post-${post!.id}` }),
    })
  const notices = () =>
    page.evaluate(async () => {
      const registration = await navigator.serviceWorker.ready
      return (await registration.getNotifications()).map((notice) => notice.title)
    })

  await push('While you look')
  await page.goto(`${town.backendUrl}/outbox`)
  await push('Ada wrote')
  await page.goto('/')
  await expect.poll(notices).toEqual(['Ada wrote'])

  // The member has left something open over the page.
  await page.waitForFunction(() => window.TavroSearch)
  await page.getByRole('button', { name: 'Open categories' }).click()
  await page.getByRole('button', { name: 'Feedback' }).first().click()
  await expect(page.getByRole('dialog', { name: 'Help improve Tavro' })).toBeVisible()

  // The browser has no hand to tap a notice with; its worker is told of the tap.
  await page
    .context()
    .serviceWorkers()[0]!
    .evaluate(async () => {
      const worker = self as unknown as ServiceWorkerGlobalScope
      const [notification] = await worker.registration.getNotifications()
      worker.dispatchEvent(new NotificationEvent('notificationclick', { notification: notification! }))
    })
  await expect(page.getByRole('heading', { name: 'Rain on the hills' })).toBeVisible()
  await expect(page.getByRole('dialog')).toBeHidden()
})
