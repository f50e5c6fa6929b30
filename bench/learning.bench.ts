/*
 * Weighs what Learn's directory brings to a phone at a first and a second visit, then times its
 * search and weighs an open competition. All weights come from one shared line, whose take()
 * empties its list, so what came earlier must be discarded before a measurement starts. The second
 * page stays open and serves the last two measurements one after the other.
 */
import type { Page } from '@playwright/test'
import { makeMember } from '../tests/support/members.ts'
import { kilobytes } from './line.ts'
import { openPhones } from './phones.ts'
import type { Figure } from './run.ts'

/** What Learn with its directory of opportunities costs a phone, and what it costs to watch a competition. */
export async function measureLearning(): Promise<Figure[]> {
  const phones = await openPhones()
  const { town, line } = phones
  try {
    const member = await makeMember(town)
    const phone = await phones.phone(member)
    const openDirectory = async () => {
      const page = await phone.newPage()
      await page.goto(town.siteUrl)
      await line.quiet()
      // The weight starts at the tap on Learn. Without the quiet wait and this emptying, the
      // site's first load would count as the directory's.
      line.take()
      await page.evaluate(() => document.querySelector<HTMLElement>('[data-action="learn"]')!.click())
      await page.getByRole('tab', { name: 'Opportunities' }).click()
      await page.locator('#federalCount').waitFor()
      await line.quiet()
      return { page, weight: kilobytes(line.take()) }
    }
    const first = await openDirectory()
    await first.page.close()
    // The new page belongs to the same browser context as the first, so what that visit left in
    // cache or storage can serve it. Only what still travels is weighed.
    const next = await openDirectory()
    return [
      { what: 'Learn with its directory, at first', measured: first.weight, unit: 'KB', atMost: 50 },
      { what: 'the same at the next visit', measured: next.weight, unit: 'KB', atMost: 1 },
      {
        what: 'a key in the directory’s search, on a processor six times slower',
        measured: await keys(next.page),
        unit: 'ms',
        atMost: 50,
      },
      {
        what: 'a competition, watched for an hour',
        measured: await watching(next.page),
        unit: 'KB',
        atMost: 200,
      },
    ]
  } finally {
    await phones.close()
  }

  async function watching(page: Page): Promise<number> {
    const host = await makeMember(town)
    const [{ id }] = (await town.sql<{ id: string }>(
      `insert into app.arenas (id, kind, title, host_id, status) values (gen_random_uuid(), 'debate', 'Skills', $1, 'running')
       returning id`,
      [host.id],
    )) as [{ id: string }]
    // The site's own pages do not lead there yet.
    await page.evaluate((id) => Reflect.get(window.TavroCommunity, 'openArena')(id), id)
    await page.getByRole('heading', { name: 'Students & scores' }).waitFor()
    const minutes = Number(process.env.MINUTES ?? 3)
    line.take()
    await page.waitForTimeout(minutes * 60_000)
    // Scales the watched time up to an hour: 6 KB in 3 minutes give 6 * 60 / 3 = 120 KB.
    return (kilobytes(line.take()) * 60) / minutes
  }
}

/** The slowest of several. Each is tried thrice, and the quickest counts: what else the machine does is not the site's. */
async function keys(page: Page): Promise<number> {
  const browser = await page.context().newCDPSession(page)
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 6 })
  const times = await page.evaluate(async () => {
    // With all groups open, the results inside them take part in the layout that each key causes.
    for (const group of document.querySelectorAll<HTMLDetailsElement>('#federalResults details'))
      group.open = true
    const box = document.querySelector<HTMLInputElement>('#federalSearch')!
    const times: Record<string, number> = {}
    const typed = ['s', 'sc', 'scholar', 'loan', 'cocoa', 'what nobody wrote', '']
    for (const words of [...typed, ...typed, ...typed]) {
      // Starts each word in a new frame, so that work left over from the word before is less
      // likely to fall into its time.
      await new Promise(requestAnimationFrame)
      const start = performance.now()
      box.value = words
      box.dispatchEvent(new Event('input', { bubbles: true }))
      // With this question the browser lays the page out at once.
      document.body.getBoundingClientRect()
      times[words] = Math.min(times[words] ?? Number.POSITIVE_INFINITY, performance.now() - start)
    }
    return Object.values(times)
  })
  // The same page is watched next, so it gets its full speed back.
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 1 })
  return Math.max(...times)
}
