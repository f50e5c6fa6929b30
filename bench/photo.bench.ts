/*
 * Signs a member in, opens the form for a post and has the page choose the same large photo five
 * times. Each run measures the time until the thumbnail shows and the longest task that blocked
 * the page. The best value of each is reported, to keep chance delays of the machine out.
 */
import { chromium } from '@playwright/test'
import { startTown } from '../platform/index.ts'
import { buildSite } from '../platform/site.ts'
import { findChromium } from '../scripts/browser.ts'
import { makeMember } from '../tests/support/members.ts'
import type { Figure } from './run.ts'

/** How long a member waits for a chosen photo, and how long the page stands still meanwhile. */
export async function measurePhoto(): Promise<Figure[]> {
  const town = await startTown({ rateLimits: false, site: await buildSite() })
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--disable-quic'] })
  try {
    const session = JSON.stringify(await (await makeMember(town)).signIn())
    const page = await browser.newPage({ viewport: { width: 390, height: 844 } })
    // Runs before the page's own scripts, so the site finds the session at its first look.
    await page.addInitScript((saved) => localStorage.setItem('sb-127-auth-token', saved), session)
    await page.goto(town.siteUrl)
    await page.getByRole('button', { name: 'Share a post' }).click()
    // The function is sent to the page as text, so it can use only what it declares itself and
    // what the browser offers.
    const runs = await page.evaluate(chooseFiveTimes)
    // Each name has its own minimum, so the two figures may come from different runs.
    const best = (name: 'ready' | 'still') => Math.min(...runs.map((run) => run[name]))
    return [
      {
        what: 'a photo of 12 megapixels ready for upload',
        measured: best('ready'),
        unit: 'ms',
        atMost: 1500,
      },
      { what: 'longest halt of the page meanwhile', measured: best('still'), unit: 'ms', atMost: 100 },
    ]
  } finally {
    await browser.close()
    await town.close()
  }
}

/** Runs in the page. */
async function chooseFiveTimes() {
  const photo = await (async () => {
    const canvas = new OffscreenCanvas(4000, 3000)
    const pen = canvas.getContext('2d')!
    const picture = pen.createImageData(4000, 3000)
    // Waves with some grain, as heavy as what a phone writes.
    for (let i = 0; i < picture.data.length; i++) {
      // Four bytes make a pixel, and the fourth is its opacity, kept at 255. The others stay
      // between 110 - 80 = 30 and 110 + 80 + 24 = 214, so no colour is cut off.
      const pixel = i >> 2
      picture.data[i] = i % 4 === 3 ? 255 : 110 + 80 * Math.sin(pixel / 90) + Math.random() * 24
    }
    pen.putImageData(picture, 0, 0)
    return new File([await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 })], 'market.jpg', {
      type: 'image/jpeg',
    })
  })()

  const runs: { ready: number; still: number }[] = []
  for (let run = 0; run < 5; run++) {
    // Stays 0 when nothing blocks for long, because the browser reports a task as long only from
    // 50 ms.
    let still = 0
    const halts = new PerformanceObserver((list) => {
      still = Math.max(still, ...list.getEntries().map((halt) => halt.duration))
    })
    halts.observe({ type: 'longtask' })
    // A script cannot build a file list directly, so it borrows the one of a DataTransfer.
    const chosen = new DataTransfer()
    chosen.items.add(photo)
    const input = document.querySelector<HTMLInputElement>('#post-media')!
    input.files = chosen.files
    const start = performance.now()
    input.dispatchEvent(new Event('change'))
    while (!document.querySelector('#post-thumbs img')) await new Promise((done) => setTimeout(done, 5))
    const ready = performance.now() - start
    // Long tasks are reported with a delay, so the observer gets time to hear of them. The time
    // for ready is already taken.
    await new Promise((done) => setTimeout(done, 300))
    halts.disconnect()
    runs.push({ ready, still })
    // Removes the thumbnail. If it stayed, the next run would find it at once and measure almost
    // nothing.
    document.querySelector<HTMLElement>('.thumb-x')!.click()
    await new Promise((done) => setTimeout(done, 100))
  }
  return runs
}
