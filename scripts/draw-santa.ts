// Draws the sixteen pictures of Santa, eight steps and eight waves, in four rows: npx tsx scripts/draw-santa.ts
import { writeFile } from 'node:fs/promises'
import { chromium } from '@playwright/test'
import { findChromium } from './browser'
import { pngOf } from './png'

const FILE = 'src/live/santa/santa-sprites-clean.png'
/** Of one picture, in pixels. The drawing itself is made for 200. */
const SIDE = 240

const RED = '#c8281e'
const BRIGHT = '#dc4336'
const DARK = '#94170f'
const FUR = '#fffaf2'
// Pale enough to stay a face when the outfit is turned green.
const SKIN = '#7d6254'
const BOOT = '#2b2320'

/** A limb from its joint on, turned by so many degrees. */
const limb = (
  x: number,
  y: number,
  angle: number,
  length: number,
  width: number,
  colour: string,
  end: string,
) =>
  `<g transform="translate(${x} ${y}) rotate(${angle})">
    <rect x="${-width / 2}" y="${-width / 2}" width="${width}" height="${length}" rx="${width / 2}" fill="${colour}"/>${end}
  </g>`

const cuff = (at: number, width: number) =>
  `<rect x="${-width / 2 - 2}" y="${at}" width="${width + 4}" height="8" rx="4" fill="${FUR}"/>`
const hand = (at: number) => `<circle cy="${at + 11}" r="8" fill="${SKIN}"/>`
const boot = (at: number) =>
  `<path d="M-10 ${at} h20 v14 h10 q6 0 6 8 h-36 z" fill="${BOOT}"/>${cuff(at - 4, 20)}`

const leg = (x: number, angle: number, colour = RED) => limb(x, 132, angle, 34, 22, colour, boot(24))
const arm = (x: number, angle: number, colour = RED) =>
  limb(x, 88, angle, 40, 17, colour, cuff(30, 17) + hand(34))

/** Body, beard, face and hat; from the side he looks where he goes. */
const body = (looks: number, mouth: number) => `
  <path d="M100 72 c34 0 44 32 42 58 q-1 16 -42 16 t-42 -16 c-2 -26 8 -58 42 -58z" fill="${RED}"/>
  <path d="M59 123 q41 14 82 0 v10 q-41 13 -82 0z" fill="${BOOT}"/>
  <rect x="${92 + looks}" y="125" width="17" height="14" rx="3" fill="none" stroke="#f6b42c" stroke-width="4"/>
  <circle cx="${100 + looks}" cy="54" r="24" fill="${SKIN}"/>
  <path d="M${76 + looks} 54 q-4 44 ${24 + looks / 3} 46 q${28 - looks / 3} -2 24 -46 q-8 12 -24 10 t-24 -10z" fill="${FUR}"/>
  <ellipse cx="${102 + looks * 1.5}" cy="73" rx="6" ry="${mouth}" fill="${DARK}"/>
  <circle cx="${92 + looks * 1.6}" cy="50" r="2.8" fill="${BOOT}"/><circle cx="${109 + looks * 1.3}" cy="50" r="2.8" fill="${BOOT}"/>
  <circle cx="${101 + looks * 1.8}" cy="57" r="4.5" fill="#96786a"/>
  <path d="M${76 + looks} 40 q4 -32 34 -30 q-30 -12 -48 18 z" fill="${DARK}"/>
  <path d="M${76 + looks} 42 q2 -34 26 -34 t24 34 z" fill="${RED}"/>
  <path d="M${92 + looks} 10 q-30 -6 -36 26 q10 -14 30 -12 z" fill="${DARK}"/><circle cx="${56 + looks / 2}" cy="38" r="8" fill="${FUR}"/>
  <rect x="${73 + looks}" y="34" width="54" height="13" rx="6.5" fill="${FUR}"/>`

function step(frame: number): string {
  const swing = Math.sin((frame / 8) * 2 * Math.PI)
  const lift = Math.abs(Math.cos((frame / 8) * 2 * Math.PI)) * -4
  return `<g transform="translate(0 ${lift + 6})">
    ${arm(106, -34 * swing, DARK)}${leg(102, 30 * swing, DARK)}${leg(98, -30 * swing)}${body(7, 3)}${arm(92, 34 * swing, BRIGHT)}
  </g>`
}

function wave(frame: number): string {
  const turn = Math.sin((frame / 8) * 2 * Math.PI)
  return `<g transform="translate(0 ${6 - Math.abs(turn) * 2})">
    <g transform="translate(176 0) scale(-1 1)">${leg(88, -4)}</g>${leg(112, -4)}${arm(66, 24)}${body(0, 4 + 3 * Math.abs(turn))}${arm(134, 205 + 22 * turn, BRIGHT)}
  </g>`
}

const pictures = Array.from({ length: 16 }, (_, frame) => {
  const drawing = frame < 8 ? step(frame) : wave(frame - 8)
  return `<svg width="${SIDE}" height="${SIDE}" viewBox="0 0 200 200">${drawing}</svg>`
})
const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage({ viewport: { width: 4 * SIDE, height: 4 * SIDE } })
await page.setContent(
  `<body style="display:grid;grid-template-columns:repeat(4,${SIDE}px);margin:0">${pictures.join('')}`,
)
const shot = await page.screenshot({ type: 'png', omitBackground: true })
const dots = await page.evaluate(
  async (png) => {
    const picture = await createImageBitmap(await (await fetch(png)).blob())
    const canvas = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!
    canvas.drawImage(picture, 0, 0)
    return [...canvas.getImageData(0, 0, picture.width, picture.height).data]
  },
  `data:image/png;base64,${shot.toString('base64')}`,
)
await browser.close()
await writeFile(FILE, inFewColours(dots, 4 * SIDE))

/** A PNG with a palette: a quarter of the weight, and flat colours lose nothing. */
function inFewColours(dots: number[], side: number): Buffer {
  const colours = Array.from({ length: side * side }, (_, dot) => dots.slice(4 * dot, 4 * dot + 4))
  const keyOf = ([red, green, blue, alpha]: number[]) =>
    alpha! < 8
      ? '0,0,0,0'
      : [red, green, blue, alpha].map((part) => Math.min(255, Math.round(part! / 8) * 8)).join()
  const counts = new Map<string, number>()
  for (const colour of colours) counts.set(keyOf(colour), (counts.get(keyOf(colour)) ?? 0) + 1)
  const palette = [...counts].sort((a, b) => b[1] - a[1]).slice(0, 256)
  const parts = palette.map(([key]) => key.split(',').map(Number))
  const places = new Map(palette.map(([key], place) => [key, place]))
  const nearest = (colour: number[]) => {
    const distances = parts.map((one) =>
      one.reduce((sum, part, place) => sum + (part - colour[place]!) ** 2, 0),
    )
    return distances.indexOf(Math.min(...distances))
  }
  const rows = Buffer.alloc(side * (side + 1))
  colours.forEach((colour, dot) => {
    const key = keyOf(colour)
    if (!places.has(key)) places.set(key, nearest(colour))
    rows[Math.floor(dot / side) * (side + 1) + 1 + (dot % side)] = places.get(key)!
  })
  return pngOf(side, 8, parts, rows)
}
