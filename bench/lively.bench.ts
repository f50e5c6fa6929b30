/*
 * Lets fifty members act on one town at the same time and counts the answers that are errors. Each
 * member takes one habit from the table and repeats it until a common end time, passing its own
 * state to the habit's act. Errors are gathered by habit and message, printed after the town has
 * closed, and summed into a single figure that must be 0.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { SupabaseClient } from '@supabase/supabase-js'
import { randomHex } from '../src/lib/ids.ts'
import { openTown } from '../tests/support/database.ts'
import type { Figure } from './run.ts'

/** What a member's hand does again and again, and the seconds from one time to the next when it hurries. */
interface Habit {
  every: number
  /**
   * Resolves with a null error when the deed went through. PromiseLike is enough, because the
   * client's queries are thenables that are sent once they are awaited.
   */
  act(me: Lively): PromiseLike<{ error: { message: string } | null }>
}
interface Lively {
  id: string
  site: SupabaseClient
  /** How often the member has done it. */
  times: number
  post(): string
  neighbour(): string
}

const photo = new Blob([new Uint8Array(50_000)], { type: 'image/jpeg' })

const habits: Record<string, Habit> = {
  'likes and unlikes, tap after tap': {
    every: 0.4,
    // Even turns like a post, odd turns take back all likes of the member. So turn 0 likes post 0,
    // turn 1 clears it and turn 2 likes post 2.
    act: ({ site, id, times, post }) =>
      times % 2
        ? site.from('likes').delete().eq('user_id', id)
        : site.from('likes').insert({ thread_id: post() }),
  },
  'answers everything with an emoji': {
    every: 1.5,
    act: ({ site, post }) => site.from('replies').insert({ thread_id: post(), body: '👍' }),
  },
  'writes single words in a room': {
    every: 0.8,
    act: ({ site, times }) =>
      site.from('chat_messages').insert({ room: 'room-town-square', body: `word ${times}` }),
  },
  'posts one photo after the other': {
    every: 12,
    // The photo is stored first, under the member's id, because the post names its path. If
    // storing fails, that error is the result and no post is written.
    async act({ site, id, times }) {
      const path = `${id}/${randomHex()}.jpg`
      const stored = await site.storage.from('photos').upload(path, photo, { contentType: 'image/jpeg' })
      return stored.error
        ? stored
        : site.from('threads').insert({ title: `Festival ${times}`, images: [path] })
    },
  },
  'follows everybody on the list': {
    every: 1,
    act: ({ site, neighbour }) =>
      site.rpc('tav_follow_action', { p_target: neighbour(), p_action: 'request' }),
  },
  'passes posts on and takes them back': {
    every: 1,
    act: ({ site, times, post }) => site.rpc('tav_repost', { p_post: post(), p_undo: times % 2 === 1 }),
  },
  'reports a quarrel, comment by comment': {
    every: 12,
    act: ({ site, neighbour }) =>
      site.from('reports').insert({ target_type: 'member', target_id: neighbour(), reason: 'insult' }),
  },
  'opens game after game': {
    every: 16,
    async act({ site }) {
      const { data, error } = await site.rpc('tavro_ludo', {
        p_action: 'create',
        p_code: '',
        p_data: { house: 'Kuve', colour: 1 },
      })
      // The game can refuse in its data although the call itself succeeded. Both kinds of refusal
      // are brought into the one shape that live() counts.
      return { error: error ?? (data.error ? { message: data.error } : null) }
    },
  },
}

/** Fifty members who hurry as only people can. Not one of them may be held up. */
export async function measureLively(minutes = Number(process.env.MINUTES ?? 3)): Promise<Figure[]> {
  const town = await openTown()
  const members = await Promise.all(Array.from({ length: 50 }, () => town.member()))
  const posts = await town.sql<{ id: string }>(
    `insert into threads (title, body, author_id) select 'Market day', 'Come early', $1 from generate_series(1, 200)
     returning id`,
    [members[0]!.id],
  )
  const refusals = new Map<string, number>()
  let done = 0
  // Set before the members sign in, so the time for signing in is part of the minutes.
  const end = Date.now() + minutes * 60_000

  async function live(index: number): Promise<void> {
    // Deals the eight habits out in turn: members 0, 8, 16 and so on share the first. With fifty
    // members the first two habits get seven each, the others six.
    const [name, habit] = Object.entries(habits)[index % Object.keys(habits).length]!
    const me: Lively = {
      id: members[index]!.id,
      site: await town.as(members[index]!),
      times: 0,
      post: () => posts[me.times % posts.length]!.id,
      // Walks through the 49 others and never lands on the member itself. Member 49 begins with
      // (49 + 1 + 0) % 50 = 0 and reaches 48 at turn 48, then starts again.
      neighbour: () => members[(index + 1 + (me.times % 49)) % 50]!.id,
    }
    // The pause starts before the deed and runs beside it, so it sets the time from start to
    // start. A habit of 0.4 seconds repeats after 0.32 to 0.48 seconds, or later if the answer
    // takes longer.
    while (Date.now() < end) {
      // A slow answer is waited for, as people do.
      const pause = wait(habit.every * 1000 * (0.8 + 0.4 * Math.random()))
      const { error } = await habit.act(me)
      me.times++
      done++
      // The same thing twice is no matter of pace.
      if (error && !/duplicate/.test(error.message)) {
        const what = `${name}: ${error.message}`
        refusals.set(what, (refusals.get(what) ?? 0) + 1)
      }
      await pause
    }
  }
  await Promise.all(members.map((_, index) => live(index)))
  await town.close()

  for (const [what, times] of refusals) console.log(`  ${times} × ${what}`)
  return [
    {
      what: `of ${done} things that fifty lively members did in ${minutes} minutes, refused`,
      measured: [...refusals.values()].reduce((sum, times) => sum + times, 0),
      unit: 'times',
      atMost: 0,
    },
  ]
}
