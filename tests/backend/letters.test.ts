import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { soon } from '../../platform/testing/soon.ts'
import { openTown, type Town } from './town.ts'

/** A mail service that takes so many letters a second, or refuses them all for the day. */
const service = { perSecond: 5, quotaUsed: false, asked: 0 }
const delivered: { to: string; subject: string; html: string; headers: Record<string, string> }[] = []
let second = { at: 0, count: 0 }
const server = createServer(async (request, response) => {
  const letter = JSON.parse(Buffer.concat(await request.toArray()).toString())
  service.asked++
  const at = Math.floor(Date.now() / 1000)
  second = { at, count: second.at === at ? second.count + 1 : 1 }
  const name = service.quotaUsed
    ? 'daily_quota_exceeded'
    : second.count > service.perSecond && 'rate_limit_exceeded'
  if (!name) delivered.push(letter)
  response.writeHead(name ? 429 : 200).end(JSON.stringify(name ? { statusCode: 429, name } : { id: '1' }))
}).listen(0, '127.0.0.1')

let town: Town
beforeAll(async () => {
  if (!server.listening) await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  town = await openTown({ secrets: { MAIL_URL: `http://127.0.0.1:${port}` } })
})
afterAll(async () => {
  await town.close()
  server.close()
})

const queue = (count: number) =>
  town.sql(
    `select app.queue_mail(n || '@arkelo.test', 'Good morning', 'Hello') from generate_series(1, $1) n`,
    [count],
  )

/** What the timed job does at each full minute, when the last sender has ended. */
async function send() {
  const headers = { apikey: town.serviceKey }
  const answer = await fetch(`${town.backendUrl}/functions/v1/tavro-mail`, { method: 'POST', headers })
  return answer.json()
}

test('letters that come faster than the mail service takes them wait for it, and each arrives once', async () => {
  await Promise.all([queue(8), queue(8)])
  await soon(async () => {
    await send()
    expect(delivered).toHaveLength(16)
  })
  const open = 'select from app.mail_outbox where sent_at is null or attempts > 1'
  await soon(async () => expect(await town.sql(open)).toEqual([]))
  expect(delivered).toHaveLength(16)
  expect(service.asked).toBeLessThan(32)
})

test('when the share of the day is used up, letters wait for the next', async () => {
  Object.assign(service, { quotaUsed: true, asked: 0 })
  delivered.length = 0
  await queue(3)
  await soon(() => expect(service.asked).toBe(1))
  await soon(async () =>
    expect(await town.sql('select attempts from app.mail_outbox where error is not null')).toEqual([
      { attempts: 0 },
    ]),
  )
  expect([await send(), service.asked]).toEqual([{ sent: 0 }, 1])
  service.quotaUsed = false
  await town.sql('update app.mail_rest set until = now()')
  expect(await send()).toEqual({ sent: 3 })
})

test('a mail program stops letters by one tap, and a browser is led to the site', async () => {
  const { id, email } = await town.member()
  const mail = () => town.sql(`select app.mail_member($1, 'comments', 'A comment', 'Hello')`, [id])
  const mine = () => delivered.filter(({ to }) => to === email)
  await mail()
  await soon(() => expect(mine()).toHaveLength(1))
  const { headers } = mine()[0]!
  expect(headers).toMatchObject({
    'Auto-Submitted': 'auto-generated',
    'List-Unsubscribe-Post': 'List-Unsubscribe=One-Click',
  })
  const address = headers['List-Unsubscribe']!.slice(1, -1)
  const opened = await fetch(address, { redirect: 'manual' })
  expect(opened.headers.get('location')).toBe(`${town.siteUrl}/${new URL(address).search}`)
  const body = new URLSearchParams({ 'List-Unsubscribe': 'One-Click' })
  expect((await fetch(address, { method: 'POST', body })).status).toBe(200)
  await mail()
  expect(await town.sql('select from app.mail_outbox where recipient = $1', [email])).toHaveLength(1)
})
