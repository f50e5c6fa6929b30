import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTown, signedIn, type Town, visitor } from './town.ts'

let town: Town
beforeAll(async () => {
  town = await openTown()
})
afterAll(() => town.close())

type News = Record<string, { mark: string; rows: unknown[] | null }>

test('the feed’s news tell each member their own, and nothing twice', async () => {
  const [ada, bola, chidi] = [await town.member(), await town.member(), await town.member()]
  const [post] = await town.sql<{ id: string }>(
    `insert into threads (title, body, author_id) values ('Rain', 'At last', $1) returning id`,
    [ada.id],
  )
  await town.as(signedIn(bola.id), `select tav_record_post_view($1)`, [post!.id])
  await town.sql(
    `insert into tav_member_follows (follower_id, following_id, status) values ($1, $2, 'approved'), ($3, $2, 'pending')`,
    [bola.id, ada.id, chidi.id],
  )

  const ask = async (caller = visitor, known: Record<string, string> = {}) => {
    const [row] = await town.as<{ news: News }>(caller, 'select tav_feed_news($1, $2, $3) as news', [
      known,
      [ada.id],
      [post!.id],
    ])
    return row!.news
  }
  const counts = (news: News) =>
    Object.fromEntries(Object.entries(news).map(([part, { rows }]) => [part, rows?.length ?? 0]))

  const own = await ask(signedIn(ada.id))
  expect(counts(own)).toEqual({ follows: 2, followers: 1, views: 1 })
  expect([own.followers!.rows, own.views!.rows]).toEqual([[[ada.id, 1]], [[post!.id, 1]]])
  expect(counts(await ask(signedIn(bola.id)))).toMatchObject({ follows: 1, views: 0 })
  expect(counts(await ask())).toEqual({ follows: 0, followers: 1, views: 0 })

  const known = Object.fromEntries(Object.entries(own).map(([part, { mark }]) => [part, mark]))
  expect(await ask(signedIn(ada.id), known)).toEqual({})
  await town.as(signedIn(ada.id), `select tav_follow_action($1, 'approve')`, [chidi.id])
  expect(Object.keys(await ask(signedIn(ada.id), known)).sort()).toEqual(['followers', 'follows'])
})

test('new likes are told to all pages at once, at most once a minute', async () => {
  const members = await Promise.all(Array.from({ length: 3 }, () => town.member()))
  const posts = await town.sql<{ id: string }>(
    `insert into threads (title, body, author_id) select 'Rain', 'Again', $1 from generate_series(1, 2) returning id`,
    [members[0]!.id],
  )
  const [rain, again] = posts.map(({ id }) => id) as [string, string]
  const like = (member: number, post: string) =>
    town.as(signedIn(members[member]!.id), 'insert into likes (thread_id) values ($1)', [post])
  const told = async () =>
    (await town.as<{ likes: object }>(visitor, 'select likes from tav_likes_told'))[0]!.likes
  const aMinutePasses = () => town.sql(`update tav_likes_told set at = at - interval '1 minute' where true`)

  await like(0, rain)
  expect(await told()).toEqual({ [rain]: 1 })
  await like(1, rain)
  await like(1, again)
  await town.as(signedIn(members[0]!.id), 'delete from likes where thread_id = $1', [rain])
  expect(await told()).toEqual({ [rain]: 1 })
  await aMinutePasses()
  await like(2, again)
  expect(await told()).toEqual({ [rain]: 1, [again]: 2 })

  await like(2, rain)
  await aMinutePasses()
  await town.sql('select app.tell_likes()')
  expect(await told()).toEqual({ [rain]: 2 })
})
