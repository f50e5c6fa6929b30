import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTown, signedIn, type Town } from './town.ts'

let town: Town
beforeAll(async () => {
  town = await openTown()
})
afterAll(() => town.close())

interface Activity {
  counts: Record<string, [now: number, before: number]>
  days: [posts: number, comments: number, chat: number][]
  people: { member: string; total: number }[]
  discussed: { post: string; comments: number; likes: number }[]
  events: Record<string, unknown>[]
  posts: Record<string, [title: string, category: string]>
}

test('counts each thing on the day on which the reader’s clock has it', async () => {
  const { id: moderator } = await town.member({ moderator: true })
  const [ada, bola] = [(await town.member()).id, (await town.member()).id]
  const days = ['2026-03-27T00:00:00+01:00', '2026-03-28T00:00:00+01:00', '2026-03-29T00:00:00+01:00']
  const before = '2026-03-24T00:00:00+01:00'
  await town.sql(`update profiles set created_at = '2025-01-01' where true`)
  const [post] = (await town.sql(
    `insert into threads (title, body, author_id, created_at) values
       ('Market day', 'Yams', $1, '2026-03-27T00:00:00+01:00'), ('Earlier', 'Beans', $1, '2026-03-26T23:59:59+01:00')
     returning id`,
    [ada],
  )) as { id: string }[]
  await town.sql(
    `insert into replies (thread_id, body, author_id, created_at) values ($1, repeat('x', 200), $2, '2026-03-29T01:00:00+01:00')`,
    [post!.id, bola],
  )
  await town.sql(
    `insert into likes (thread_id, user_id, created_at) values ($1, $2, '2026-03-28T10:00:00+01:00')`,
    [post!.id, bola],
  )
  await town.sql(
    `insert into chat_messages (room, body, author_id, created_at)
     select (select slug from chat_groups limit 1), 'Good day', $1, timestamptz '2026-03-28T08:00:00+01:00' + n * interval '1 hour'
     from generate_series(1, 3) n`,
    [bola],
  )
  // Of private chats it learns how much is written, and never by whom.
  const [chat] = await town.sql<{ id: string }>(`insert into app.chats default values returning id`)
  await town.sql(
    `insert into app.messages (id, chat_id, author_id, body, created_at, changed_at)
     values (gen_random_uuid(), $1, $2, 'Secret', '2026-03-28T09:30:00+01:00', now())`,
    [chat!.id, ada],
  )
  const read = (caller: string) =>
    town.as<{ answer: Activity }>(signedIn(caller, 'aal2'), 'select tav_activity($1, $2) as answer', [
      days,
      before,
    ])
  await expect(read(ada)).rejects.toThrow('Only moderators can see this page.')

  const { counts, people, discussed, events, posts, ...rest } = (await read(moderator))[0]!.answer
  expect([counts.posts, counts.comments, counts.likes, counts.chat]).toEqual([
    [1, 1],
    [1, 0],
    [1, 0],
    [4, 0],
  ])
  expect(rest.days).toEqual([
    [1, 0, 0],
    [0, 0, 4],
    [0, 1, 0],
  ])
  expect(people.map(({ member, total }) => [member, total])).toEqual([
    [bola, 4],
    [ada, 1],
  ])
  expect(discussed).toEqual([expect.objectContaining({ post: post!.id, comments: 1, likes: 1 })])
  expect(events.map(({ kind, times }) => [kind, times])).toEqual([
    ['comments', undefined],
    ['chat', 3],
    ['likes', 1],
    ['posts', undefined],
  ])
  expect(events[0]!.text).toHaveLength(141)
  expect(posts).toEqual({ [post!.id]: ['Market day', 'discussion'] })
})

test('lists what is equal in the order in which it came', async () => {
  const { id: moderator } = await town.member({ moderator: true })
  const [ada, bola, chidi] = [await town.member(), await town.member(), await town.member()].map(
    ({ id }) => id,
  )
  const [first, second] = await town.sql<{ id: string }>(
    `insert into threads (title, body, author_id, created_at) values
       ('Rain', 'At last', $1, '2026-05-01T08:00Z'), ('Sun', 'Again', $2, '2026-05-01T09:00Z')
     returning id`,
    [ada, bola],
  )
  await town.sql(
    `insert into replies (thread_id, body, author_id, created_at) values ($1, 'Good', $2, '2026-05-01T10:00Z')`,
    [first!.id, chidi],
  )
  await town.sql(`insert into likes (thread_id, user_id, created_at) values ($1, $2, '2026-05-01T09:30Z')`, [
    second!.id,
    chidi,
  ])
  const [{ answer }] = (await town.as<{ answer: Activity }>(
    signedIn(moderator, 'aal2'),
    `select tav_activity('{2026-05-01T00:00Z}', '2026-04-30T00:00Z') as answer`,
  )) as [{ answer: Activity }]
  expect(answer.people.map(({ member }) => member)).toEqual([bola, ada, chidi])
  expect(answer.discussed.map(({ post }) => post)).toEqual([first!.id, second!.id])
})
