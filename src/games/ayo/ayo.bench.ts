/*
 * Measures in a real browser how long the Ayò computer takes to choose. The rules, the computer
 * and the seeded random numbers are bundled into one script, which a slowed Chromium page loads as
 * the global `ayo`; `slowestMove` then plays inside that page and hands back a single number.
 */
import { chromium } from '@playwright/test'
import { build } from 'esbuild'
import type { Figure } from '../../../bench/run.ts'
import { findChromium } from '../../../scripts/browser.ts'

/**
 * The paths are resolved from the working directory, so this has to be started at the root of the
 * project.
 */
const source = `
  import { seeded } from './src/lib/random'
  import { choose } from './src/games/ayo/computer'
  import { legal, play, start } from './src/games/ayo/rules'
  export { choose, legal, play, seeded, start }`

/** How long the Ayò computer thinks on a slow phone, at its hardest move of twenty games. */
export async function measureAyo(): Promise<Figure[]> {
  const { outputFiles } = await build({
    stdin: { contents: source, resolveDir: process.cwd() },
    bundle: true,
    format: 'iife',
    globalName: 'ayo',
    write: false,
  })
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--disable-quic'] })
  try {
    const page = await browser.newPage()
    await page.addScriptTag({ content: outputFiles[0]!.text })
    const line = await page.context().newCDPSession(page)
    await line.send('Emulation.setCPUThrottlingRate', { rate: 6 })
    return [
      {
        what: 'the slowest move of the Ayò computer',
        measured: await page.evaluate(slowestMove),
        unit: 'ms',
        atMost: 100,
      },
    ]
  } finally {
    await browser.close()
  }
}

/**
 * Sent to the page as text: it can use what hangs on `window`, but nothing else from this module.
 */
function slowestMove(): number {
  const { choose, legal, play, seeded, start } = (window as unknown as { ayo: Ayo }).ayo
  const random = seeded(1)
  let slowest = 0
  for (let i = 0; i < 20; i++) {
    let game = start(i % 2 ? 'relay' : 'abapa')
    while (!game.ended) {
      const pits = legal(game)
      let pit = pits[Math.floor(random() * pits.length)]!
      if (game.turn) {
        // Three times, because the machine may be busy with something else.
        const times = [0, 1, 2].map(() => {
          const begun = performance.now()
          // The same depths as in the game itself; change them in both places.
          pit = choose(game, game.rule === 'relay' ? 2 : 3)!
          return performance.now() - begun
        })
        // Of 40, 95 and 42 ms the 40 counts for this move.
        slowest = Math.max(slowest, Math.min(...times))
      }
      game = play(game, pit).state
    }
  }
  return slowest
}

type Ayo = typeof import('./rules.ts') & typeof import('./computer.ts') & typeof import('../../lib/random.ts')
