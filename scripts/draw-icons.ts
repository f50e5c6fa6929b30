// Draws the app's icons from the site's mark: npx tsx scripts/draw-icons.ts
import { readFile, writeFile } from 'node:fs/promises'
import { chromium } from '@playwright/test'
import { findChromium } from './browser'
import { pngOf } from './png'

type Colour = [red: number, green: number, blue: number]
const SKY: Colour = [0x0b, 0x24, 0x47]
const WHITE: Colour = [0xff, 0xff, 0xff]
const SEED: Colour = [0xf6, 0xb4, 0x2c]

/** File, side in pixels, and how much of the square the mark fills. */
const ICONS: [file: string, side: number, share: number][] = [
  ['icon-192.png', 192, 0.64],
  ['icon-512.png', 512, 0.64],
  ['icon-maskable-512.png', 512, 0.52],
  ['apple-touch-icon.png', 180, 0.64],
  ['favicon.png', 96, 0.8],
]

/** Every phone fetches all of them. Sixteen colours, the mark's own and those of its edges, make them a quarter as heavy. */
const COLOURS = [...between(SKY, WHITE, 8), ...between(SKY, SEED, 7), SKY]

const mark = await readFile('site/public/art/mark.svg', 'utf8')
const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage()
for (const [file, side, share] of ICONS) {
  const inner = Math.round(side * share)
  const pixels = await page.evaluate(paint, { mark, side, inner, ground: `rgb(${SKY})` })
  await writeFile(`site/public/${file}`, png(side, pixels))
}
await browser.close()

/** Runs in the page: the mark in the middle of its ground, four numbers for each pixel. */
async function paint(icon: { mark: string; side: number; inner: number; ground: string }) {
  const { mark, side, inner, ground } = icon
  const drawing = new Image()
  drawing.src = `data:image/svg+xml,${encodeURIComponent(mark)}`
  await drawing.decode()
  const pen = new OffscreenCanvas(side, side).getContext('2d')!
  pen.fillStyle = ground
  pen.fillRect(0, 0, side, side)
  const edge = Math.round((side - inner) / 2)
  pen.drawImage(drawing, edge, edge, inner, inner)
  return Array.from(pen.getImageData(0, 0, side, side).data)
}

/** A square picture of these colours, two pixels in each byte. */
function png(side: number, pixels: number[]): Buffer {
  const rows = Buffer.alloc(side * (1 + side / 2))
  for (let pixel = 0; pixel < side * side; pixel++) {
    const colour = nearest(pixels.slice(4 * pixel, 4 * pixel + 3))
    const byte = Math.floor(pixel / side) + 1 + (pixel >> 1)
    rows[byte]! |= pixel % 2 ? colour : colour << 4
  }
  return pngOf(side, 4, COLOURS, rows)
}

function nearest(pixel: number[]): number {
  const distances = COLOURS.map((colour) => Math.hypot(...colour.map((part, i) => part - pixel[i]!)))
  return distances.indexOf(Math.min(...distances))
}

/** The steps from one colour to another, without the first. */
function between(from: Colour, to: Colour, steps: number): Colour[] {
  return Array.from(
    { length: steps },
    (_, step) => from.map((part, i) => Math.round(part + ((to[i]! - part) * (step + 1)) / steps)) as Colour,
  )
}
