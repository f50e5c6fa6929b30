import { type CDPSession, chromium, type Page } from '@playwright/test'
import { startTown, type Town } from '../platform/index.ts'
import { buildSite } from '../platform/site.ts'
import { findChromium } from '../scripts/browser.ts'
import { makeMember } from '../tests/support/members.ts'
import { fillTown } from './big-town.ts'
import type { Figure } from './run.ts'

/** How much work the home page makes for a phone that shows it. */
export async function measureFeed(): Promise<Figure[]> {
  const town = await startTown({ rateLimits: false, site: await buildSite() })
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--disable-quic'] })
  try {
    await town.ground.database.asService((query) => fillTown(query))
    const page = await browser.newPage({
      viewport: { width: 390, height: 844 },
      isMobile: true,
      hasTouch: true,
    })
    const session = JSON.stringify(await (await makeMember(town)).signIn())
    await page.addInitScript((saved) => localStorage.setItem('sb-127-auth-token', saved), session)
    await page.goto(town.siteUrl)
    await page.waitForSelector('[data-feed-post]')
    await page.waitForTimeout(3000)
    return [
      {
        what: 'redraw of the whole page when nothing changed',
        measured: await redrawTime(page),
        unit: 'ms',
        atMost: 2,
      },
      { what: 'a like by someone else', measured: await likeTime(page, town), unit: 'ms', atMost: 16 },
    ]
  } finally {
    await browser.close()
    await town.close()
  }
}

const middle = (values: number[]) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)]!

const redrawTime = async (page: Page) =>
  middle(
    await page.evaluate(() =>
      Array.from({ length: 50 }, () => {
        const start = performance.now()
        window.TavroCommunity.refreshInterface()
        return performance.now() - start
      }),
    ),
  )

/** What the page's thread has to do for a like, beside what it does anyway. */
async function likeTime(page: Page, town: Town): Promise<number> {
  const line = await page.context().newCDPSession(page)
  // The thread's own time: what else the machine does meanwhile does not count.
  await line.send('Performance.enable', { timeDomain: 'threadTicks' })
  const [post] = await town.sql<{ id: string }>(
    `select id from threads where status = 'visible' order by created_at desc limit 1 offset 3`,
  )
  const times: number[] = []
  for (let member = 0; member < 7; member++) {
    const idle = await busyFor(line, 1500)
    // As if a minute had passed since the last likes were told.
    await town.sql(`update tav_likes_told set at = '-infinity' where true`)
    await town.sql('insert into likes (thread_id, user_id) select $1, id from auth.users offset $2 limit 1', [
      post!.id,
      4200 + member,
    ])
    times.push((await busyFor(line, 1500)) - idle)
  }
  return middle(times)
}

/** Milliseconds of work of the page's thread within a time. */
async function busyFor(line: CDPSession, time: number): Promise<number> {
  const before = await busy(line)
  await new Promise((done) => setTimeout(done, time))
  return (await busy(line)) - before
}

async function busy(line: CDPSession): Promise<number> {
  const { metrics } = await line.send('Performance.getMetrics')
  return metrics.find((one) => one.name === 'TaskDuration')!.value * 1000
}
