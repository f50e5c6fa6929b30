/*
 * Types a search letter by letter into the real page of a full town and times each key inside the
 * browser. The session is put into the browser's storage before the page's own code runs, so the
 * page starts signed in. Typing begins after the comments have arrived, since a search over half
 * the data would look too quick.
 */
import { chromium } from '@playwright/test'
import { startTown } from '../platform/index.ts'
import { buildSite } from '../platform/site.ts'
import { findChromium } from '../scripts/browser.ts'
import { makeMember } from '../tests/support/members.ts'
import { fillTown } from './big-town.ts'
import type { Figure } from './run.ts'

/** How long a key in the site search takes, on a page that holds 5,000 posts, 20,000 comments and 5,000 members. */
export async function measureSearch(): Promise<Figure[]> {
  const town = await startTown({ rateLimits: false, site: await buildSite() })
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--disable-quic'] })
  try {
    await town.ground.database.asService((query) => fillTown(query))
    const session = JSON.stringify(await (await makeMember(town)).signIn())
    const page = await browser.newPage({ viewport: { width: 390, height: 844 } })
    await page.addInitScript((saved) => localStorage.setItem('sb-127-auth-token', saved), session)
    await page.goto(town.siteUrl)
    await page.waitForFunction(
      () => window.TavroSearch && window.TavroCommunity.searchData.replies.length > 19_000,
    )
    await page.waitForTimeout(2000)

    const keys = await page.evaluate(async () => {
      window.TavroSearch!.open()
      // Nobody types sooner.
      await new Promise((done) => setTimeout(done, 200))
      const box = document.querySelector<HTMLInputElement>('#ssInput')!
      const words = 'comment number 77'
      // One round for each of the 17 letters: the box holds "c", then "co", and so on. The rounds
      // follow each other without a pause.
      return Array.from(words, (_, index) => {
        const start = performance.now()
        box.value = words.slice(0, index + 1)
        box.dispatchEvent(new Event('input', { bubbles: true }))
        // Any further key brings the result at once.
        box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Shift', bubbles: true }))
        // Asking for the size makes the browser lay out the list now, so that this work falls
        // within the measured time.
        document.querySelector<HTMLElement>('#ssList')!.getBoundingClientRect()
        return performance.now() - start
      })
    })
    // The first key is kept apart, so that its cost does not hide how slow the later ones are.
    const [first, ...others] = keys as [number, ...number[]]
    return [
      { what: 'the first key of a search, 30,000 things to find', measured: first, unit: 'ms', atMost: 50 },
      { what: 'the slowest of the next keys', measured: Math.max(...others), unit: 'ms', atMost: 50 },
    ]
  } finally {
    await browser.close()
    await town.close()
  }
}
