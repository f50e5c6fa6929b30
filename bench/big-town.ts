import type { Query } from '../platform/ground.ts'

/**
 * Fills an empty town for measurements, in a few seconds: 5,000 members, 5,000 posts of the last year, 20,000
 * comments, 50,000 likes, 20,000 follows and 100,000 looks at posts. Member n is `memberId(n)`, counted from 1.
 */
export async function fillTown(sql: Query): Promise<void> {
  for (const statement of statements) await sql(statement)
}

export const memberId = (number: number) => `00000000-0000-4000-9000-${String(number).padStart(12, '0')}`

const member = (number: string) => `('00000000-0000-4000-9000-' || lpad((${number})::text, 12, '0'))::uuid`
const post = (number: string) => `('10000000-0000-4000-9000-' || lpad((${number})::text, 12, '0'))::uuid`
/** Few posts get most of the attention: low numbers come often. */
const popular = '(1 + floor(5000 * power(random(), 2)))::int'
const anyone = '(1 + floor(5000 * random()))::int'

const statements = [
  // The same "chance" at every run, so that measurements can be compared.
  'select setseed(0.5)',

  `insert into auth.users (id, email, email_confirmed_at)
   select ${member('n')}, 'member' || n || '@big-town.example', now() from generate_series(1, 5000) n`,
  `insert into public.members (user_id, full_name, phone, date_of_birth, age_group, quarter)
   select ${member('n')}, 'Ada ' || chr(65 + n % 26) || 'big', '+23480' || lpad(n::text, 8, '0'), date '1990-01-01' - n % 9000,
     'Over 35', 'Soriba'
   from generate_series(1, 5000) n`,
  `insert into public.profiles (id, display_name, area, avatar_path, created_at)
   select id, 'Ada ' || chr(65 + n % 26) || '.', 'Soriba', id || '/avatar-' || replace(id::text, '-', '') || '.webp',
     now() - n * interval '1 hour'
   from generate_series(1, 5000) n cross join lateral (select ${member('n')} as id) one`,

  `insert into public.threads (id, author_id, title, body, images, created_at, last_activity_at, status)
   select ${post('n')}, author, 'Post number ' || n, repeat('Good morning from the hill. ', 1 + n % 20),
     case when n % 3 = 0 then array[author || '/picture' || n || '.webp'] else '{}' end,
     now() - n * interval '100 minutes', now() - n * interval '100 minutes', case when n % 200 = 0 then 'held' else 'visible' end
   from generate_series(1, 5000) n cross join lateral (select ${member('1 + n * 7 % 5000')} as author) one`,
  // Each new comment moves its post; for this many at once that would only cost time.
  'alter table public.replies disable trigger user',
  `insert into public.replies (thread_id, author_id, body, created_at)
   select ${post(popular)}, ${member(anyone)}, 'Comment number ' || n, now() - n * interval '25 minutes'
   from generate_series(1, 20000) n`,
  'alter table public.replies enable trigger user',
  `insert into public.likes (thread_id, user_id, created_at)
   select ${post(popular)}, ${member(anyone)}, now() - n * interval '10 minutes' from generate_series(1, 60000) n
   on conflict do nothing`,
  `delete from public.likes where (thread_id, user_id) in (select thread_id, user_id from public.likes offset 50000)`,
  `insert into public.tav_member_follows (follower_id, following_id, status)
   select a, b, case when n % 10 = 0 then 'pending' else 'approved' end
   from generate_series(1, 20000) n
   cross join lateral (select ${member(anyone)} as a, ${member(popular)} as b where n > 0) pair
   where a <> b on conflict do nothing`,
  `insert into app.post_views (thread_id, member_id)
   select ${post(popular)}, ${member(anyone)} from generate_series(1, 100000) n on conflict do nothing`,
  // Otherwise the change feed would first tell everybody about it.
  'delete from realtime.changes where true',
  'analyze',
]
