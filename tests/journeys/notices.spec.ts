import type { Page } from '@playwright/test'
import { expectAccessible } from '../support/accessible.ts'
import { openPushService } from '../support/push-service.ts'
import { expect, type JourneyTown, type Member, test } from '../support/town.ts'

/** What a member does elsewhere, as the database sees it. */
const acting = (town: JourneyTown, member: Member, statement: string, values: unknown[] = []) =>
  town.ground.database.asCaller(
    { role: 'authenticated', claims: { role: 'authenticated', sub: member.id } },
    (query) => query<{ id: string }>(statement, values),
  )

async function publish(town: JourneyTown, author: Member, title: string): Promise<string> {
  const statement = `insert into threads (title, body) values ($1, 'Come early') returning id`
  const [post] = await acting(town, author, statement, [title])
  return post!.id
}

const comment = (town: JourneyTown, author: Member, post: string, body: string) =>
  acting(town, author, 'insert into replies (thread_id, body) values ($1, $2)', [post, body])

const bell = (page: Page) => page.getByRole('button', { name: /^Alerts/ })

test('the bell counts what is new, leads there, and keeps what waits for an answer', async ({
  town,
  memberPage,
}) => {
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  const post = await publish(town, ada, 'Market day')
  const page = await memberPage(ada)
  await page.goto('/')
  await expect(bell(page)).toHaveAccessibleName('Alerts: Notifications')

  await comment(town, bola, post, 'Are there yams?')
  await acting(town, bola, `select tav_chat_direct_action('request', $1) as id`, [ada.id])
  await acting(town, bola, `select tav_follow_action($1, 'request')`, [ada.id])
  await expect(bell(page)).toHaveAccessibleName(/Notifications, 3 unread$/)

  await bell(page).tap()
  await page.getByRole('link', { name: /Bola O. commented on your post/ }).tap()
  await expect(page.getByRole('heading', { name: 'Market day' })).toBeVisible()
  await expect(page.getByText('Are there yams?')).toBeVisible()
  await expect(page.getByRole('region', { name: 'Your notifications' })).toBeHidden()
  await expect(bell(page)).toHaveAccessibleName(/Notifications, 2 unread$/)

  await bell(page).tap()
  await page.getByRole('button', { name: 'Mark all as read' }).tap()
  await expect(bell(page)).toHaveAccessibleName(/Notifications, 1 unread$/)
  await page.getByRole('button', { name: 'Approve' }).tap()
  await expect(bell(page)).toHaveAccessibleName('Alerts: Notifications')
  await expect(page.getByText('Bola O. wants to follow you')).toBeHidden()
  await expectAccessible(page)
})

test.describe('on the phone', () => {
  test.use({ serviceWorkers: 'allow', permissions: ['notifications'] })

  test('notices come of the kinds that the member chose, until they sign out', async ({
    town,
    memberPage,
  }) => {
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

    const replies = page.getByRole('checkbox', { name: /comment replies/ })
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
    expect(await town.sql('select from push_subscriptions where user_id = $1', [ada.id])).toEqual([])
    service.close()
  })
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

test('an e-mail about a comment stops by one tap, and again by the member’s own choice', async ({
  town,
  page,
  memberPage,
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

  const own = await memberPage(ada)
  await own.goto('/')
  await own.evaluate(() => window.TavroCommunity.signIn())
  const choice = own.getByRole('checkbox', { name: /Comments on my posts/ })
  await expect(choice).not.toBeChecked()
  await choice.check()
  await expect(own.getByText('Saved.')).toBeVisible()
})
