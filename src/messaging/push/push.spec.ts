import type { Page } from '@playwright/test'
import { findChromium } from '../../../scripts/browser.ts'
import { comment, publish } from '../../../tests/support/posts.ts'
import { openPushService } from '../../../tests/support/push-service.ts'
import { expect, test } from '../../../tests/support/town.ts'

// Only a browser with windows may show notifications.
test.use({
  serviceWorkers: 'allow',
  permissions: ['notifications'],
  launchOptions: { executablePath: findChromium(), args: ['--disable-quic'] },
})

const bell = (page: Page) => page.getByRole('button', { name: /^Alerts/ })

test('notices come of the kinds that the member chose, until they sign out', async ({ town, memberPage }) => {
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  const post = await publish(town, ada, 'Market day')
  const service = await openPushService()
  const page = await memberPage(ada)
  await withPushService(page, service)
  await page.goto('/')
  await bell(page).tap()
  await page.getByText('Notification settings').tap()
  await page.getByRole('button', { name: 'Turn on notifications' }).tap()
  await expect(page.getByText('Notifications are on for this device.').first()).toBeVisible()

  await comment(town, bola, post, 'Are there yams?')
  await expect.poll(() => service.heard.length).toBe(1)
  expect(service.heard[0]!.payload).toMatchObject({
    title: 'Bola O. commented on your post',
    url: `/#post-${post}`,
  })

  // The list above the settings grows by it, and would move what is tapped.
  await expect(page.getByRole('link', { name: /Bola O\. commented on your post/ })).toBeVisible()

  const replies = page.getByRole('checkbox', { name: /comment replies/ })
  // The site answers that nothing was changed.
  await page.route(/push_subscriptions/, (route) => route.fulfill({ json: [] }))
  await replies.tap()
  await expect(page.getByText("Couldn't save that. Please try again.").first()).toBeVisible()
  await expect(replies).toBeChecked()
  await page.unroute(/push_subscriptions/)
  await replies.uncheck()
  await expect(replies).toBeEnabled()
  await comment(town, bola, post, 'And palm oil?')
  await publish(town, bola, 'Rain on the hills')
  await expect
    .poll(() => service.heard.map(({ payload }) => payload.body))
    .toEqual(['“Are there yams?”', 'Rain on the hills'])

  await page.reload()
  await bell(page).tap()
  await page.getByText('Notification settings').tap()
  await expect(replies).not.toBeChecked()
  await page.keyboard.press('Escape')
  await page.evaluate(() => document.querySelector<HTMLElement>('[data-action="sign-out"]')!.click())
  await expect(page.getByRole('button', { name: 'Join Tavro Arkelo' })).toBeVisible()
  await expect.poll(() => town.sql('select from push_subscriptions where user_id = $1', [ada.id])).toEqual([])
  service.close()
})

/** Browsers for tests know no push service: this one has made an agreement with the given one. */
const withPushService = (page: Page, { url, p256dh, auth }: { url: string; p256dh: string; auth: string }) =>
  page.addInitScript(
    ({ url, p256dh, auth }) => {
      const subscription = (applicationServerKey: ArrayBuffer | null) =>
        ({
          endpoint: url,
          options: { applicationServerKey },
          toJSON: () => ({ endpoint: url, keys: { p256dh, auth } }),
          unsubscribe: async () => localStorage.removeItem('subscribed'),
        }) as unknown as PushSubscription
      PushManager.prototype.subscribe = async (options) => {
        localStorage.setItem('subscribed', 'yes')
        return subscription(options!.applicationServerKey as unknown as ArrayBuffer)
      }
      PushManager.prototype.getSubscription = async () =>
        localStorage.getItem('subscribed') ? subscription(null) : null
    },
    { url, p256dh, auth },
  )
