import { createClient } from '@supabase/supabase-js'
import { WebSocket } from 'ws'
import { startTown, type TownOptions } from './index.ts'

/** A backend with an empty database and without a project, for tests of the services alone. */
export async function openTestTown(options: TownOptions = {}) {
  const town = await startTown({ project: 'no such folder', rateLimits: false, ...options })

  /** A browser of its own: it keeps its session to itself. */
  const browser = () =>
    createClient(town.backendUrl, town.anonKey, {
      auth: { autoRefreshToken: false, persistSession: false, detectSessionInUrl: false },
      realtime: { transport: WebSocket as never },
    })

  /** A browser in which this member has signed in with the code of the e-mail. */
  async function signedIn(email: string) {
    const client = browser()
    await client.auth.signInWithOtp({ email })
    const [mail] = await town.outbox()
    const token = mail!.text.match(/\b\d{6}\b/)![0]
    const { data, error } = await client.auth.verifyOtp({ email, token, type: 'email' })
    if (error) throw error
    return { client, session: data.session!, user: data.user! }
  }

  return { ...town, browser, signedIn }
}
