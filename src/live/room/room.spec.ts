import type { Page } from '@playwright/test'
import { planClass, plays } from '../../../tests/support/live-class.ts'
import { expect, test } from '../../../tests/support/town.ts'

const dock = (page: Page) => page.getByRole('toolbar', { name: 'Live controls' })
const control = (page: Page, name: string | RegExp) => dock(page).getByRole('button', { name })
const hall = (page: Page) => page.locator('#liveHall')

test('a member raises a hand, is given the word wherever the host is, speaks, and gives it back', async ({
  town,
  memberPage,
}) => {
  const [host, guest, listener] = [await town.member(), await town.member(), await town.member()]
  const id = await planClass(town, host, [guest, listener])
  const [teacher, speaker, hearer] = await Promise.all([host, guest, listener].map(memberPage))
  await Promise.all([teacher!, speaker!, hearer!].map((page) => page.goto(`/#live-${id}`)))

  await teacher!.getByRole('button', { name: 'Go live · Camera & mic' }).click()
  await plays(speaker!, '.lr-main')
  await plays(hearer!, '.lr-main')
  await expect(hall(hearer!)).toContainText(`Host: ${host.name} · 2 listening`)
  await expect(control(speaker!, /Microphone/)).toHaveCount(0)

  // The host looks something up elsewhere, and the class goes on.
  await teacher!.getByRole('link', { name: 'Tavro Arkelo' }).click()
  await control(speaker!, 'Raise your hand').click()
  await expect(speaker!.getByText('Waiting for your turn')).toBeVisible()
  await expect(teacher!.locator('#toast')).toHaveText('✋ A member raised their hand in “Cocoa farming”')
  await expect(teacher!.locator('#lhAlert')).toContainText('1 hand raised')
  await teacher!.getByRole('button', { name: 'Open class' }).click()
  await expect(teacher!.locator('#lhAlert')).toHaveCount(0)
  await teacher!.getByRole('button', { name: 'Manage speakers · 1' }).click()
  await teacher!.getByRole('button', { name: 'Invite to speak' }).click()

  await expect(speaker!.getByText('Your turn · tap Mic to speak')).toBeVisible()
  await control(speaker!, 'Microphone off, tap to speak').click()
  await control(speaker!, 'Camera off, tap to turn on').click()
  await expect(hall(hearer!)).toContainText(new RegExp(`Speaking: .*${guest.name}`))
  await expect(hearer!.getByRole('figure')).toHaveCount(2)
  await plays(hearer!, `video[aria-label="${guest.name} camera"]`)

  await teacher!.getByRole('button', { name: '✓ Done' }).click()
  await expect(speaker!.getByText('Listening · microphone off')).toBeVisible({ timeout: 4000 })
  await expect(control(speaker!, /Microphone/)).toHaveCount(0)
  await plays(hearer!, '.lr-main')
})
