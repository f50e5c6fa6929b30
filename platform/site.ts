import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { readFile, rename, rm, writeFile } from 'node:fs/promises'
import type { RequestListener, Server, ServerResponse } from 'node:http'
import { basename, dirname, extname, join, relative, resolve, sep } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import { isRunning } from './database/folder.ts'

/** The address and key by which the page finds its backend. */
interface Backend extends Services {
  anonKey: string
  /** Public half of the key pair for web pushes. */
  pushKey?: string
}

/** What the page talks to. */
export interface Services {
  backendUrl: string
  /** Where calls and classes lie, unless it is the backend itself. */
  roomUrl?: string
  /** Where large files go, unless it is the backend itself. */
  storageUrl?: string
  /** Where videos play that lie elsewhere, unless it is the usual place. */
  playerUrl?: string
}

const root = resolve(import.meta.dirname, '..')

/** Answers with the built page. It is small, so it is kept whole in memory: a new build disturbs no running town. */
export function builtSite(folder: string, backend: Backend): RequestListener {
  const files = load(folder)
  const headers = securityHeaders(backend)

  return (request, response) => {
    for (const [name, value] of Object.entries(headers)) response.setHeader(name, value)
    const path = pathOf(request.url)
    if (path === '/config.js') return sendConfig(response, backend)

    const file = files.get(path) ?? files.get(`${path.replace(/\/$/, '')}/index.html`)
    if (!file) {
      const body = files.get('/404.html')?.bytes ?? 'There is no such page.\n'
      response.writeHead(404, { 'content-type': types['.html'] }).end(body)
      return
    }
    response.setHeader('cache-control', path.startsWith('/assets/') ? forever : 'no-cache')
    response.setHeader('etag', file.etag)
    if (request.headers['if-none-match'] === file.etag) {
      response.writeHead(304).end()
      return
    }
    const encoding = encodings.find(
      (name) =>
        file.packed[name] && new RegExp(`\\b${name}\\b`).test(`${request.headers['accept-encoding']}`),
    )
    const body = encoding ? file.packed[encoding]! : file.bytes
    if (encoding) response.setHeader('content-encoding', encoding)
    response.setHeader('vary', 'accept-encoding')
    response.writeHead(200, { 'content-type': file.type, 'content-length': body.length })
    response.end(request.method === 'HEAD' ? undefined : body)
  }
}

/** Answers straight from the sources and reloads open pages when one is saved. */
export async function livingSite(server: Server, backend: Backend) {
  const { createServer } = await import('vite')
  const vite = await createServer({
    configFile: join(root, 'vite.config.ts'),
    appType: 'mpa',
    server: { middlewareMode: true, ws: { server } },
  })
  const headers = securityHeaders(backend, 'unbuilt')
  const listener: RequestListener = (request, response) => {
    for (const [name, value] of Object.entries(headers)) response.setHeader(name, value)
    if (pathOf(request.url) === '/config.js') return sendConfig(response, backend)
    vite.middlewares(request, response)
  }
  return { listener, close: () => vite.close() }
}

/** Builds the page unless the folder already holds it as the sources are now. Tests do without its compressed forms. */
export async function buildSite(folder = join(root, 'dist'), { packed = true } = {}) {
  const built = join(folder, 'index.html')
  const sources = ['site', 'src', 'scripts', 'vite.config.ts', 'package-lock.json'].map((name) =>
    join(root, name),
  )
  if (existsSync(built) && sources.every((source) => lastChange(source) < statSync(built).mtimeMs))
    return folder

  await removeBrokenOff(folder)
  const { build } = await import('vite')
  // Built beside and moved into place, so that nobody ever meets half a page.
  const fresh = `${folder}.${process.pid}`
  const { NODE_ENV } = process.env
  await build({
    configFile: join(root, 'vite.config.ts'),
    logLevel: 'warn',
    build: { outDir: fresh, emptyOutDir: true },
  })
  // The build declares the whole process to be in production.
  if (NODE_ENV === undefined) delete process.env.NODE_ENV
  else process.env.NODE_ENV = NODE_ENV
  if (packed) await Promise.all(filesIn(fresh).map(pack))
  const old = `${fresh}.old`
  if (existsSync(folder)) await rename(folder, old)
  await rename(fresh, folder)
  await rm(old, { recursive: true, force: true })
  return folder
}

/** Takes away what earlier builds have left beside the folder. One that still runs keeps its own. */
export async function removeBrokenOff(folder: string): Promise<void> {
  const beside = dirname(folder)
  if (!existsSync(beside)) return
  for (const name of readdirSync(beside)) {
    const [, built, builder] = /^(.+)\.(\d+)(?:\.old)?$/.exec(name) ?? []
    const isAtWork = Number(builder) !== process.pid && isRunning(Number(builder))
    if (built === basename(folder) && !isAtWork)
      await rm(join(beside, name), { recursive: true, force: true })
  }
}

/**
 * The one place for what the page may load and talk to. Styles may stand in a `style` attribute, scripts nowhere
 * but in files; the unbuilt page also gets its styles from scripts.
 */
