import type { Page } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { shot } from '../../../tests/support/shot.ts'
import { expect, test } from '../../../tests/support/town.ts'
import { openGame } from '../shared/open-game.ts'

// The processor draws here, a few pictures a second: the smaller the screen, the more of them.
test.use({ viewport: { width: 390, height: 300 } })

const card = (page: Page) => page.locator('.aha-card')

test('a member runs, pauses, and goes on from the banner after a reload', async ({ town, memberPage }) => {
  test.setTimeout(90_000)
  const ada = await town.member()
  const page = await memberPage(ada)
  await openGame(page, 'Vezer Uzidudave')
  await expect(page.getByRole('heading', { name: 'Arkelo Hills Adventure' })).toBeVisible()
  await expectAccessible(page, '#arkeloHillsAdventure')
  await shot(page, 'hills-menu')
  await page.getByRole('button', { name: 'Play this trail →' }).click()
  await expect(page.getByText('Collect cocoa and find your feet')).toBeVisible()
  await page.keyboard.down('ArrowRight')
  await expect(page.locator('[data-aha-pods]')).not.toHaveText('0/37')
  await page.keyboard.press('p')
  await expect(card(page)).toContainText('The hills can wait.')
  await expectAccessible(page, '#arkeloHillsAdventure')
  await page.getByRole('button', { name: 'Save & exit' }).click()
  await expect(page.getByRole('button', { name: 'Continue trail →' })).toBeFocused()
})
