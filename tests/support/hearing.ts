import type { Page } from '@playwright/test'

/**
 * Waits until the page hears what others do. It joins the change feed a moment after it shows; what happened before, it
 * reads only when it is opened.
 */
export const untilHearing = (page: Page) =>
  page.waitForFunction(() => {
    const channels = window.TavroCommunity?.client?.getChannels() ?? []
    return channels.length > 0 && channels.every(({ state }) => state === 'joined')
  })
