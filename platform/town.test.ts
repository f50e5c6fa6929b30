import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliDecompressSync, gunzipSync } from 'node:zlib'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { startTown, type Town } from './index.ts'
import { startPostgres } from './testing/postgres.ts'
import { soon } from './testing/soon.ts'
import { signToken } from './tokens.ts'

const ada = '11111111-1111-4111-8111-111111111111'
const bola = '22222222-2222-4222-8222-222222222222'
const jwtSecret = 'a secret of the tests alone, long enough'

let town: Town
beforeAll(async () => {
  const project = join(import.meta.dirname, 'fixtures')
  town = await startTown({
    project,
    jwtSecret,
    oldKeys: true,
    secrets: { ECHO_SECRET: 'told to functions alone' },
  })
})
afterAll(() => town.close())

const pages: SupabaseClient[] = []
afterEach(async () => {
  for (const page of pages.splice(0)) await page.removeAllChannels()
  await town.sql('delete from notes')
  // The listeners of the next test hear nothing of it.
  await soon(async () => expect(await town.sql('select from realtime.changes')).toEqual([]))
})

const tokenOf = (sub: string, lifetime = 3600) =>
  signToken(jwtSecret, { role: 'authenticated', sub }, lifetime)

/** The page's own client, as a visitor or with a member's token. */
function pageOf(token?: string) {
  const page = createClient(town.backendUrl, town.anonKey, {
    accessToken: token ? async () => token : undefined,
    auth: { persistSession: false, autoRefreshToken: false },
    realtime: { transport: WebSocket as never },
  })
  pages.push(page)
  return page
}

/** Joins a channel and collects what it tells, in short: `INSERT 1 hello`. */
async function listen(page: SupabaseClient, tables = ['notes'], filter?: string) {
  const news: string[] = []
  await page.realtime.setAuth()
  const channel = page.channel('notes')
  for (const table of tables) {
    channel.on('postgres_changes', { event: '*', schema: 'public', table, filter }, (change) => {
      const row = change.eventType === 'DELETE' ? change.old : change.new
      news.push([change.eventType, ...Object.values(row)].filter((value) => value !== null).join(' '))
    })
  }
  let system = ''
  channel.on('system', {}, (message) => {
    system = message.status
  })
  await new Promise<void>((joined) => channel.subscribe((status) => status === 'SUBSCRIBED' && joined()))
  await soon(() => expect(system).not.toBe(''))
  return { news, channel, system }
}

