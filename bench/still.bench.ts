import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { type Browser, type BrowserContext, chromium, devices } from '@playwright/test'
import { startTown, type Town } from '../platform/index.ts'
import { buildSite } from '../platform/site.ts'
import { findChromium } from '../scripts/browser.ts'
import type { About } from '../src/core/features/feature.ts'
import { makeMember, type Person } from '../tests/support/members.ts'
import { slowDown } from './phones.ts'
import type { Figure } from './run.ts'

/** The line of a member on the hill: 150 ms, 200 KB a second. */
const SLOW = { latency: 150, downloadThroughput: 200_000, uploadThroughput: 50_000 }
const WIDTHS = { phone: { width: 390, height: 844 }, desk: { width: 1440, height: 900 } }

/**
 * How far a page moves by itself while it opens on a slow line: the sum of all `layout-shift`, in every place, at the
 * first visit and at the next; the lists also for a visitor, for a newcomer without a profile, and in a town that has
 * nothing yet. `PLACES='#posts #challenge'` takes those alone, `DETAILS=1` tells what moved.
 */
export async function measureStillness(): Promise<Figure[]> {
  const site = await buildSite()
  const town = await startTown({ rateLimits: false, demo: true, site })
  const newTown = await startTown({ rateLimits: false, site })
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--disable-quic'] })
  try {
    const chosen = process.env.PLACES?.split(' ')
    const lists = chosen?.filter((address) => LISTS.has(address)) ?? [...LISTS]
    const newcomer = { registered: false }
    const visits = [
      ...(await visitsOf('member', town, chosen ?? (await everyPlace(town)), {})),
      ...(await visitsOf('visitor', town, lists)),
      ...(await visitsOf('newcomer', town, lists, newcomer)),
      ...(await visitsOf('visitor of a new town', newTown, lists)),
      ...(await visitsOf('first member of a new town', newTown, lists, {})),
      ...(await visitsOf('newcomer to a new town', newTown, lists, newcomer)),
    ]
    const figures: Figure[] = []
    // A few at a time: each page mostly waits for its line.
    const next = async (): Promise<void> => {
      const visit = visits.shift()
      if (!visit) return
      figures.push(...(await measure(browser, visit)))
      await next()
    }
    await Promise.all([next(), next(), next()])
    return figures.sort((a, b) => b.measured - a.measured)
  } finally {
    await browser.close()
    await town.close()
    await newTown.close()
  }
}

interface Visit {
  who: string
  town: Town
  address: string
  session?: string
}

/** Somebody opens each of these places; without a person it is a visitor. */
async function visitsOf(who: string, town: Town, addresses: string[], person?: Person): Promise<Visit[]> {
  const session = person && JSON.stringify(await (await makeMember(town, person)).signIn())
  return addresses.map((address) => ({ who, town, address, session }))
}

async function measure(browser: Browser, { who, town, address, session }: Visit): Promise<Figure[]> {
  const figures: Figure[] = []
  for (const [device, viewport] of Object.entries(WIDTHS)) {
    const context = await browser.newContext(
      device === 'phone' ? { ...devices['Pixel 5'], viewport } : { viewport },
    )
    if (session)
      await context.addInitScript(`localStorage['sb-127-auth-token'] ??= ${JSON.stringify(session)}`)
    await context.addInitScript(WATCH)
    const isNamed = WITHOUT_ADDRESS.includes(address)
    if (isNamed) await context.addInitScript(comeBack(address))
    for (const visit of ['first visit', 'again']) {
      figures.push({
        what: `${address || 'home'}, ${who}, ${device}, ${visit}`,
        measured: 1000 * (await shifts(context, `${town.siteUrl}/${isNamed ? '' : address}`)),
        unit: 'thousandths of the screen',
        atMost: LISTS.has(address) ? 50 : 100,
      })
    }
    await context.close()
  }
  return figures
}

const LISTS = new Set(['', '#posts', '#daily-update', 'shoutouts', 'challenges'])

/** These open by their names, as for a phone that loads the page anew. */
const WITHOUT_ADDRESS = ['shoutouts', 'challenges', 'family', 'chat', 'games']
const comeBack = (place: string) => `
  sessionStorage.setItem('tavro-last-place', '${place}')
  Object.defineProperty(PerformanceNavigationTiming.prototype, 'type', { get: () => 'reload' })`

/** Every place that a member can enter, a post and an event. */
async function everyPlace(town: Town): Promise<string[]> {
  const source = join(import.meta.dirname, '../src')
  const files = readdirSync(source, { recursive: true, encoding: 'utf8' }).filter((name) =>
    name.endsWith('about.ts'),
  )
  const abouts: About[] = await Promise.all(
    files.map(async (name) => (await import(join(source, name))).default),
  )
  const places = abouts.flatMap(({ places = {} }) => Object.values(places))
  const addresses = places
    .filter(({ who = 'members', closed }) => !closed && (who === 'members' || who === 'everybody'))
    .flatMap(({ address }) => address ?? [])
  const [post] = await town.sql<{ id: string }>('select id from threads order by created_at desc limit 1')
  const [event] = await town.sql<{ id: string }>('select id from town_events limit 1')
  return [...new Set(['', ...addresses, ...WITHOUT_ADDRESS, `#post-${post!.id}`, `#event-${event!.id}`])]
}

interface Shift {
  value: number
  at: number
  moved: string[]
}

/** Runs in the page, before its own code. */
const WATCH = `
  window.shifts = []
  new PerformanceObserver((list) => {
    for (const { value, startTime, sources } of list.getEntries())
      window.shifts.push({
        value,
        at: Math.round(startTime),
        moved: sources.map(({ node, previousRect: was, currentRect: is }) => {
          const one = node?.tagName ? node : node?.parentElement
          return [one?.tagName, one?.id, one?.className, was.x, was.y, was.height, '→', is.x, is.y, is.height].join(' ')
        }),
      })
  }).observe({ type: 'layout-shift', buffered: true })`

async function shifts(context: BrowserContext, url: string): Promise<number> {
  const page = await context.newPage()
  await slowDown(page, SLOW)
  await page.goto(url, { waitUntil: 'commit' })
  await page.waitForFunction(() => window.TavroCommunity)
  // A long list goes on loading only for who reads on.
  const isHere = () => !document.querySelector('.main > :not([hidden]) .loading')
  await page.waitForFunction(isHere, undefined, { timeout: 10_000 }).catch(() => {})
  await page.waitForLoadState('networkidle')
  await page.waitForTimeout(4000)
  const all = await page.evaluate<Shift[]>('window.shifts')
  if (process.env.DETAILS) {
    console.log(`\n${url} ${page.viewportSize()!.width}`)
    for (const { value, at, moved } of all) console.log(value.toFixed(3), at, moved.join('\n           '))
  }
  await page.close()
  return all.reduce((sum, { value }) => sum + value, 0)
}
