import type { Locator, Page } from '@playwright/test'

/**
 * The line in which the page tells how something went. It shows for three seconds, and a busy machine may look later: its
 * words stay behind, so ask for these. `said(dialog)` is told inside what is open.
 */
export const said = (where: Page | Locator) => where.locator('#toast')
