/*
 * Measures what the last and longest trail costs in download, building time, drawing and kept
 * memory, and sets a limit for each. The shared measuring function gets the steps that open,
 * start, play and leave the game, and its results become the list of figures.
 */
import { statSync } from 'node:fs'
import { measureAdventure } from '../../../bench/games-adventure.ts'
import type { Figure } from '../../../bench/run.ts'

/** The longest trail. */
export async function measureHills(): Promise<Figure[]> {
  // Trails are numbered from 0, so 9 is the tenth. The save names it as the highest reached, and
  // `open` then selects it.
  const { weight, built, work, calls, triangles, grown } = await measureAdventure({
    key: 'tavro-hills-adventure-v1:',
    saved: { highest: 9, quality: 'balanced' },
    async open(page) {
      await page.locator('[data-te="classic"]').tap()
      await page.locator('#ahaStage').selectOption('9')
    },
    async start(page) {
      await page.evaluate(() => document.querySelector<HTMLElement>('[data-aha="play"]')!.click())
      await page.waitForSelector('.aha-canvas')
      // The canvas alone is not enough: the card covers it until the trail stands.
      await page.waitForFunction(() => !document.querySelector('.aha-card'), null, { timeout: 60_000 })
    },
    async leave(page) {
      await page.evaluate(() => document.querySelector<HTMLElement>('[data-aha="exit"]')!.click())
      await page.evaluate(() => document.querySelector<HTMLElement>('[data-te="classic"]')!.click())
      await page.waitForSelector('[data-aha="play"]')
    },
    // The key goes down and is not let go here, so the runner keeps moving.
    play: (page) => page.keyboard.down('ArrowRight'),
  })
  // The hub may have shown the photograph already.
  const photograph = statSync('src/games/pictures/hills-behind.webp').size / 1000
  return [
    { what: 'the first run over the hills', measured: weight + photograph, unit: 'KB', atMost: 300 },
    { what: 'until the longest trail stands', measured: built, unit: 'ms', atMost: 2000 },
    { what: "a picture's own work", measured: work, unit: 'ms', atMost: 8 },
    { what: 'its draw calls', measured: calls, unit: 'calls', atMost: 200 },
    { what: 'its triangles', measured: triangles, unit: 'triangles', atMost: 200_000 },
    { what: 'memory kept after ten runs', measured: grown, unit: 'MB', atMost: 1 },
  ]
}
