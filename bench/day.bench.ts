/*
 * Adds up the bytes that travel to one phone in three situations: a day of visits, a chat and an
 * hour at rest. The browser's traffic goes through one line, and `line.take()` marks where one
 * measurement ends and the next begins, so the parts must run one after another. Other people's
 * deeds are written straight into the database under their own ids and cost the phone just what
 * the page fetches or is told because of them.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { type BrowserContext, chromium, type Page } from '@playwright/test'
import { startTown, type Town } from '../platform/index.ts'
import { buildSite } from '../platform/site.ts'
import { startPostgres } from '../platform/testing/postgres.ts'
import { findChromium } from '../scripts/browser.ts'
import { signedIn } from '../tests/backend/town.ts'
import { type Member, makeMember } from '../tests/support/members.ts'
import { memberId, postId } from './big-town.ts'
import { kilobytes, openLine, type Travelled } from './line.ts'
import type { Figure } from './run.ts'
import { writeYears } from './years.ts'

const YEARS = Number(process.env.YEARS ?? 10)

/** What a member's phone pays for a day on the site, a talk of forty messages and an hour in which the page only lies open. */
export async function measureDay(): Promise<Figure[]> {
  const server = await startPostgres()
  const town = await startTown({ rateLimits: false, databaseUrl: server.url, site: await buildSite() })
  const line = await openLine()
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: ['--disable-quic'],
    proxy: line.proxy,
  })
  try {
    await writeYears(town, YEARS)
    // These phones exist in the database alone.
    await town.sql('delete from push_subscriptions where true')
    const [me, friend] = [await makeMember(town), await makeMember(town)]
    const phone = await browser.newContext({
      viewport: { width: 390, height: 844 },
      isMobile: true,
      hasTouch: true,
    })
    const session = JSON.stringify(await me.signIn())
    // This runs at each load of a page. A session that is already stored stays, because the page
    // may have renewed it since; writing the first one again would bring back an old token.
    await phone.addInitScript((saved) => {
      localStorage.getItem('sb-127-auth-token') ?? localStorage.setItem('sb-127-auth-token', saved)
    }, session)

    // The code of every place stays on the phone after the first visit.
    await spendDay(phone, town, line.quiet)
    // Drops the weight of the first day, so that the second, with the code already on the phone,
    // is counted alone.
    line.take()
    await spendDay(phone, town, line.quiet)
    const day = line.take()
    list(day)

    const talk = await measureTalk(phone, town, me, friend, line)
    const hour = await measureHour(phone, town, line)
    return [
      {
        what: 'a member’s day, without pictures',
        measured: kilobytes(day),
        unit: 'KB',
        atMost: 400,
      },
      { what: 'forty chat messages', measured: talk, unit: 'KB', atMost: 80 },
      {
        what: 'an hour at rest, in which the town writes 5 posts, 20 comments, 10 room messages and 200 likes',
        measured: hour,
        unit: 'KB',
        atMost: 100,
      },
    ].map((figure) => ({ ...figure, what: `${figure.what}, after ${YEARS} years` }))
  } finally {
    // The browser goes first and the database server last, because the town works on that server
    // until it is closed.
    await browser.close()
    line.close()
    await town.close()
    await server.stop()
  }
}

/** Three visits: what is new, a few posts with what was said about them, and a look around. */
async function spendDay(phone: BrowserContext, town: Town, quiet: (time?: number) => Promise<void>) {
  const visits = [
    ['/', '/#daily-update', `/#post-${postId(1)}`, `/#post-${postId(2)}`, '/#calendar'],
    ['/', '/#heritage', `/#post-${postId(3)}`, '/#buy-sell', '/#home-abroad'],
    ['/', `/#post-${postId(4)}`, `/#post-${postId(5)}`, '/#arkelo-talent', '/#live'],
  ]
  for (const places of visits) {
    const page = await phone.newPage()
    for (const place of places) {
      // Within a visit the addresses differ after the # alone, so the browser keeps the loaded
      // page and moves within it. A new visit opens a new page and loads it again.
      await page.goto(town.siteUrl + place)
      await quiet(1000)
      // Scrolling brings up what the page fetches when it comes into view.
      await page.mouse.wheel(0, 3000)
      await quiet(700)
    }
    await page.close()
  }
}

/**
 * Runs a statement as this member. Inserts such as the one into likes name no user, so who wrote
 * the row has to come from the caller.
 */
const as = (town: Town, member: string, statement: string, values: unknown[]) =>
  town.ground.database.asCaller(signedIn(member), (sql) => sql<{ id: string }>(statement, values))

type Line = Awaited<ReturnType<typeof openLine>>

