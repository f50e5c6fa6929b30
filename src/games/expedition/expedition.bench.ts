/*
 * Hands a stored journey and four page steps to the shared measuring routine, then pairs the
 * numbers it returns with a unit and an upper limit. The steps depend on each other through the
 * page: the lobby's begin button must stand before a start, and leaving waits until that button is
 * back.
 */
import { measureAdventure } from '../../../bench/games-adventure.ts'
import type { Figure } from '../../../bench/run.ts'

/** The last farm on Veteran, with most guards of all. */
export async function measureExpedition(): Promise<Figure[]> {
  const { weight, built, halt, work, calls, triangles, grown } = await measureAdventure({
    key: 'tavro-cocoa-rescue-v1:',
    saved: {
      highest: 9,
      quality: 'balanced',
      difficulty: 'veteran',
      // Armed, at the last marker before the summit's fourteen guards.
      run: {
        version: 2,
        combatVersion: 2,
        chapter: 9,
        progress: 2,
        highest: 9,
        difficulty: 'veteran',
        health: 85,
        lives: 3,
        weapon: 'carbine',
        ammo: 24,
        reserve: 200,
        defeated: [],
        taken: [],
      },
    },
    open: (page) => page.locator('[data-te="begin"]').waitFor(),
    async start(page) {
      // The page clicks its own button, so Playwright's waiting for a visible and steady target
      // takes no part.
      await page.evaluate(() => document.querySelector<HTMLElement>('[data-te="begin"]')!.click())
      await page.waitForSelector('.te-list', { timeout: 60_000 })
    },
    async leave(page) {
      await page.evaluate(() => document.querySelector<HTMLElement>('[data-te="exit"]')!.click())
      // Waiting here lets a following start find its button at once.
      await page.waitForSelector('[data-te="begin"]')
    },
    async play(page) {
      await page.evaluate(() => document.querySelector<HTMLElement>('[data-te="resume"]')!.click())
      // The key is not released here, and the controls ask for a shot in each step while it is
      // held.
      await page.keyboard.down('f')
    },
  })
  return [
    { what: 'the first mission of the expedition', measured: weight, unit: 'KB', atMost: 2500 },
    { what: 'until its briefing stands', measured: built, unit: 'ms', atMost: 4000 },
    { what: 'the longest halt meanwhile', measured: halt, unit: 'ms', atMost: 500 },
    { what: "a picture's own work", measured: work, unit: 'ms', atMost: 10 },
    { what: 'its draw calls', measured: calls, unit: 'calls', atMost: 300 },
    { what: 'its triangles', measured: triangles, unit: 'triangles', atMost: 400_000 },
    { what: 'memory kept after ten missions', measured: grown, unit: 'MB', atMost: 1 },
  ]
}
