import { type CDPSession, chromium, type Page } from '@playwright/test'
import { startTown, type Town } from '../platform/index.ts'
import { buildSite } from '../platform/site.ts'
import { findChromium } from '../scripts/browser.ts'
import { fillTown } from './big-town.ts'
import type { Figure } from './run.ts'

/** How fast the feed is for a visitor on a slow phone, and on a page that holds a big town's posts. */
export async function measureFeed(): Promise<Figure[]> {
  const town = await startTown({ rateLimits: false, site: await buildSite() })
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--disable-quic'] })
  try {
    await town.ground.database.asService((query) => fillTown(query))
    // What a visitor may read on the home page.
    await town.sql(`update threads set category = 'shoutouts'`)
    await town.sql('delete from realtime.changes where true')

    const phone = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true }
    const open = async () => (await browser.newContext(phone)).newPage()
    const figures = await firstVisit(await open(), town.siteUrl)

    const page = await open()
    await page.goto(town.siteUrl)
    await page.waitForFunction(() => window.TavroCommunity.socialPosts.length > 4000)
    await page.waitForTimeout(3000)
    return [
      ...figures,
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

/** All that travels before the first post shows, and the time from its data to the screen. */
async function firstVisit(page: Page, url: string): Promise<Figure[]> {
  const line = await page.context().newCDPSession(page)
  await line.send('Network.enable')
  await line.send('Emulation.setCPUThrottlingRate', { rate: 6 })

  // The browser's network clock and the calendar's, to know what had travelled when the post showed.
  let ahead = 0
  const arrived: { at: number; bytes: number; url: string }[] = []
  const asked = new Map<string, string>()
  line.on('Network.requestWillBeSent', ({ requestId, request, wallTime, timestamp }) => {
    ahead = wallTime - timestamp
    asked.set(requestId, request.url)
  })
  line.on('Network.loadingFinished', ({ requestId, timestamp, encodedDataLength }) => {
    arrived.push({
      at: (timestamp + ahead) * 1000,
      bytes: encodedDataLength,
      url: asked.get(requestId) ?? '',
    })
  })
  await page.addInitScript({ content: lookForPost })
  await page.goto(url, { waitUntil: 'commit' })
  const shown = await page.waitForFunction(() => (window as { firstPostAt?: number }).firstPostAt)
  const at = (await shown.jsonValue())!
  const before = arrived.filter((one) => one.at <= at)
  // The last answer that the first posts need is that with the names of their authors.
  const names = before.find((one) => one.url.includes('/rest/v1/profiles'))!
  return [
    {
      what: 'first visit: all that travels before the first post shows',
      measured: before.reduce((sum, one) => sum + one.bytes, 0) / 1000,
      unit: 'KB',
      atMost: 130,
    },
    {
      what: 'first post on screen after its data arrived, processor slowed 6 times',
      measured: at - names.at,
      unit: 'ms',
      atMost: 500,
    },
  ]
}

/** Looks before each frame. The message comes right after the frame that paints the first post. */
const lookForPost = `
  const { port1, port2 } = new MessageChannel()
  port1.onmessage = () => { window.firstPostAt = Date.now() }
  requestAnimationFrame(function look() {
    if (document.querySelector('[data-feed-post]')) port2.postMessage(0)
    else requestAnimationFrame(look)
  })`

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
