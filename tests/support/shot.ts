import type { Page } from '@playwright/test'

const folder = process.env.SHOTS

/** Leaves pictures of the page, on a phone and on a wide screen, in the folder that `SHOTS` names; without it, none. */
export async function shot(page: Page, name: string): Promise<void> {
  if (!folder) return
  await page.screenshot({ path: `${folder}/${name}-390.png`, fullPage: true })
  await page.setViewportSize({ width: 1440, height: 900 })
  await page.screenshot({ path: `${folder}/${name}-1440.png`, fullPage: true })
  await page.setViewportSize({ width: 390, height: 844 })
}
