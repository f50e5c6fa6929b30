import { createHash } from 'node:crypto'
import type { Query } from '../platform/ground.ts'
import { nameOf, textOf } from './texts.ts'

/**
 * Fills an empty town for measurements: 5,000 members with 20,000 follows, 5,000 posts of the last year, 20,000
 * comments, 50,000 likes and 100,000 looks at posts. A third of the posts names a photo, and all that visitors may read.
 * After ten `years` there is ten times as much to read. Member n is `memberId(n)` and post n, the newest first,
 * `postId(n)`, both counted from 1.
 */
export async function fillTown(sql: Query, years = 1): Promise<void> {
  // The same "chance" at every run, so that measurements can be compared.
  await sql('select setseed(0.5)')
  const names = several(MEMBERS, nameOf)
  for (const statement of members) await sql(statement, [names])
  // Nobody waits for news of so many at once.
  for (const table of busy) await sql(`alter table public.${table} disable trigger user`)
  for (let year = 0; year < years; year++) {
    const before = year * POSTS
    await sql(posts, [
      before,
      several(POSTS, () => textOf(300)),
      several(POSTS, () => textOf(30).slice(0, 140)),
    ])
    await sql(comments, [before, several(4 * POSTS, () => textOf(70).slice(0, 2900))])
    await sql(likes, [before])
    await sql(looks, [before])
  }
  await sql(follows)
  for (const statement of worked) await sql(statement)
  for (const table of busy) await sql(`alter table public.${table} enable trigger user`)
  // Otherwise the change feed would first tell everybody about it.
  await sql('delete from realtime.changes where true')
  // What a server does by itself, now and then, and never within a transaction.
  for (const statement of ['commit', 'vacuum analyze', 'begin']) await sql(statement)
}

const busy = ['threads', 'replies', 'likes', 'tav_member_follows']
const MEMBERS = 5000
const POSTS = 5000

const idOf = (text: string) =>
  createHash('md5')
    .update(text)
    .digest('hex')
    .replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
export const memberId = (number: number) => idOf(`member ${number}`)
export const postId = (number: number) => idOf(`post ${number}`)

const several = <Item>(count: number, make: () => Item) => Array.from({ length: count }, make)

const member = (number: string) => `md5('member ' || ${number})::uuid`
const post = (number: string) => `md5('post ' || ${number})::uuid`
/** Few posts of a year get most of the attention: low numbers come often. */
const popular = `($1::int + 1 + floor(${POSTS} * power(random(), 2)))::int`
const anyone = `(1 + floor(${MEMBERS} * random()))::int`

const members = [
  `insert into auth.users (id, aud, role, email, email_confirmed_at, raw_app_meta_data, raw_user_meta_data, created_at)
   select ${member('n')}, 'authenticated', 'authenticated', 'member' || n || '@big-town.example', now(), '{}', '{}', now()
   from unnest($1::text[]) with ordinality one (name, n)`,
  `insert into public.members (user_id, full_name, phone, date_of_birth, age_group, quarter)
   select ${member('n')}, name || ' ' || chr(65 + n::int % 26) || 'big', '+23480' || lpad(n::text, 8, '0'),
     date '1990-01-01' - n::int % 9000, 'Over 35', 'Soriba'
   from unnest($1::text[]) with ordinality one (name, n)`,
  `insert into public.profiles (id, display_name, area, avatar_path, created_at)
   select ${member('n')}, name || ' ' || chr(65 + n::int % 26) || '.', (array['Soriba', 'Ferun', 'Oke Ala', ''])[1 + n % 4],
     ${member('n')} || '/avatar-' || left(md5('photo ' || n), 24) || '10000144.webp', now() - n * interval '1 hour'
   from unnest($1::text[]) with ordinality one (name, n)`,
]

const posts = `
  insert into public.threads (id, author_id, title, body, images, category, created_at, last_activity_at, status)
  select ${post('n')}, author, case when n % 4 = 0 then title else 'Daily update' end, body,
    case when n % 3 = 0 or n % 10 = 0
      then array[author || '/' || left(md5('picture ' || n), 24) || '13330800.webp'] else '{}' end,
    case when n % 20 = 0 then 'challenges' when n % 10 = 0 then 'shoutouts' else 'discussion' end,
    now() - n * interval '100 minutes', now() - n * interval '100 minutes', case when n % 200 = 7 then 'held' else 'visible' end
  from unnest($2::text[], $3::text[]) with ordinality one (body, title, place)
  cross join lateral (select $1::int + place::int as n) numbered
  cross join lateral (select ${member('(1 + n * 7 % 5000)')} as author) written`

const comments = `
  insert into public.replies (thread_id, author_id, body, created_at)
  select ${post('n')}, ${member(anyone)}, body, now() - n * interval '100 minutes' * (1 - power(random(), 9))
  from (select body, ${popular} as n from unnest($2::text[]) body) one`

const likes = `
  insert into public.likes (thread_id, user_id, created_at)
  select ${post('n')}, ${member(anyone)}, now() - n * interval '100 minutes' * (1 - power(random(), 9))
  from (select ${popular} as n from generate_series(1, 50000)) one on conflict do nothing`

const looks = `
  insert into app.post_views (thread_id, member_id)
  select ${post(popular)}, ${member(anyone)} from generate_series(1, 100000) on conflict do nothing`

const follows = `
  insert into public.tav_member_follows (follower_id, following_id, status)
  select a, b, case when n % 10 = 0 then 'pending' else 'approved' end
  from generate_series(1, 20000) n
  cross join lateral (
    select ${member(anyone)} as a, ${member('(1 + floor(5000 * power(random(), 2)))::int')} as b where n > 0
  ) pair
  where a <> b on conflict do nothing`

/** What the database works out of each row as it comes. */
const worked = [
  `insert into app.standings (post_id, pinned, created_at, archived_at, likes, comments, text)
   select id, pinned, created_at, app.archived_at(t), (select count(*) from public.likes where thread_id = t.id),
     (select count(*) from public.replies where thread_id = t.id), app.fold(title || ' ' || body)
   from public.threads t`,
  `insert into app.findable (kind, id, post_id, member_id, is_daily, created_at, text)
   select 'post', id, id, author_id, category = 'discussion', created_at, app.post_text(t) from public.threads t`,
  `insert into app.findable (kind, id, post_id, member_id, is_daily, created_at, text)
   select 'comment', r.id, t.id, r.author_id, t.category = 'discussion', r.created_at, app.comment_text(r)
   from public.replies r join public.threads t on t.id = r.thread_id`,
]