async function measureTalk(phone: BrowserContext, town: Town, me: Member, friend: Member, line: Line) {
  // The friend has to accept before the two can talk, so each half of the agreement is made under
  // its own member.
  const [chat] = await as(town, me.id, `select tav_chat_direct_action('request', $1) as id`, [friend.id])
  await as(town, friend.id, `select tav_chat_direct_action('accept', thread => $1)`, [chat!.id])
  const page = await phone.newPage()
  await page.goto(`${town.siteUrl}/#tav-chat-direct-${chat!.id}`)
  const box = page.locator('#tavChatApp textarea')
  await box.waitFor()
  await line.quiet(1500)
  // Opening the chat is not part of the forty messages.
  line.take()
  // Twenty turns with one message from each side make forty. The pauses let a message arrive
  // before the next is sent; sent at once, several could share one answer and weigh less.
  for (let turn = 0; turn < 20; turn++) {
    await box.fill(`The rain has stopped in Soriba, and the ${turn + 1}. bus is on its way`)
    await page.getByRole('button', { name: 'Send message' }).click()
    await wait(1500)
    await as(town, friend.id, `select tav_chat_send('direct', $1, $2)`, [
      chat!.id,
      `Good, then we meet at the market at ${turn + 1} o’clock`,
    ])
    await wait(1500)
  }
  await line.quiet(1500)
  const travelled = line.take()
  list(travelled)
  await page.close()
  return kilobytes(travelled)
}

/** Three minutes at rest with their share of likes, twenty times; and once all that the hour brings beside them. */
async function measureHour(phone: BrowserContext, town: Town, line: Line): Promise<number> {
  const page: Page = await phone.newPage()
  await page.goto(town.siteUrl)
  await line.quiet()
  // A feature may bring its code a while after the opening, once.
  await wait(30_000)
  line.take()
  // Ten posts for ten likes: `newest[like]` needs all of them, and the replies below go round the
  // same list.
  const newest = await town.sql<{ id: string }>(
    `select id from threads where status = 'visible' order by created_at desc limit 10`,
  )
  // Ten likes at 18 seconds each fill the three minutes. Taken twenty times, that is an hour with
  // 200 likes.
  for (let like = 0; like < 10; like++) {
    await as(
      town,
      memberId(4000 + like),
      'insert into likes (thread_id) values ($1) on conflict do nothing',
      [newest[like]!.id],
    )
    await wait(18_000)
  }
  const resting = line.take()
  list(resting)

  // How often, what, and the one value for `$1`. With `n % 10` the 20 replies spread over the ten
  // posts, two for each.
  const others: [times: number, statement: string, value: (n: number) => unknown][] = [
    [5, `insert into threads (title, body) values ('Daily update', $1)`, (n) => `Rain at last, day ${n}`],
    [
      20,
      `insert into replies (thread_id, body) values ($1, 'Good morning to all')`,
      (n) => newest[n % 10]!.id,
    ],
    [
      10,
      `insert into chat_messages (room, body) select slug, $1 from chat_groups where kind = 'legend' order by slug limit 1`,
      (n) => `Who is at the market? ${n}`,
    ],
  ]
  // The writer of the room messages joins first. The room is chosen by the same order and limit as
  // in the statement above, so both mean the same one.
  await town.sql(
    `insert into chat_group_members (group_id, user_id)
     select (select id from chat_groups where kind = 'legend' order by slug limit 1), $1 on conflict do nothing`,
    [memberId(4050)],
  )
  for (const [times, statement, value] of others) {
    for (let n = 0; n < times; n++) {
      await as(town, memberId(4050), statement, [value(n)])
      await wait(2500)
    }
  }
  await line.quiet()
  const written = line.take()
  list(written)
  await page.close()
  // The quiet part stands for a twentieth of the hour, the rest happens once: 2 KB at rest and 30
  // KB written make 20 * 2 + 30 = 70 KB.
  return 20 * kilobytes(resting) + kilobytes(written)
}

/** `DETAILS=1` tells what makes the weight. */
function list(travelled: Travelled[]): void {
  if (!process.env.DETAILS) return
  const sums = new Map<string, [number, number]>()
  for (const { url, bytes } of travelled) {
    // Without host, query and hash, requests to the same path fall into one row: `/likes?a=1` and
    // `/likes?a=2` count as two times `/likes`.
    const name = url.replace(/^https?:\/\/[^/]+/, '').replace(/[?#].*$/, '')
    const [times, sum] = sums.get(name) ?? [0, 0]
    sums.set(name, [times + 1, sum + bytes])
  }
  // The heaviest 25 paths, by the sum of their bytes and not by how often they were asked.
  console.table([...sums].sort(([, [, a]], [, [, b]]) => b - a).slice(0, 25))
}