describe('the change feed', () => {
  test('tells each listener of the rows and columns that they may read', async () => {
    const [visitor, writer, other] = await Promise.all([
      listen(pageOf()),
      listen(pageOf(await tokenOf(ada))),
      listen(pageOf(await tokenOf(bola))),
    ])
    const listeners = [visitor, writer, other]
    async function hear(change: string, ...news: string[][]) {
      for (const listener of listeners) listener.news.length = 0
      await town.sql(change)
      await soon(() => expect(listeners.map((listener) => listener.news)).toEqual(news))
    }

    const hello = ['INSERT 1 hello']
    await hear(`insert into notes values (1, null, 'hello', 'secret')`, hello, hello, hello)
    await hear(`insert into notes values (2, '${ada}', 'mine', 'secret')`, [], [`INSERT 2 ${ada} mine`], [])
    const gone = ['DELETE 2']
    await hear('delete from notes where id = 2', gone, gone, gone)
  })

  test('tells a listener of those rows alone that were asked for', async () => {
    const wanted = {
      'id=eq.9': [9],
      'id=neq.9': [10, 11],
      'id=lt.10': [9],
      'id=gte.10': [10, 11],
      'body=in.(a,"b,c")': [9, 10],
      'writer=neq.a': [],
    }
    const listeners = await Promise.all(
      Object.keys(wanted).map((filter) => listen(pageOf(), ['notes'], filter)),
    )
    const everything = await listen(pageOf())
    await town.sql(`insert into notes values (9, null, 'a'), (10, null, 'b,c'), (11, null, 'd')`)
    await soon(() => expect(everything.news).toHaveLength(3))
    const heard = () => listeners.map(({ news }) => news.map((one) => Number(one.split(' ')[1])))
    await soon(() => expect(heard()).toEqual(Object.values(wanted)))
  })

  test('asks the database once for all listeners of one kind', async () => {
    const listeners = await Promise.all(Array.from({ length: 5 }, () => listen(pageOf())))
    const asked = vi.spyOn(town.ground.database, 'asCaller')
    await town.sql(`insert into notes values (3, null, 'hello')`)
    await soon(() => expect(listeners.map(({ news }) => news.length)).toEqual([1, 1, 1, 1, 1]))
    expect(asked).toHaveBeenCalledTimes(1)
    asked.mockRestore()
  })

  test('keeps a channel silent when one of its tables is not published', async () => {
    const mixed = await listen(pageOf(), ['notes', 'quiet'])
    const sound = await listen(pageOf())
    expect([mixed.system, sound.system]).toEqual(['error', 'ok'])
    await town.sql(`insert into notes values (4, null, 'hello')`)
    await soon(() => expect(sound.news).toHaveLength(1))
    expect(mixed.news).toEqual([])
  })

  test('follows a member who signs in, and ends with the token', async () => {
    const page = pageOf()
    const { news, channel } = await listen(page)
    await page.realtime.setAuth(await tokenOf(ada))
    await soon(async () => {
      await town.sql(`insert into notes select coalesce(max(id), 9) + 1, '${ada}', 'for me' from notes`)
      expect(news.at(-1)).toMatch(/for me$/)
    })
    await page.realtime.setAuth(await tokenOf(ada, 1))
    await soon(() => expect(channel.state).toBe('closed'))
  })
})

describe('server functions', () => {
  test('answer with the rights of whoever calls', async () => {
    await town.sql(`insert into notes values (1, null, 'common'), (2, '${ada}', 'mine')`)
    const page = pageOf(await tokenOf(ada))
    const { data } = await page.functions.invoke('echo', { body: { say: 'hi' } })
    expect(data).toEqual({
      say: 'hi',
      pathname: '/echo',
      secret: 'told to functions alone',
      notes: [
        { id: 1, body: 'common' },
        { id: 2, body: 'mine' },
      ],
    })
    const refused = await page.functions.invoke('echo', { body: {} })
    expect(await refused.error.context.json()).toEqual({ error: 'Say something.' })
  })

  test.each([
    ['echo', undefined, 401],
    ['echo', 'Bearer nonsense', 401],
    ['open', undefined, 200],
    ['missing', undefined, 404],
    ['_shared', undefined, 404],
  ])('%s called with the token %s answers %i', async (name, authorization, status) => {
    const headers: Record<string, string> = authorization ? { authorization } : {}
    const answer = await fetch(`${town.backendUrl}/functions/v1/${name}`, { method: 'POST', headers })
    expect(answer.status).toBe(status)
  })

  test('tell nothing of their own faults', async () => {
    const told = vi.spyOn(console, 'error').mockImplementation(() => {})
    const { error } = await pageOf().functions.invoke('broken')
    expect([error.context.status, await error.context.text()]).toEqual([500, 'Internal Server Error'])
    expect(String(told.mock.lastCall)).toContain('a fault of the function')
    told.mockRestore()
  })
})

test('the database starts a function, which works with all rights and sends an e-mail', async () => {
  await town.sql(`insert into notes values (1, '${ada}', 'See ${town.siteUrl}/#road, it is open', 'waiting')`)
  await soon(async () => expect((await town.outbox())[0]?.text).toContain('it is open'))
  const page = await (await fetch(`${town.backendUrl}/outbox`)).text()
  expect(page).toContain(`href="${town.siteUrl}/#road"`)
  expect(await town.sql('select draft from notes')).toEqual([{ draft: 'sent' }])
  expect((await pageOf(await tokenOf(ada)).functions.invoke('sender')).error.context.status).toBe(403)
})

