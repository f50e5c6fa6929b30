import type { Page } from '@playwright/test'

/** The pieces of code that a page has fetched so far, by their names: `ludo` for `/assets/ludo-B2uK3Cg3.js`. */
export const fetchedCode = (page: Page) =>
  page.evaluate(() =>
    performance
      .getEntriesByType('resource')
      .flatMap(({ name }) => /\/assets\/([\w-]+)-[\w-]{8}\.js$/.exec(name)?.[1] ?? []),
  )
