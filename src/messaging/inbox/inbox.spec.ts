import type { Page } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { gate } from '../../../tests/support/gate.ts'
import { comment, publish } from '../../../tests/support/posts.ts'
import { expect, test } from '../../../tests/support/town.ts'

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
  await town.as(bola, `select tav_chat_direct_action('request', $1) as id`, [ada.id])
  await town.as(bola, `select tav_follow_action($1, 'request')`, [ada.id])
  await expect(bell(page)).toHaveAccessibleName(/Notifications, 3 unread$/)

  await bell(page).tap()
  await page.getByRole('link', { name: /Bola O. commented on your post/ }).tap()
  await expect(page.getByRole('heading', { name: 'Market day' })).toBeVisible()
  await expect(page.getByText('Are there yams?')).toBeVisible()
  await expect(page.getByRole('region', { name: 'Your notifications' })).toBeHidden()
  await expect(bell(page)).toHaveAccessibleName(/Notifications, 2 unread$/)

  await bell(page).tap()
  await page.getByRole('link', { name: /New private chat request from Bola O./ }).tap()
  await expect(page.getByRole('button', { name: 'Accept' })).toBeVisible()
  await expect(bell(page)).toHaveAccessibleName(/Notifications, 1 unread$/)

  await comment(town, bola, post, 'And palm oil?')
  await expect(bell(page)).toHaveAccessibleName(/Notifications, 2 unread$/)
  await bell(page).tap()
  await page.getByRole('button', { name: 'Mark all as read' }).tap()
  await expect(bell(page)).toHaveAccessibleName(/Notifications, 1 unread$/)
  await page.getByRole('button', { name: 'Approve' }).tap()
  await expect(bell(page)).toHaveAccessibleName('Alerts: Notifications')
  await expect(page.getByText('Bola O. wants to follow you')).toBeHidden()
  await expectAccessible(page)

  await bell(page).tap()
  await page.evaluate(() => document.querySelector<HTMLElement>('[data-action="sign-out"]')!.click())
  await expect(page.getByRole('button', { name: 'Join Tavro Arkelo' })).toBeVisible()
  await expect(page.locator('#tavActivityPanel')).not.toContainText('Bola')
})

test('an alert leads to the comment that it speaks of, whatever stands above it', async ({
  town,
  memberPage,
}) => {
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  const post = await publish(town, ada, 'Market day')
  await town.sql(`update threads set images = array[$2] where id = $1`, [
    post,
    `${ada.id}/${'a'.repeat(32)}.jpg`,
  ])
  for (let n = 1; n <= 15; n++) await comment(town, ada, post, `Say ${n}`)
  await comment(town, bola, post, 'Are there yams?')
  await comment(town, ada, post, 'Yes.')

  const page = await memberPage(ada)
  const photo = gate()
  await page.route(/\/a{32}/, async (route) => {
    await photo.opened
    await route.fulfill({ path: 'tests/journeys/files/portrait.jpg' })
  })
  await page.goto('/')
  const told = page.getByText('Are there yams?')
  const follow = async () => {
    await bell(page).tap()
    await page.getByRole('link', { name: /Bola O. commented on your post/ }).tap()
    await expect(told).toBeInViewport()
  }
  await follow()
  photo.open()
  await expect(page.locator('#threadView .gallery img')).toHaveJSProperty('complete', true)
  await expect(told).toBeInViewport()

  // The post is open already.
  await page.evaluate(() => scrollTo(0, 0))
  await follow()
})

test('a visitor’s way from the alerts to the sign-in is free', async ({ page }) => {
  await page.goto('/')
  await bell(page).tap()
  await page.locator('#tavActivityPanel').getByRole('button', { name: 'Sign in' }).tap()
  await expect(page.locator('#auth-email')).toBeFocused()
  await expect(page.locator('#tavActivityPanel')).toBeHidden()
})

test('the settings show as soon as their code has come, however late', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member())
  const code = gate()
  await page.route(/\/settings-[^/]*\.js/, async (route) => {
    await code.opened
    await route.continue()
  })
  await page.goto('/')
  await bell(page).tap()
  await expect(page.getByText('No notifications yet.')).toBeVisible()
  await page.getByText('Notification settings').tap()
  await expect(page.locator('#tavNotificationSettings')).toHaveText('')
  code.open()
  await expect(page.locator('#tavNotificationSettings')).toContainText(/notifications/i)
})
