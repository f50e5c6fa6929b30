import type { Page } from '@playwright/test'
import { expect, test } from '../../tests/support/town'

const openLive = async (page: Page) => {
  await page.goto('/#live')
  await page.getByRole('button', { name: '🔴 Tavro Live' }).click()
}

test('a member asks, a moderator agrees, and the guest with the link is let in', async ({
  town,
  memberPage,
}) => {
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  const [host, guest] = [await memberPage(ada), await memberPage(bola)]
  const moderator = await memberPage(await town.member({ moderator: true }))
  await openLive(host)
  await openLive(moderator)

  await host.getByLabel('Topic for this live session').fill('Cocoa farming questions')
  await host.getByRole('button', { name: 'Ask moderator to approve this session' }).click()
  await expect(host.getByText('Your request is waiting for a moderator.')).toBeVisible()
  const link = await host.getByLabel('Private invitation link').inputValue()

  const request = moderator.locator('.lv-request', { hasText: ada.name })
  await expect(request).toContainText('Cocoa farming questions')
  await host.screenshot({ path: '/tmp/live/host-1.png', fullPage: true })
  await moderator.screenshot({ path: '/tmp/live/moderator-1.png', fullPage: true })
  await request.getByRole('button', { name: 'Approve this session' }).click()
  await expect(request).toBeHidden()

  await host.getByRole('button', { name: 'Prepare meeting' }).click()
  await expect(host.getByRole('heading', { name: 'Cocoa farming questions' })).toBeVisible()

  // Before the host says yes, the guest learns neither the topic nor who is there.
  await guest.goto(link)
  await guest.getByRole('button', { name: 'Join meeting' }).click()
  await expect(guest.getByText('Waiting for the host to admit you.')).toBeVisible()
  expect(guest.url()).not.toContain('meeting=')
  await guest.screenshot({ path: '/tmp/live/guest-1.png' })
  await host.getByRole('button', { name: 'People' }).click()
  await host.screenshot({ path: '/tmp/live/host-2.png' })
  await host.getByRole('button', { name: 'Admit', exact: true }).click()
  await expect(guest.getByRole('heading', { name: 'Cocoa farming questions' })).toBeVisible()
  await guest.screenshot({ path: '/tmp/live/guest-2.png', fullPage: true })
})
