import type { Browser, BrowserContext, Page } from '@playwright/test'
import type { Town } from '../platform/index.ts'
import { makeMember } from '../tests/support/members.ts'
import { fillTown, memberId, postId } from './big-town.ts'
import { kilobytes, type Travelled } from './line.ts'
import { openPhones } from './phones.ts'
import type { Figure } from './run.ts'
import { hangPhotos } from './town-photos.ts'

/**
 * What the site costs a phone on a metered line, and how soon it answers, in a town's first year and in its tenth;
 * `YEARS=1` takes the first alone.
 */
export async function measureWeight(): Promise<Figure[]> {
  const figures: Figure[] = []
  for (const years of (process.env.YEARS ?? '1 10').split(' ').map(Number)) {
    const measured = await weigh(years)
    figures.push(...measured.map((figure) => ({ ...figure, what: `${figure.what}, after ${years} years` })))
  }
  return figures
}

async function weigh(years: number): Promise<Figure[]> {
  const phones = await openPhones({ withMedia: true })
  const { town, line, browser, phone } = phones

  /** All that travels for a page until it is quiet, its photos too. */
  async function cost(context: BrowserContext, address = '/'): Promise<number> {
    line.take()
    const page = await context.newPage()
    await page.goto(town.siteUrl + address)
    await line.quiet()
    const travelled = line.take()
    list(travelled)
    return kilobytes(travelled)
  }

  try {
    await town.ground.database.asService((query) => fillTown(query, years))
    await hangPhotos(town, browser)
    const figures: Figure[] = [
      { what: 'a visitor opens the home page', measured: await cost(await phone()), unit: 'KB', atMost: 250 },
      {
        what: 'a visitor opens a lively post by its link, with its photo',
        measured: await cost(await phone(), `/#post-${postId(1)}`),
        unit: 'KB',
        atMost: 300,
      },
    ]

    const member = await phone(await makeMember(town))
    await cost(member)
    for (const context of browser.contexts()) for (const page of context.pages()) await page.close()
    await someNews(town)
    figures.push({
      what: 'a member comes back on the same day',
      measured: await cost(member),
      unit: 'KB',
      atMost: 30,
    })

    const page = member.pages()[0]!
    const minutes = Number(process.env.MINUTES ?? 3)
    // A feature may bring its code a while after the opening, once.
    await page.waitForTimeout(60_000)
    line.take()
    await page.waitForTimeout(minutes * 60_000)
    const idle = line.take()
    list(idle)
    const questions = idle.filter(({ url }) => url !== 'change feed').length
    figures.push(
      {
        what: 'an idle page, for an hour',
        measured: (kilobytes(idle) * 60) / minutes,
        unit: 'KB',
        atMost: 100,
      },
      { what: 'its questions to the backend', measured: questions / minutes, unit: 'a minute', atMost: 2 },
    )
    figures.push(
      {
        what: 'first post on screen after its data, on a phone six times slower',
        measured: 6 * (await firstPost(browser, await phone(), town.siteUrl)),
        unit: 'ms',
        atMost: 500,
      },
      ...(await answers(page)),
    )
    return figures
  } finally {
    await phones.close()
  }
}

/** `DETAILS=1` tells what makes the weight. */
function list(travelled: Travelled[]): void {
  if (process.env.DETAILS) console.table(travelled.map(({ url, bytes }) => [url.slice(0, 110), bytes]))
}

/** What may have happened since the morning. */
async function someNews(town: Town): Promise<void> {
  const author = memberId(7)
  await town.sql(
    `insert into threads (author_id, title, body) select $1, 'Daily update', 'Rain at last ' || n from generate_series(1, 2) n`,
    [author],
  )
  await town.sql(
    `insert into replies (thread_id, author_id, body) select $1, $2, 'Yes ' || n from generate_series(1, 5) n`,
    [postId(1), author],
  )
}

interface Step {
  name: string
  /** When it began, and how long it ran, in microseconds; `tdur` counts the thread's own time alone. */
  ts: number
  tdur?: number
  pid: number
  tid: number
  args: { data?: { url?: string; requestId?: string } }
}

