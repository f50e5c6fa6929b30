/*
 * Opens many signed-in pages on one filled town, lets them listen for changes, and writes twenty
 * things a second through those same clients. Each written text carries a unique number, which
 * ties the news that a page hears to the moment of writing. All pages must have joined before the
 * writing begins, or news would be missed and the share heard would drop. The figures are the
 * middle time of a like, the middle delay of news, and that share.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { WebSocket } from 'ws'
import { startTown } from '../platform/index.ts'
import { startPostgres } from '../platform/testing/postgres.ts'
import { signToken } from '../platform/tokens.ts'
import { fillTown, memberId, postId } from './big-town.ts'
import type { Figure } from './run.ts'

const jwtSecret = 'a secret of the measurements alone'
const PAGES = Number(process.env.PAGES ?? 500)
const SECONDS = 20

/** Every two hundredth post waits for a moderator. */
const visible = (n: number) => postId(n % 200 === 7 ? n + 4001 : n)

/** What the town writes in a second, twenty things: most of them likes. */
const written: [
  times: number,
  write: (
    site: SupabaseClient,
    n: number,
  ) => PromiseLike<{ error: { code: string; message: string } | null }>,
][] = [
  [15, (site, n) => site.from('likes').insert({ thread_id: visible(n) })],
  [4, (site, n) => site.from('replies').insert({ thread_id: postId(10 + (n % 20)), body: `Yes ${n}` })],
  [
    1,
    (site, n) =>
      n % 80
        ? site.from('chat_messages').insert({ room: 'room-town-square', body: `Yes ${n}` })
        : site.from('threads').insert({ title: 'Daily update', body: `Yes ${n}` }),
  ],
]

/** How long a like takes, and how soon news come, while five hundred pages are open and the town writes twenty things a second. */
export async function measureNews(): Promise<Figure[]> {
  const server = await startPostgres()
  const town = await startTown({ rateLimits: false, jwtSecret, databaseUrl: server.url })
  try {
    await town.ground.database.asService(fillTown)
    const pages = await Promise.all(
      Array.from({ length: PAGES }, async (_, number) => {
        const id = memberId(number + 1)
        const token = await signToken(jwtSecret, { role: 'authenticated', sub: id, aal: 'aal1' }, 3600)
        return createClient(town.backendUrl, town.anonKey, {
          accessToken: async () => token,
          realtime: { transport: WebSocket as never },
        })
      }),
    )
    /** When each thing was written, and how long each page waited to hear of it. */
    const writtenAt = new Map<string, number>()
    // Gets one entry for each page and each text it hears, so its length is also the count of what
    // was heard.
    const delays: number[] = []
    const hear = (body: string) => {
      // Texts that this measurement did not write have no time here and are passed over.
      const at = writtenAt.get(body)
      if (at) delays.push(performance.now() - at)
    }
    // Pages join fifty at a time, each group after the one before has joined, so that the town
    // need not take all at once.
    for (let first = 0; first < PAGES; first += 50)
      await Promise.all(pages.slice(first, first + 50).map((page) => listen(page, hear)))

    const likes: number[] = []
    const writing: Promise<void>[] = []
    let count = 0
    for (let second = 0; second < SECONDS; second++) {
      const begun = performance.now()
      for (const [times, write] of written) {
        for (let time = 0; time < times; time++) {
          // Numbers run on through all kinds: in the first second 1 to 15 are likes, 16 to 19
          // replies and 20 the last kind. That one is a post when its number divides by 80, so 5
          // times in 20 seconds.
          const n = ++count
          writing.push(
            (async () => {
              // Spreads the writes over the second instead of sending twenty at one moment.
              await wait(Math.random() * 1000)
              const start = performance.now()
              // Noted before the write is sent, because news of it can reach a page before the
              // writer has its answer.
              writtenAt.set(`Yes ${n}`, start)
              const { error } = await write(pages[n % PAGES]!, n)
              // The member may like it already.
              if (error && error.code !== '23505') throw new Error(error.message)
              if (times === 15) likes.push(performance.now() - start)
            })(),
          )
        }
      }
      // Waits only for what is left of the second, so the time spent starting the writes does not
      // slow the pace.
      await wait(1000 - (performance.now() - begun))
    }
    await Promise.all(writing)
    // Late news still count: a post is heard only after the pause of up to two seconds in listen()
    // and the question for its author.
    await wait(5000)
    const what = `while ${PAGES} pages hear of twenty writes a second`
    // Likes have no text to hear, so five things a second remain: 5 * 20 seconds * 500 pages =
    // 50,000 hearings make 100 %.
    return [
      { what: `a like, ${what}`, measured: middle(likes), unit: 'ms', atMost: 50 },
      {
        what: `a post or comment reaches a page, ${what}`,
        measured: middle(delays),
        unit: 'ms',
        atMost: 2000,
      },
      {
        what: 'of all that was to be heard, heard',
        measured: (100 * delays.length) / (5 * SECONDS * PAGES),
        unit: '%',
        atLeast: 99,
      },
    ]
  } finally {
    await town.close()
    // The database goes last, since the town uses it until it has closed.
    await server.stop()
  }
}

/**
 * Sorts the given list in place and needs at least one value. Of an even number it takes the upper
 * middle: of four values, the third.
 */
const middle = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!

/** Listens as the home page does, and like it asks for the author of a new post within two seconds. */
async function listen(page: SupabaseClient, hear: (body: string) => void) {
  // Gives the connection the member's token before the channel joins, so that the subscription is
  // made as that member.
  await page.realtime.setAuth()
  const channel = page.channel('forum')
  const tables = ['threads', 'replies', 'profiles', 'tav_likes_told', 'tav_taken_down', 'chat_messages']
  for (const table of tables) {
    channel.on('postgres_changes', { event: '*', schema: 'public', table }, ({ eventType, new: row }) => {
      if (eventType !== 'INSERT' || !('body' in row)) return
      if (table !== 'threads') return hear(row.body)
      // The query is sent only when then() is called, after the random pause. The delay of a post
      // therefore includes that pause and the answer about its author.
      const ask = () => page.from('profiles').select().eq('id', row.author_id)
      setTimeout(() => void ask().then(() => hear(row.body)), 300 + Math.random() * 1700)
    })
  }
  // Waits for the system message that the database changes are being listened to. Being subscribed
  // to the channel alone does not yet promise that.
  await new Promise<void>((joined) =>
    channel.on('system', {}, ({ status }) => status === 'ok' && joined()).subscribe(),
  )
}
