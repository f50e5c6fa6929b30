import { setTimeout as wait } from 'node:timers/promises'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { WebSocket } from 'ws'
import { startTown } from '../platform/index.ts'
import { signToken } from '../platform/tokens.ts'
import { settle } from '../src/ui/settle.ts'
import { fillTown, memberId } from './big-town.ts'
import type { Figure } from './run.ts'

const jwtSecret = 'a secret of the measurements alone'
const members = 50
const writes = 200

/** How long members wait for a write while fifty open pages hear of twenty writes a second. */
export async function measureNews(): Promise<Figure[]> {
  const town = await startTown({ rateLimits: false, jwtSecret })
  try {
    await town.ground.database.asService(fillTown)
    const pages = await Promise.all(
      Array.from({ length: members }, async (_, number) => {
        const id = memberId(number + 1)
        const token = await signToken(jwtSecret, { role: 'authenticated', sub: id, aal: 'aal1' }, 3600)
        return createClient(town.backendUrl, town.anonKey, {
          accessToken: async () => token,
          realtime: { transport: WebSocket as never },
        })
      }),
    )
    const posts = await town.sql<{ id: string }>(
      `select id from threads t where status = 'visible' and not exists (select from likes where thread_id = t.id)
       limit ${writes}`,
    )
    const last = posts.at(-1)!.id
    let informed = 0
    await Promise.all(pages.map((page) => listen(page, (post) => post === last && informed++)))

    const times: number[] = []
    await Promise.all(
      posts.map(async ({ id }, number) => {
        await wait(number * 50)
        const start = performance.now()
        const { error } = await pages[number % members]!.from('likes').insert({ thread_id: id })
        if (error) throw new Error(error.message)
        times.push(performance.now() - start)
      }),
    )
    const written = performance.now()
    while (informed < members) await wait(5)
    return [
      {
        what: 'a write, while fifty pages hear of twenty a second',
        measured: times.sort((a, b) => a - b)[times.length >> 1]!,
        unit: 'ms',
        atMost: 200,
      },
      {
        what: 'until all of them have heard of the last',
        measured: performance.now() - written,
        unit: 'ms',
        atMost: 3000,
      },
    ]
  } finally {
    await town.close()
  }
}

/** Listens as the home page does, and like it asks for new counts at most every 300 ms. */
async function listen(page: SupabaseClient, hear: (post: string) => void) {
  const liked = new Set<string>()
  const ask = settle(() => {
    void page.rpc('tav_like_counts', { p_posts: [...liked] }).then()
    liked.clear()
  }, 300)
  await page.realtime.setAuth()
  const channel = page.channel('forum')
  for (const table of ['threads', 'replies', 'likes', 'profiles']) {
    channel.on('postgres_changes', { event: '*', schema: 'public', table }, ({ new: row }) => {
      if (table !== 'likes' || !('thread_id' in row)) return
      hear(row.thread_id)
      liked.add(row.thread_id)
      ask()
    })
  }
  await new Promise<void>((joined) =>
    channel.on('system', {}, ({ status }) => status === 'ok' && joined()).subscribe(),
  )
}