test('a timed job runs as if it were the given time, also from the shell', async () => {
  await town.runJob('note-time', new Date('2027-03-01T00:00:00Z'))
  expect(await town.sql('select at from ran')).toEqual([{ at: new Date('2027-03-01T00:00:00Z') }])
  await expect(town.runJob('nothing')).rejects.toThrow('There are: note-time.')

  const shell = (...words: string[]) =>
    promisify(execFile)(process.execPath, ['scripts/run.mjs', 'job', ...words], {
      env: { ...process.env, BACKEND_PORT: new URL(town.backendUrl).port },
    })
  expect((await shell()).stdout).toMatch(/^note-time +0 0 \* \* \* +select note_time/)
  await shell('note-time', '2027-04-01T01:00+01:00')
  expect(await town.sql('select at from ran offset 1')).toEqual([{ at: new Date('2027-04-01T00:00:00Z') }])
  await expect(shell('nothing')).rejects.toThrow('There is no timed job "nothing"')

  const fromElsewhere = { method: 'POST', headers: { 'content-type': 'text/plain' }, body: '{}' }
  expect((await fetch(`${town.backendUrl}/jobs/note-time`, fromElsewhere)).status).toBe(415)
})

test('requests of the database leave after the commit, and only then', async () => {
  const heard: string[] = []
  const receiver = createServer((request, response) => {
    request.on('data', (body) => heard.push(String(body)))
    response.end()
  }).listen(0, '127.0.0.1')
  await once(receiver, 'listening')
  const url = `http://127.0.0.1:${(receiver.address() as AddressInfo).port}`
  await expect(town.sql(`select net.http_post('${url}', '{"n": 1}'), 1 / 0`)).rejects.toThrow()
  await town.sql(`select net.http_post('${url}', '{"n": 2}')`)
  await soon(() => expect(heard.map((body) => JSON.parse(body))).toEqual([{ n: 2 }]))
  receiver.close()
})

test.each([
  ['gzip, deflate, br', 'br', brotliDecompressSync],
  ['gzip', 'gzip', gunzipSync],
  ['identity', undefined, (bytes: Buffer) => bytes],
])('rows travel packed for who reads "%s"', async (accepted, encoding, unpack) => {
  const note = 'The road is open again. '.repeat(100)
  await town.sql(`insert into notes values (1, null, $1)`, [note])
  const headers = { 'accept-encoding': accepted, apikey: town.anonKey }
  const [answer] = await once(
    request(`${town.backendUrl}/rest/v1/notes?select=body`, { headers }).end(),
    'response',
  )
  const bytes = Buffer.concat(await answer.toArray())
  expect([answer.headers['content-encoding'], answer.headers['content-range']]).toEqual([encoding, '0-0/*'])
  expect(JSON.parse(String(unpack(bytes)))).toEqual([{ body: note }])
})

test('while the database is away every service answers 503', async () => {
  const server = await startPostgres()
  const other = await startTown({ project: 'no such folder', databaseUrl: server.url })
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  await server.stop()
  const ask = (path: string, body?: object | string, type = 'application/json') =>
    fetch(other.backendUrl + path, {
      method: body ? 'POST' : 'GET',
      headers: { apikey: other.serviceKey, 'content-type': type },
      body: typeof body === 'object' ? JSON.stringify(body) : body,
    })
  const answers = await Promise.all([
    ask('/rest/v1/notes'),
    ask('/auth/v1/token?grant_type=refresh_token', { refresh_token: 'kept' }),
    ask('/storage/v1/object/public/photos/yam.jpg'),
    ask('/storage/v1/object/photos/yam.jpg', 'yam', 'image/jpeg'),
  ])
  expect(answers.map(({ status }) => status)).toEqual([503, 503, 503, 503])
  await other.close()
  told.mockRestore()
})

test('a taken port is named with its variable', async () => {
  const port = Number(new URL(town.siteUrl).port)
  await expect(startTown({ port })).rejects.toThrow(`Port ${port} is taken`)
})
