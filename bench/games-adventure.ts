import { type CDPSession, chromium, type Page } from '@playwright/test'
import { startTown } from '../platform/index.ts'
import { buildSite } from '../platform/site.ts'
import { findChromium } from '../scripts/browser.ts'
import { countInsteadOfDrawing } from '../src/games/adventures/undrawn.ts'
import { makeMember } from '../tests/support/members.ts'

interface Adventure {
  /** Where the browser keeps the game, before the member's id, and what it has kept. */
  key: string
  saved: object
  /** From the games page to the button that starts the costliest level, and from there into it. */
  open(page: Page): Promise<void>
  start(page: Page): Promise<void>
  /** Leaves at the very start, so that the next run begins there too. */
  leave(page: Page): Promise<void>
  /** Goes on by itself for a while. */
  play(page: Page): Promise<void>
}

const SLOWER = 4

/** What a 3D game asks of a phone four times slower than this machine, but for the drawing itself. */
export async function measureAdventure({ key, saved, open, start, leave, play }: Adventure) {
  const town = await startTown({ rateLimits: false, site: await buildSite() })
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: ['--disable-quic', '--use-gl=angle', '--use-angle=swiftshader', '--enable-unsafe-swiftshader'],
  })
  try {
    const member = await makeMember(town)
    const page = await browser.newPage({
      viewport: { width: 844, height: 390 },
      isMobile: true,
      hasTouch: true,
      // What the device keeps from the first visit on would count as nothing.
      serviceWorkers: 'block',
    })
    const kept = {
      'sb-127-auth-token': JSON.stringify(await member.signIn()),
      [key + member.id]: JSON.stringify(saved),
    }
    await page.addInitScript((kept) => {
      for (const [key, value] of Object.entries(kept)) localStorage.setItem(key, value)
    }, kept)
    await page.addInitScript(countInsteadOfDrawing)
    await page.goto(town.siteUrl)
    await page.waitForFunction(() => window.TavroCommunity?.isRegistered())
    await page.evaluate(() => {
      location.hash = '#games'
    })
    await page.waitForSelector('[data-game="hills"]')
    await page.waitForTimeout(2000)

    const line = await page.context().newCDPSession(page)
    // The thread's own time: what else the machine does meanwhile does not count.
    await line.send('Performance.enable', { timeDomain: 'threadTicks' })
    const here = await page.evaluate(() => performance.now())
    await page.locator('[data-game="hills"]').tap()
    await open(page)
    await start(page)
    const weight = await page.evaluate(
      (here) =>
        performance
          .getEntriesByType('resource')
          .filter(({ startTime, name }) => startTime > here && !name.includes('hills-behind'))
          .reduce((sum, one) => sum + (one as PerformanceResourceTiming).encodedBodySize / 1000, 0),
      here,
    )
    await leave(page)

    let before = 0
    let built = Number.POSITIVE_INFINITY
    let halt = Number.POSITIVE_INFINITY
    for (let i = 0; i < 13; i++) {
      // The first ones still make the code itself quick, which takes its own memory.
      if (i === 3) before = await heap(line)
      const began = await busy(line)
      await browser.startTracing(page, { categories: ['toplevel'] })
      await start(page)
      halt = Math.min(halt, Math.max(0, ...tasks(await browser.stopTracing())))
      built = Math.min(built, (await busy(line)) - began)
      await leave(page)
    }
    const grown = (await heap(line)) - before

    await start(page)
    await play(page)
    await page.evaluate('Object.assign(card, { calls: 0, triangles: 0 })')
    // Without a graphics card, a busy machine takes seconds to the first picture.
    while (!(await page.evaluate('card.calls'))) await page.waitForTimeout(100)
    await browser.startTracing(page, { categories: ['devtools.timeline'] })
    await page.waitForTimeout(5000)
    const times = tasks(await browser.stopTracing(), 'FireAnimationFrame')
    const card = await page.evaluate<{ calls: number; triangles: number }>('card')
    // Shadows are drawn every second picture, so two are taken together. Of those the quicker ones count: what else the
    // machine does is not the game's.
    const pairs = times.slice(1).map((time, i) => (time + times[i]!) / 2)
    const work = pairs.sort((a, b) => a - b)[Math.floor(pairs.length / 4)]!
    return {
      weight,
      built: SLOWER * built,
      /** The longest time for which the page does not answer while a level is built. */
      halt: SLOWER * halt,
      work: SLOWER * work,
      calls: card.calls,
      triangles: card.triangles,
      grown,
    }
  } finally {
    await browser.close()
    await town.close()
  }
}

/** How long the page's tasks took, or its steps of one name: in milliseconds of the thread's own time. */
function tasks(trace: Buffer, step?: string): number[] {
  const { traceEvents } = JSON.parse(trace.toString()) as { traceEvents: Record<string, number | string>[] }
  const page = traceEvents.find(
    ({ name, args }) => name === 'thread_name' && JSON.stringify(args).includes('CrRendererMain'),
  )
  return traceEvents
    .filter(
      ({ pid, tid, tdur, name }) =>
        tdur && pid === page?.pid && tid === page?.tid && (!step || name === step),
    )
    .map(({ tdur }) => Number(tdur) / 1000)
}

async function heap(line: CDPSession): Promise<number> {
  for (let i = 0; i < 3; i++) await line.send('HeapProfiler.collectGarbage')
  return (await line.send('Runtime.getHeapUsage')).usedSize / 1_000_000
}

async function busy(line: CDPSession): Promise<number> {
  const { metrics } = await line.send('Performance.getMetrics')
  return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value
}
