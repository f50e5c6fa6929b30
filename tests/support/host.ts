import { cpSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import type { Town } from '../../platform/index.ts'
import { freePort } from '../../platform/testing/postgres.ts'

const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
}

/**
 * A host that serves files from a folder, as most do, with this town behind them. Where a file is missing, it says so or
 * answers with the page.
 */
export async function openHost(town: Town, missing: 404 | 'the page') {
  const folder = mkdtempSync(join(tmpdir(), 'host-'))
  const { headers } = await fetch(town.siteUrl)
  const config = await (await fetch(`${town.siteUrl}/config.js`)).text()
  const port = await freePort()

  const server = createServer(({ url = '/' }, response) => {
    const path = url.replace(/[?#].*/, '').replace(/\/$/, '/index.html')
    const isThere = existsSync(join(folder, path))
    if (!isThere && missing === 404) return void response.writeHead(404).end()
    const file = isThere ? path : '/index.html'
    response.setHeader('content-security-policy', headers.get('content-security-policy')!)
    response.setHeader(
      'cache-control',
      path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
    )
    response.setHeader('content-type', TYPES[extname(file)] ?? 'application/octet-stream')
    response.end(file === '/config.js' ? config : readFileSync(join(folder, file)))
  })
  await new Promise<void>((done) => server.listen(port, '127.0.0.1', done))

  return {
    url: `http://127.0.0.1:${port}/`,
    /** Copies what matches; what was there stays. */
    put: (release: string, which = /./) =>
      cpSync(release, folder, { recursive: true, filter: (path) => path === release || which.test(path) }),
    loseCode: () => rmSync(join(folder, 'assets'), { recursive: true }),
    close() {
      server.closeAllConnections()
      server.close()
      rmSync(folder, { recursive: true })
    },
  }
}

/** The same page as another release: every piece of its code has a new name. */
export function nextRelease(built: string): string {
  const folder = mkdtempSync(join(tmpdir(), 'release-'))
  cpSync(built, folder, { recursive: true })
  const renamed = (text: string) =>
    text
      .replace(/-([\w-]{8})(?=\.(js|css)\b)/g, (_, hash) => `-${[...hash].reverse().join('')}`)
      .replace(/(?<=tavro-)[0-9a-f]{12}/, (version) => [...version].reverse().join(''))
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile() || !/\.(html|js|css)$/.test(entry.name)) continue
    const path = join(entry.parentPath, entry.name)
    const text = readFileSync(path, 'utf8')
    rmSync(path)
    writeFileSync(join(entry.parentPath, renamed(entry.name)), renamed(text))
  }
  return folder
}
