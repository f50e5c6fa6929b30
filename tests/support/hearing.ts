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

/** Waits until the backend has answered a question of this page: what it compares later news with. */
export const untilAnswered = (page: Page, question: string) =>
  page.waitForFunction(
    (question) => performance.getEntriesByType('resource').some(({ name }) => name.includes(question)),
    question,
  )
