import { randomBytes } from 'node:crypto'
import { createServer, type IncomingMessage, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join, resolve } from 'node:path'
import { getRequestListener } from '@hono/node-server'
import { readConfig } from './config.ts'
import { templateFor } from './database/template.ts'
import { openDatabase } from './database.ts'
import { storeDemoFiles } from './demo.ts'
import { backendDoor } from './door.ts'
import { secretsOf } from './functions/secrets.ts'
import type { Ground, Settings } from './ground.ts'
import { runJob, sendRequests } from './jobs.ts'
import { kept } from './kept.ts'
import { applyMigrations } from './migrations.ts'
import { type Mail, openOutbox } from './outbox.ts'
import { setUpProject } from './project.ts'
import { changeFeed } from './realtime/feed.ts'
import { ROOMS, roomServer } from './rooms/server.ts'
import { builtSite, livingSite } from './site.ts'
import { callerOf, oldProjectKeys, projectKeys } from './tokens.ts'

export interface TownOptions {
  /** 0 takes any free port. */
  port?: number
  backendPort?: number
  /** Folder of the kept data, or `memory`. */
  dataDir?: string
  /** A PostgreSQL server to use in place of the embedded one. */
  databaseUrl?: string
  /** Fills a new town with demo members and posts. */
  demo?: boolean
  /** Folder with `config.toml`, `migrations/`, `functions/`, `templates/` and `seed.sql`. */
  project?: string
  schemas?: string[]
  visitorRole?: string
  maxRows?: number
  /** Signs every token. Without one the town makes its own and keeps it with its data. */
  jwtSecret?: string
  rateLimits?: boolean
  /** Gives the town the keys of an older project. */
  oldKeys?: boolean
  /** Folder of the built page, `sources` for the page as it is being written, or nothing for a backend alone. */
  site?: string
  /** Secrets of the server functions, beside those in `functions/.env`. */
  secrets?: Record<string, string>
}

export interface Town {
  siteUrl: string
  backendUrl: string
  anonKey: string
  serviceKey: string
  ground: Ground
  /** One statement with all rights. */
  sql<Row = Record<string, unknown>>(text: string, values?: unknown[]): Promise<Row[]>
  /** The e-mails sent so far, newest first. */
  outbox(): Promise<Mail[]>
  /** Runs a timed job of `cron.schedule`, as if it were the given time. */
  runJob(name: string, now?: Date): Promise<void>
  /** Breaks the line of everybody who is in a call or a class, as a hole in the network does. */
  breakRoomLines(): void
  close(): Promise<void>
}