export function securityHeaders(
  {
    backendUrl,
    roomUrl = backendUrl,
    storageUrl = backendUrl,
    playerUrl = 'https://www.youtube-nocookie.com',
  }: Services,
  page: 'built' | 'unbuilt' = 'built',
): Record<string, string> {
  const services = [...new Set([backendUrl, roomUrl, storageUrl].map(everyWayTo))].join(' ')
  const captcha = 'https://challenges.cloudflare.com'
  const policy: Record<string, string> = {
    'default-src': "'none'",
    'script-src': `'self' ${captcha}`,
    'style-src-elem': page === 'built' ? "'self'" : "'self' 'unsafe-inline'",
    'style-src-attr': "'unsafe-inline'",
    'img-src': `'self' data: blob: ${backendUrl} https://i.ytimg.com`,
    // Members link to clips on any site.
    'media-src': `'self' data: blob: ${backendUrl} https:`,
    'font-src': "'self'",
    'connect-src': `'self' data: blob: ${services}`,
    'frame-src': `${new URL(playerUrl).origin} ${captcha}`,
    'worker-src': "'self' blob:",
    'manifest-src': "'self'",
    'form-action': "'self'",
    'base-uri': "'none'",
    'frame-ancestors': "'none'",
    'require-trusted-types-for': "'script'",
    'trusted-types': 'lit-html tavro',
  }
  return {
    'content-security-policy': Object.entries(policy)
      .map((rule) => rule.join(' '))
      .join('; '),
    'x-content-type-options': 'nosniff',
    'referrer-policy': 'strict-origin-when-cross-origin',
    'permissions-policy': 'camera=(self), microphone=(self), geolocation=(self), display-capture=(self)',
    'cross-origin-opener-policy': 'same-origin',
    // Who has come over https once never comes without it again.
    ...(backendUrl.startsWith('https:') && { 'strict-transport-security': 'max-age=31536000' }),
  }
}

interface SiteFile {
  bytes: Buffer
  packed: { br?: Buffer; gzip?: Buffer }
  type: string
  etag: string
}

const encodings = ['br', 'gzip'] as const
export const forever = 'public, max-age=31536000, immutable'

export const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.webmanifest': 'application/manifest+json; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.xml': 'application/xml; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.glb': 'model/gltf-binary',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.mp4': 'video/mp4',
}

function load(folder: string): Map<string, SiteFile> {
  const paths = filesIn(folder)
  const read = (path: string) => (existsSync(path) ? readFileSync(path) : undefined)
  return new Map(
    paths
      .filter((path) => !/\.(br|gz)$/.test(path))
      .map((path) => {
        const bytes = readFileSync(path)
        const file: SiteFile = {
          bytes,
          packed: { br: read(`${path}.br`), gzip: read(`${path}.gz`) },
          type: types[extname(path)] ?? 'application/octet-stream',
          etag: `W/"${createHash('sha256').update(bytes).digest('base64url').slice(0, 20)}"`,
        }
        return [`/${relative(folder, path).split(sep).join('/')}`, file]
      }),
  )
}

/** Writes the compressed forms of a text beside it, once for all visits. */
async function pack(path: string) {
  if (!/^(text|application|image\/svg)/.test(types[extname(path)] ?? '')) return
  const bytes = await readFile(path)
  // Beside a file that keeps its name, the server may still hold the packed form of the last release, and hand that out.
  if (bytes.length < 1024 && basename(dirname(path)) === 'assets') return
  const quality = { params: { [constants.BROTLI_PARAM_QUALITY]: 11 } }
  await Promise.all([
    promisify(brotliCompress)(bytes, quality).then((packed) => writeFile(`${path}.br`, packed)),
    promisify(gzip)(bytes, { level: 9 }).then((packed) => writeFile(`${path}.gz`, packed)),
  ])
}

/** The site's own settings, as a hosted page gets them, with this town's backend in their place. */
function sendConfig(response: ServerResponse, { backendUrl, anonKey, pushKey }: Backend) {
  const file = join(root, 'site/public/config.js')
  const settings = existsSync(file) ? readFileSync(file, 'utf8') : ''
  const here = JSON.stringify({
    supabaseUrl: backendUrl,
    storageUrl: '',
    playerUrl: '',
    supabaseAnonKey: anonKey,
    vapidPublicKey: pushKey,
  })
  response.writeHead(200, { 'content-type': types['.js'], 'cache-control': 'no-store' })
  response.end(`${settings}\nwindow.FORUM_CONFIG = Object.assign(window.FORUM_CONFIG || {}, ${here})\n`)
}

/** A service is asked over the web, and listened to over a socket. A room of LiveKit's cloud may lie on any of its hosts. */
function everyWayTo(address: string): string {
  const { host: named, protocol } = new URL(address)
  const host = named.replace(/^.+(?=\.livekit\.cloud$)/, '*')
  const safe = /^(https|wss):$/.test(protocol) ? 's' : ''
  return `http${safe}://${host} ws${safe}://${host}`
}

function pathOf(url = '/') {
  try {
    return decodeURIComponent(url.replace(/[?#].*$/s, ''))
  } catch {
    return '/%'
  }
}

function filesIn(folder: string): string[] {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name)
    return entry.isDirectory() ? filesIn(path) : [path]
  })
}

/** A folder's own time tells of files that were removed. */
function lastChange(path: string): number {
  if (!existsSync(path)) return 0
  const { mtimeMs } = statSync(path)
  if (!statSync(path).isDirectory()) return mtimeMs
  return Math.max(mtimeMs, ...readdirSync(path).map((name) => lastChange(join(path, name))))
}
