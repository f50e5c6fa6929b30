import { type BrowserContext, chromium, type Page } from '@playwright/test'
import { startTown } from '../platform/index.ts'
import { buildSite } from '../platform/site.ts'
import { findChromium } from '../scripts/browser.ts'
import type { Member } from '../tests/support/members.ts'
import { openLine } from './line.ts'

/** The built site in a town of its own, and phones on a line that weighs what comes to them. */
export async function openPhones({ demo = false, withMedia = false } = {}) {
  const town = await startTown({ rateLimits: false, demo, site: await buildSite() })
  const line = await openLine({ withMedia })
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: ['--disable-quic'],
    proxy: line.proxy,
  })
  return {
    town,
    line,
    browser,
    /** A visitor's, or the member's, who is signed in there. */
    async phone(member?: Member): Promise<BrowserContext> {
      const viewport = { width: 390, height: 844 }
      const context = await browser.newContext({ viewport, isMobile: true, hasTouch: true })
      const session = member && JSON.stringify(await member.signIn())
      if (session)
        await context.addInitScript((saved) => {
          localStorage.getItem('sb-127-auth-token') ?? localStorage.setItem('sb-127-auth-token', saved)
        }, session)
      return context
    },
    async close(): Promise<void> {
      await browser.close()
      line.close()
      await town.close()
    },
  }
}

/** From now on the page has a slow line: milliseconds until something comes, and bytes a second. */
export async function slowDown(
  page: Page,
  slow: { latency: number; downloadThroughput: number; uploadThroughput: number },
): Promise<void> {
  const line = await page.context().newCDPSession(page)
  await line.send('Network.enable')
  await line.send('Network.emulateNetworkConditions', { offline: false, ...slow })
}
