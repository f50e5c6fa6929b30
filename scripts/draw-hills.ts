// Draws the hills above the town, the picture of the games page: npx tsx scripts/draw-hills.ts
// Four houses show four cuts of it, and the hill game takes its sky and its stone from it, so the middle is bare rock.
import { writeFile } from 'node:fs/promises'
import { chromium } from '@playwright/test'
import { seeded } from '../src/lib/random'
import { picture } from '../supabase/demo/picture'
import { findChromium } from './browser'

const [WIDTH, HEIGHT] = [1536, 1024]
const GROUND = 720
const random = seeded(12)
const between = (from: number, to: number) => from + random() * (to - from)

/** A granite dome: steep on the left, with the bowed lines in which the rock peels off. */
function dome(left: number, right: number, top: number, rock: string, seam: string) {
  const outline = (inset: number) => {
    const [from, to, height] = [left + inset, right - inset * 1.15, GROUND - top - inset * 1.1]
    const width = to - from
    const peak = from + width * 0.42
    const crown = GROUND - height
    return `M${from} ${GROUND + 30}C${from + width * 0.04} ${GROUND - height * 0.62} ${from + width * 0.17} ${crown} ${peak} ${crown}S${to - width * 0.12} ${crown + height * 0.26} ${to} ${GROUND + 30}`
  }
  const insets = [26, 62, 108, 164, 232].filter((inset) => inset * 2.6 < right - left)
  const seams = insets.map((inset, i) => `<path d="${outline(inset)}" stroke-width="${i % 2 ? 3 : 5}"/>`)
  return `<path d="${outline(0)}Z" fill="${rock}"/><g fill="none" stroke="${seam}" opacity=".75">${seams.join('')}</g>`
}

/** Rain has washed dark streaks down the rock. */
const streaks = (lines: string) =>
  `<path d="${lines}" fill="none" stroke="#6E665F" stroke-width="9" stroke-linecap="round" opacity=".8"/>`

function trees(y: number, size: number, greens: string[]) {
  let row = ''
  for (let x = -20; x < WIDTH + 40; x += size * 0.92) {
    const radius = between(size * 0.62, size * 0.95)
    const green = greens[Math.floor(random() * greens.length)]
    row += `<ellipse cx="${x.toFixed()}" cy="${(y + between(-10, 10)).toFixed()}" rx="${radius.toFixed()}" ry="${(radius * 0.85).toFixed()}" fill="${green}"/>`
  }
  return row
}

function palm(x: number, y: number, height: number) {
  const leaves = [-76, -48, -18, 18, 48, 76].map(
    (turn) => `<path d="M0 0C14 -26 44 -34 74 -14C46 -20 20 -12 0 0Z" transform="rotate(${turn - 50})"/>`,
  )
  return `<path d="M${x} ${y}q-8 -${height / 2} 4 -${height}" fill="none" stroke="#5B4632" stroke-width="9"/>
    <g fill="#1F5C3E" transform="translate(${x + 4} ${y - height}) scale(${height / 150})">${leaves.join('')}</g>`
}

function house(x: number, y: number, width: number, wall: string, roof: string) {
  const height = width * 0.44
  const eaves = width * 0.1
  const opening = (at: number, door: boolean) =>
    `M${x + width * at} ${y + height * 0.3}h${width * 0.16}v${height * (door ? 0.7 : 0.38)}h-${width * 0.16}Z`
  return `<path fill="${wall}" d="M${x} ${y}h${width}v${height}h-${width}Z"/>
    <path fill="${roof}" d="M${x - eaves} ${y + 6}l${width * 0.32} -${width * 0.3}h${width * 0.56}l${width * 0.32} ${width * 0.3}Z"/>
    <path fill="#F6B42C" d="${opening(0.14, false)}${opening(0.7, false)}"/><path fill="#2A3340" d="${opening(0.42, true)}"/>`
}

function row(y: number, width: number, from: number) {
  const [walls, roofs] = [
    ['#F3E6CC', '#EED9B4', '#EBD2A6'],
    ['#A5552F', '#8C4527', '#B3633A', '#7A3B22'],
  ]
  let houses = ''
  for (let x = from, i = Math.round(from + y); x < WIDTH + 20; x += width * between(1.38, 1.7), i++)
    houses += house(Math.round(x), Math.round(y + between(-8, 8)), width, walls[i % 3]!, roofs[i % 4]!)
  return houses
}

const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${WIDTH} ${HEIGHT}" width="${WIDTH}" height="${HEIGHT}">
  <path fill="#F9D99A" d="M0 0h${WIDTH}v${HEIGHT}H0Z"/>
  <path fill="#F6C673" d="M0 330q380 -46 768 0t768 0v700H0Z"/>
  <path fill="#F2B25A" d="M0 500q380 -40 768 0t768 0v560H0Z"/>
  <circle cx="1048" cy="250" r="92" fill="#FFF3D0"/>
  <g fill="none" stroke="#7A5A3A" stroke-width="5" stroke-linecap="round">
    <path d="M196 196q16 -16 30 0q14 -16 30 0M290 150q12 -12 23 0q11 -12 23 0M1250 150q14 -14 27 0q13 -14 27 0"/>
  </g>
  ${dome(-190, 250, 420, '#C6B198', '#AD967D')}
  ${dome(1180, 1720, 400, '#C6B198', '#AD967D')}
  ${dome(60, 480, 500, '#B9A48E', '#A08A74')}
  ${dome(350, 1090, 170, '#8F8780', '#7B736C')}
  ${streaks('M590 205c-24 110 -44 240 -66 400M690 180c10 130 14 270 26 440M820 250c44 90 80 220 108 350')}
  ${dome(880, 1310, 410, '#9F958B', '#877D73')}
  ${dome(1240, 1560, 520, '#A89D92', '#8F8479')}
  ${trees(730, 58, ['#2F6B46', '#3C7C50'])}
  <path fill="#17573A" d="M0 750h${WIDTH}v300H0Z"/>
  ${trees(762, 48, ['#17573A'])}
  ${palm(120, 800, 170)}${palm(1410, 800, 190)}${palm(1000, 790, 130)}
  ${row(800, 128, 24)}
  ${trees(880, 34, ['#17573A', '#1F6243'])}
  ${row(920, 176, -60)}
</svg>`

const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage()
await writeFile('src/games/pictures/hills-behind.webp', await picture(page, drawing, WIDTH, HEIGHT, 0.7))
await browser.close()
