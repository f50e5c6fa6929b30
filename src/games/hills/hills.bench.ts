import { statSync } from 'node:fs'
import { type CDPSession, chromium, type Page } from '@playwright/test'
import type { Figure } from '../../../bench/run.ts'
import { startTown } from '../../../platform/index.ts'
import { buildSite } from '../../../platform/site.ts'
import { findChromium } from '../../../scripts/browser.ts'
import { makeMember } from '../../../tests/support/members.ts'
import { countInsteadOfDrawing } from '../adventures/undrawn.ts'

const SLOWER = 4

/** What the longest trail asks of a phone four times slower than this machine, but for the drawing itself. */
export async function measureHills(): Promise<Figure[]> {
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
      [`tavro-hills-adventure-v1:${member.id}`]: JSON.stringify({ highest: 9, quality: 'balanced' }),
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
    await openTrails(page)
    await page.locator('#ahaStage').selectOption('9')
    await start(page)
    const code = await page.evaluate(
      (here) =>
        performance
          .getEntriesByType('resource')
          .filter(({ startTime, name }) => startTime > here && !name.endsWith('.jpg'))
          .reduce((sum, one) => sum + (one as PerformanceResourceTiming).encodedBodySize / 1000, 0),
      here,
    )
    // The hub may have shown the photograph already.
    const weight = code + statSync('src/games/pictures/hills-behind.jpg').size / 1000
    await leave(page)

    let before = 0
    let built = Number.POSITIVE_INFINITY
    for (let i = 0; i < 13; i++) {
      // The browser learns during the first ones.
      if (i === 3) before = await heap(line)
      const began = await busy(line)
      await start(page)
      built = Math.min(built, (await busy(line)) - began)
      await leave(page)
    }
    const grown = (await heap(line)) - before

    await start(page)
    await page.keyboard.down('ArrowRight')
    await page.evaluate('Object.assign(card, { times: [], calls: 0, triangles: 0 })')
    await page.waitForTimeout(5000)
    const card = await page.evaluate<{ times: number[]; calls: number; triangles: number }>('card')
    // Shadows are drawn every second picture, so two are taken together. Of those the quicker ones count: what else the
    // machine does is not the game's.
    const pairs = card.times.slice(1).map((time, i) => (time + card.times[i]!) / 2)
    const work = pairs.sort((a, b) => a - b)[Math.floor(pairs.length / 4)]!
    return [
      { what: 'the first run over the hills', measured: weight, unit: 'KB', atMost: 300 },
      { what: 'until the longest trail stands', measured: SLOWER * built, unit: 'ms', atMost: 2000 },
      { what: "a picture's own work", measured: SLOWER * work, unit: 'ms', atMost: 8 },
      { what: 'its draw calls', measured: card.calls, unit: 'calls', atMost: 200 },
      { what: 'its triangles', measured: card.triangles, unit: 'triangles', atMost: 200_000 },
      { what: 'memory kept after ten runs', measured: grown, unit: 'MB', atMost: 1 },
    ]
  } finally {
    await browser.close()
    await town.close()
  }
}

async function start(page: Page): Promise<void> {
  await page.evaluate(() => document.querySelector<HTMLElement>('[data-aha="play"]')!.click())
  await page.waitForSelector('.aha-canvas')
  await page.waitForFunction(() => !document.querySelector('.aha-card'), null, { timeout: 60_000 })
}

/** Leaves at the very start, so that the next run begins there too. */
async function leave(page: Page): Promise<void> {
  await page.evaluate(() => document.querySelector<HTMLElement>('[data-aha="exit"]')!.click())
  await openTrails(page)
}

const openTrails = (page: Page) => page.getByRole('button', { name: 'Earlier trail game ↗' }).tap()

async function heap(line: CDPSession): Promise<number> {
  for (let i = 0; i < 3; i++) await line.send('HeapProfiler.collectGarbage')
  return (await line.send('Runtime.getHeapUsage')).usedSize / 1_000_000
}

async function busy(line: CDPSession): Promise<number> {
  const { metrics } = await line.send('Performance.getMetrics')
  return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value
}
