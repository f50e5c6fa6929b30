/**
 * A town without a page, for tests of what the database and the services allow. Copy this:
 *
 *   let town: DatabaseTown
 *   beforeAll(async () => { town = await openTown() })
 *   afterAll(() => town.close())
 *
 *   it('lets a member post', async () => {
 *     const ada = await town.as(await town.member({ firstName: 'Ada' }))
 *     const { error } = await ada.from('threads').insert({ title: 'Hello', body: 'All well?', category: 'discussion' })
 *     expect(error).toBeNull()
 *   })
 *
 * `town.visitor` is nobody in particular, `town.service` has the rights of a server function, and `town.sql` all.
 */
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { WebSocket } from 'ws'
import { startTown, type Town, type TownOptions } from '../../platform/index.ts'
import { type Member, makeMember, type Person } from './members.ts'

export interface DatabaseTown extends Town {
  visitor: SupabaseClient
  service: SupabaseClient
  member(person?: Person): Promise<Member>
  /** A client in which this member is signed in. */
  as(member: Member): Promise<SupabaseClient>
}

export async function openTown(options: TownOptions = {}): Promise<DatabaseTown> {
  const town = await startTown({ rateLimits: false, ...options })
  const client = (key: string) =>
    createClient(town.backendUrl, key, {
      auth: { autoRefreshToken: false, persistSession: false, detectSessionInUrl: false },
      realtime: { transport: WebSocket as never },
    })

  return {
    ...town,
    visitor: client(town.anonKey),
    service: client(town.serviceKey),
    member: (person) => makeMember(town, person),
    async as(member) {
      const own = client(town.anonKey)
      const { error } = await own.auth.setSession(await member.signIn())
      if (error) throw error
      return own
    },
  }
}