/** Serves the site and everything that the hosted services do for it, on this machine only. */
export async function startTown(options: TownOptions = {}): Promise<Town> {
  if (process.env.NODE_ENV === 'production') {
    throw new Error('This server is for development and tests. It does not run with NODE_ENV=production.')
  }
  const project = resolve(options.project ?? join(import.meta.dirname, '../supabase'))
  const dataDir = options.dataDir ?? 'memory'
  const closing: (() => unknown)[] = []
  // The last to come is the first to go: no request may find the database closed.
  const close = async () => {
    for (const step of closing.splice(0).reverse()) await step()
  }

  try {
    // The ports come first, so that a taken one is told before the database is touched.
    const backend = await openPort(options.backendPort ?? 0, 'BACKEND_PORT')
    closing.push(backend.close)
    const site = await openPort(options.port ?? 0, 'PORT')
    closing.push(site.close)

    const { databaseUrl } = options
    const template = dataDir === 'memory' && !databaseUrl ? await templateFor(project) : undefined
    const database = await openDatabase({
      dataDir,
      databaseUrl,
      template: template?.copy,
    })
    closing.unshift(() => database.close())

    // Members stay signed in when the town starts again.
    const jwtSecret =
      options.jwtSecret ?? (await kept(dataDir, 'token-secret', () => randomBytes(32).toString('base64url')))
    const visitorRole = options.visitorRole ?? 'anon'
    const place = { backendUrl: backend.url, project, dataDir }
    const settings: Settings = {
      ...place,
      siteUrl: site.url,
      jwtSecret,
      secrets: await secretsOf(place, options.secrets),
      ...(options.oldKeys ? await oldProjectKeys(jwtSecret, visitorRole) : projectKeys(jwtSecret)),
      oldKeys: options.oldKeys ?? false,
      schemas: options.schemas ?? ['public'],
      visitorRole,
      maxRows: options.maxRows ?? readConfig(project).api?.max_rows ?? 1000,
      rateLimits: options.rateLimits ?? true,
    }
    await applyMigrations(database, project)
    await template?.keep(database)
    if (options.demo) await applyMigrations(database, project, { seed: true })
    const ground: Ground = {
      database,
      settings,
      caller: (token) => callerOf(jwtSecret, token, visitorRole),
    }
    await setUpProject(ground)
    if (options.demo) await storeDemoFiles(ground)

    const outbox = openOutbox(ground)
    const feed = changeFeed(ground)
    closing.push(feed.close)
    closing.push(sendRequests(database))
    const rooms = roomServer(ground)
    closing.push(rooms.close)
    backend.server.on('upgrade', (request, socket, head) =>
      (request.url?.startsWith(ROOMS) ? rooms : feed).accept(request, socket, head),
    )
    const listener = getRequestListener(backendDoor(ground, outbox, rooms.service).fetch)
    backend.answer((request, response) => listener(fromItsAddress(request), response))

    const keys = { backendUrl: backend.url, anonKey: settings.anonKey }
    const known = {
      ...keys,
      pushKey: settings.secrets.VAPID_PUBLIC_KEY,
      roomUrl: settings.secrets.LIVEKIT_URL,
    }
    if (options.site === 'sources') {
      const living = await livingSite(site.server, known)
      closing.push(living.close)
      site.answer(living.listener)
    } else if (options.site) {
      site.answer(builtSite(options.site, known))
    }

    return {
      siteUrl: site.url,
      ...keys,
      serviceKey: settings.serviceKey,
      ground,
      sql: (text, values) => database.asService((query) => query(text, values)),
      outbox: () => outbox.mails(),
      runJob: (name, now) => runJob(database, name, now),
      breakRoomLines: rooms.breakLines,
      close,
    }
  } catch (error) {
    await close()
    throw error
  }
}

/** Says where a request comes from. The hosted service writes this header too, whatever the caller put there. */
function fromItsAddress(request: IncomingMessage): IncomingMessage {
  const { rawHeaders, socket } = request
  const isOther = (_: string, at: number) => rawHeaders[at - (at % 2)]!.toLowerCase() !== 'cf-connecting-ip'
  request.rawHeaders = [...rawHeaders.filter(isOther), 'cf-connecting-ip', socket.remoteAddress ?? '']
  return request
}

/** Listens at once, so that a taken port is told before anything else happens; requests wait for `answer`. */
async function openPort(port: number, variable: string) {
  let answer: (listener: RequestListener) => void = () => {}
  const ready = new Promise<RequestListener>((resolve) => {
    answer = resolve
  })
  const server = createServer(async (request, response) => (await ready)(request, response))
  // After the usual five seconds a busy machine would close a connection just as its next request is on the way.
  server.keepAliveTimeout = 60_000
  await new Promise<void>((done, fail) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      const taken = `Port ${port} is taken by another program. Stop it, or choose another port with ${variable}.`
      fail(error.code === 'EADDRINUSE' ? new Error(taken) : error)
    })
    server.listen(port, '127.0.0.1', done)
  })
  /** Requests under way may end; whatever still hangs on after a second may not. */
  const close = async () => {
    const impatience = setTimeout(() => server.closeAllConnections(), 1000)
    await new Promise((done) => server.close(done))
    clearTimeout(impatience)
  }
  return {
    server: server as Server,
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    answer,
    close,
  }
}
