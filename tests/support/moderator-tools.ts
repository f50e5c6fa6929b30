import type { Page } from '@playwright/test'

/** Opens the menu at the tools of moderators, and gives the menu. */
export async function openTools(page: Page) {
  await page.getByRole('button', { name: 'Open categories' }).click()
  await page.getByText('Moderator tools').first().click()
  return page.getByRole('navigation', { name: 'All categories' })
}
