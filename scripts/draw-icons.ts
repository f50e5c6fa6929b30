// Draws the app's icons from the site's mark: npx tsx scripts/draw-icons.ts
import { readFile, writeFile } from 'node:fs/promises'
import { chromium } from '@playwright/test'
import { findChromium } from './browser'

const SKY = '#0B2447'
const mark = await readFile('site/public/art/mark.svg', 'utf8')

/** File, side in pixels, how much of the square the mark fills, and its ground. */
const ICONS: [file: string, side: number, share: number, ground: string][] = [
  ['icon-192.png', 192, 0.64, SKY],
  ['icon-512.png', 512, 0.64, SKY],
  ['icon-maskable-512.png', 512, 0.52, SKY],
  ['apple-touch-icon.png', 180, 0.64, SKY],
  ['favicon.png', 96, 0.8, SKY],
]

const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage()
for (const [file, side, share, ground] of ICONS) {
  await page.setViewportSize({ width: side, height: side })
  const inner = Math.round(side * share)
  const drawing = mark.replace('<svg', `<svg width="${inner}" height="${inner}"`)
  await page.setContent(
    `<body style="display:grid;place-items:center;height:100vh;margin:0;background:${ground}">${drawing}`,
  )
  await writeFile(`site/public/${file}`, await page.screenshot({ type: 'png' }))
}
await browser.close()
