import type { AddressInfo } from 'node:net'
import { serve } from '@hono/node-server'
import { createClient } from '@supabase/supabase-js'
import { Hono } from 'hono'
import { WebSocket } from 'ws'
import { authService } from './auth/service.ts'
import { openDatabase } from './database.ts'
import type { Ground, Settings } from './ground.ts'
import { openOutbox } from './outbox.ts'
import { storageService } from './storage/service.ts'
import { callerOf, projectKeys } from './tokens.ts'

/** Sign-in, files and outbox on an empty database in memory, for tests of these services alone. */
export async function openTestTown(settings: Partial<Settings> = {}) {
  const jwtSecret = 'a secret of the tests alone, long enough'
  const database = await openDatabase({ dataDir: 'memory' })
  const app = new Hono()
  const server = await new Promise<ReturnType<typeof serve>>((ready) => {
    const opened = serve({ fetch: app.fetch, hostname: '127.0.0.1', port: 0 }, () => ready(opened))
  })
  const backendUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const ground: Ground = {
    database,
    settings: {
      backendUrl,
      siteUrl: 'http://localhost:3000',
      project: 'no such folder',
      dataDir: 'memory',
      jwtSecret,
      ...(await projectKeys(jwtSecret)),
      schemas: ['public'],
      visitorRole: 'anon',
      maxRows: 1000,
      rateLimits: false,
      ...settings,
    },
    caller: (token) => callerOf(jwtSecret, token),
  }
  const outbox = openOutbox(ground)
  app.route('/', outbox.service)
  app.route('/auth/v1', authService(ground, outbox))
  app.route('/storage/v1', storageService(ground))

  /** A browser of its own: it keeps its session to itself. */
  const browser = (key = ground.settings.anonKey) =>
    createClient(backendUrl, key, {
      auth: { autoRefreshToken: false, persistSession: false, detectSessionInUrl: false },
      realtime: { transport: WebSocket as never },
    })

  return {
    ground,
    outbox,
    backendUrl,
    browser,
    /** A browser in which this member has signed in with the code of the e-mail. */
    async signedIn(email: string) {
      const client = browser()
      await client.auth.signInWithOtp({ email })
      const [mail] = await outbox.mails()
      const token = mail!.text.match(/\b\d{6}\b/)![0]
      const { data, error } = await client.auth.verifyOtp({ email, token, type: 'email' })
      if (error) throw error
      return { client, session: data.session!, user: data.user! }
    },
    async close() {
      await new Promise((done) => {
        server.close(done)
        if ('closeAllConnections' in server) server.closeAllConnections()
      })
      await database.close()
    },
  }
}