/** How long the page's thread works from the arrival of the first posts until one is on the screen. */
async function firstPost(browser: Browser, visitor: BrowserContext, url: string): Promise<number> {
  const page = await visitor.newPage()
  // Looks before each frame. The message comes right after the frame that paints the first post.
  await page.addInitScript(`
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => { performance.mark('first post'); window.hasPost = true }
    requestAnimationFrame(function look() {
      if (document.querySelector('[data-feed-post]')) port2.postMessage(0)
      else requestAnimationFrame(look)
    })`)
  const timeline = 'disabled-by-default-devtools.timeline'
  await browser.startTracing(page, { categories: ['devtools.timeline', 'blink.user_timing', timeline] })
  await page.goto(url, { waitUntil: 'commit' })
  await page.waitForFunction(() => 'hasPost' in window)
  const { traceEvents: steps }: { traceEvents: Step[] } = JSON.parse(`${await browser.stopTracing()}`)
  await visitor.close()

  const shown = steps.find(({ name }) => name === 'first post')!
  const asked = steps.findLast(
    ({ name, args }) => name === 'ResourceSendRequest' && args.data?.url?.includes('tav_board'),
  )!
  const here = steps.find(
    ({ name, args }) => name === 'ResourceFinish' && args.data?.requestId === asked.args.data!.requestId,
  )!
  return steps
    .filter(({ name, pid, tid }) => name === 'RunTask' && pid === shown.pid && tid === shown.tid)
    .filter(({ ts }) => ts >= here.ts && ts < shown.ts)
    .reduce((sum, { tdur = 0 }) => sum + tdur / 1000, 0)
}

/**
 * From a tap or a key to its answer on the screen: the slowest of several. Each is tried thrice, and the quickest counts:
 * what else the machine does is not the site's.
 */
async function answers(page: Page): Promise<Figure[]> {
  await page.goto(`${new URL(page.url()).origin}/#posts`)
  await page.waitForSelector('#threadList [data-feed-post]')
  const sorts: Record<string, number> = {}
  const tabs = ['top', 'unanswered', 'archive', 'latest']
  for (const sort of [...tabs, ...tabs, ...tabs]) {
    sorts[sort] = Math.min(
      sorts[sort] ?? Number.POSITIVE_INFINITY,
      await page.evaluate(async (sort) => {
        const start = performance.now()
        document.querySelector<HTMLElement>(`[data-sort="${sort}"]`)!.click()
        do await new Promise(requestAnimationFrame)
        while (!document.querySelector('#threadList [data-feed-post]'))
        return performance.now() - start
      }, sort),
    )
  }
  const keys = await page.evaluate(async () => {
    window.TavroSearch!.open()
    const box = document.querySelector<HTMLInputElement>('#ssInput')!
    const list = document.querySelector('#ssList')!
    const times: Record<string, number> = {}
    const typed = ['m', 'ma', 'mar', 'market', 'market r', 'market road', 'what nobody wrote']
    for (const words of [...typed, ...typed, ...typed]) {
      const start = performance.now()
      // A quick answer comes within one frame: who only looked once a frame would wait for ever.
      const answer = new Promise<void>((done) => {
        const watch = new MutationObserver(() => {
          if (list.ariaBusy === 'true') return
          watch.disconnect()
          done()
        })
        watch.observe(list, { attributeFilter: ['aria-busy'] })
      })
      box.value = words
      box.dispatchEvent(new Event('input', { bubbles: true }))
      await answer
      await new Promise(requestAnimationFrame)
      times[words] = Math.min(times[words] ?? Number.POSITIVE_INFINITY, performance.now() - start)
    }
    return Object.values(times)
  })
  return [
    {
      what: 'all posts sorted another way',
      measured: Math.max(...Object.values(sorts)),
      unit: 'ms',
      atMost: 300,
    },
    { what: 'a key in the search', measured: Math.max(...keys), unit: 'ms', atMost: 300 },
  ]
}
