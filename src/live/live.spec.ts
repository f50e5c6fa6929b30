import type { Page } from '@playwright/test'
import { plays } from '../../tests/support/live-class'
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
  await request.getByRole('button', { name: 'Approve this session' }).click()
  await expect(request).toBeHidden()

  await host.getByRole('button', { name: 'Prepare meeting' }).click()
  await expect(host.getByRole('heading', { name: 'Cocoa farming questions' })).toBeVisible()

  // Before the host says yes, the guest learns neither the topic nor who is there.
  await guest.goto(link)
  await guest.getByRole('button', { name: 'Join meeting' }).click()
  await expect(guest.getByText('Waiting for the host to admit you.')).toBeVisible()
  expect(guest.url()).not.toContain('meeting=')
  await host.getByRole('button', { name: 'People' }).click()
  await host.getByRole('button', { name: 'Admit', exact: true }).click()
  await expect(guest.getByRole('heading', { name: 'Cocoa farming questions' })).toBeVisible()
  await host.getByRole('button', { name: 'Close People' }).click()

  await host.getByRole('button', { name: 'Go live · Camera & mic' }).click()
  await plays(guest, '.lr-main')

  await host.getByRole('button', { name: 'End the live for everyone' }).click()
  await host.getByLabel('Next meeting').fill('2020-01-01T10:00')
  await host.getByRole('button', { name: 'End session for everyone' }).click()
  await expect(host.getByText('Choose a future meeting date.')).toBeVisible()
  await host.getByLabel('Next meeting').fill('')
  await host.getByRole('button', { name: 'End session for everyone' }).click()
  for (const page of [host, guest]) await expect(page.getByText('This class has ended')).toBeVisible()
})
