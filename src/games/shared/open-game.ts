import type { Page } from '@playwright/test'

/** Opens the games page from the menu. The member is signed in. */
export async function openGames(page: Page) {
  if (page.url() === 'about:blank') await page.goto('/')
  await page.waitForFunction(() => window.TavroCommunity?.isRegistered())
  await page.getByRole('button', { name: 'Open categories' }).click()
  await page.locator('#mobileCategoryPanel').getByRole('button', { name: 'Games' }).click()
}

export async function openGame(page: Page, name: string) {
  await openGames(page)
  await page.getByRole('navigation', { name: 'Choose a game' }).getByRole('button', { name }).click()
}
