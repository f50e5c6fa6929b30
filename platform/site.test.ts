/*
 * Starts a real HTTP server on a throwaway folder and asks it for pages as a browser would, then
 * checks status, headers and body. The tests that ask for pages share that one folder and server,
 * set up before the first test and taken down after the last. The closing test needs no server: it
 * lays out build folders of its own and looks at which remain.
 */
import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { createServer, request, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runInNewContext } from 'node:vm'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { builtSite, removeBrokenOff } from './site.ts'

const script = 'export const greeting = "Welcome"\n'
let folder: string
let server: Server

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'site-'))
  await mkdir(join(folder, 'site/assets'), { recursive: true })
  // Lies one level above the served folder, so a path that climbs out would have something real to
  // find.
  await writeFile(join(folder, 'secret.txt'), 'not for the page')
  await writeFile(join(folder, 'site/index.html'), '<title>Home</title>')
  await writeFile(join(folder, 'site/assets/a.js'), script)
  // Both packed forms must exist before `builtSite` is called, since it reads the folder once and
  // answers from memory.
  await writeFile(join(folder, 'site/assets/a.js.br'), brotliCompressSync(script))
  await writeFile(join(folder, 'site/assets/a.js.gz'), gzipSync(script))
  const backend = {
    backendUrl: 'http://127.0.0.1:54321',
    anonKey: 'the key',
    roomUrl: 'ws://127.0.0.1:7880',
  }
  // Port 0 lets the system pick a free one; `get` reads it back from the server.
  server = createServer(builtSite(join(folder, 'site'), backend)).listen(0, '127.0.0.1')
  await once(server, 'listening')
})
afterAll(async () => {
  server.close()
  await rm(folder, { recursive: true, force: true })
})

const get = (path: string, headers = {}) =>
  fetch(`http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`, { headers })

test.each([
  ['br, gzip', 'br'],
  ['gzip', 'gzip'],
  ['identity', null],
])('a browser that reads "%s" gets the script as %s', async (accepted, encoding) => {
  const answer = await get('/assets/a.js', { 'accept-encoding': accepted })
  expect(answer.headers.get('content-encoding')).toBe(encoding)
  // `fetch` unpacks the body itself, so the text is the same whichever form was sent.
  expect(await answer.text()).toBe(script)
  expect(answer.headers.get('cache-control')).toContain('immutable')
})

test('the page may talk to its services as they are reached', async () => {
  const policy = (await get('/')).headers.get('content-security-policy')
  // The room's pair stands last, right before the semicolon: storage falls back to the backend,
  // and its duplicate is dropped.
  expect(policy).toMatch(
    /connect-src [^;]* ws:\/\/127\.0\.0\.1:54321 http:\/\/127\.0\.0\.1:7880 ws:\/\/127\.0\.0\.1:7880;/,
  )
})

test('the page itself is asked for again each time, and sent only when it has changed', async () => {
  const first = await get('/')
  expect([await first.text(), first.headers.get('cache-control')]).toEqual([
    '<title>Home</title>',
    'no-cache',
  ])
  const again = await get('/', { 'if-none-match': first.headers.get('etag') })
  expect([again.status, await again.text()]).toEqual([304, ''])
})

// `/%` cannot be decoded, and the encoded dots and slashes become plain ones only after the
// address is split off.
test.each(['/../secret.txt', '/%2e%2e/secret.txt', '/assets/..%2f..%2fsecret.txt', '/%', '/nothing'])(
  '%s leads nowhere',
  async (path) => {
    // `fetch` would tidy the address first.
    const { port } = server.address() as AddressInfo
    const status = await new Promise((done) =>
      request({ host: '127.0.0.1', port, path }, (answer) => done(answer.resume().statusCode)).end(),
    )
    expect(status).toBe(404)
  },
)

test('the configuration keeps the settings of the hosted page and names this backend', async () => {
  const window: { FORUM_CONFIG?: Record<string, unknown> } = {}
  // The script changes the very object passed in as `window`. `payments` comes from the
  // repository's own `config.js`, not from the temporary folder.
  runInNewContext(await (await get('/config.js')).text(), { window })
  expect(window.FORUM_CONFIG).toMatchObject({
    supabaseUrl: 'http://127.0.0.1:54321',
    supabaseAnonKey: 'the key',
    payments: { currency: 'NGN' },
  })
})

test('a build takes away what broken-off ones have left, and nothing else', async () => {
  const beside = await mkdtemp(join(tmpdir(), 'built-'))
  // `spawnSync` returns once the child has exited, so this number belongs to a finished process.
  const ended = spawnSync(process.execPath, ['--version']).pid
  // Each stays for its own reason: no number, a builder still running, no digits, another folder's
  // name.
  const others = ['dist', `dist.${process.ppid}`, 'dist.notes', `other.${ended}`]
  for (const name of [...others, `dist.${ended}`, `dist.${ended}.old`]) {
    await mkdir(join(beside, name, 'assets'), { recursive: true })
  }
  await removeBrokenOff(join(beside, 'dist'))
  expect((await readdir(beside)).sort()).toEqual(others.sort())
  await rm(beside, { recursive: true })
})
