import { afterAll, beforeAll, expect, test } from 'vitest'
import { DAY } from '../../src/lib/time.ts'
import { openTown, type Town } from './town.ts'

let town: Town
beforeAll(async () => {
  town = await openTown()
  // The jobs at their hours, all nights in one call: a thousand times there and back would take minutes on a busy machine.
  await town.sql(`
    create function app.night(at timestamptz) returns void language sql as $$
      select app.job_referral_week(at);
      select app.job_monthly_winners(at + interval '5 minutes');
      select app.job_flag_points(at + interval '30 minutes');
      -- Around the fifth, an admin has looked at the flags of the month before.
      update prize_flags set cleared_at = at + interval '12 hours'
      where cleared_at is null and month < date_trunc('month', at + interval '12 hours' - interval '5 days');
    $$`)
})
afterAll(() => town.close())

/** What the nights of a year decide; `missed` tells in which of them no job runs. */
async function year(missed: (night: number) => boolean) {
  await town.sql(
    `truncate app.payouts, prize_runs, prize_flags, app.flagged_days, app.referral_weeks restart identity cascade`,
  )
  const nights = Array.from({ length: 365 }, (_, night) => night).filter((night) => !missed(night))
  const midnight = Date.parse('2026-01-01T23:00Z')
  await town.sql('select app.night(at) from unnest($1::timestamptz[]) at', [
    nights.map((night) => new Date(midnight + night * DAY)),
  ])
  return {
    payouts: await town.sql(
      'select month::text, place, amount, user_id, score from app.payouts order by month, place',
    ),
    flags: await town.sql(
      'select month::text, user_id, reason, details from prize_flags order by month, user_id, reason',
    ),
    weeks: await town.sql('select * from app.referral_weeks order by week_start'),
  }
}

test('a year in which every tenth night is missed has the same winners, prizes and results', async () => {
  const members: string[] = []
  for (let n = 0; n < 20; n++) members.push((await town.member()).id)
  // Each writes on days of their own, some now and then far more than usual; and each brings a neighbour along.
  await town.sql(
    `insert into threads (title, body, author_id, created_at)
     select 'Day ' || day, day || ' ' || nth, member, '2026-01-01T09:00Z'::timestamptz + day * interval '1 day'
     from unnest($1::uuid[]) with ordinality as members (member, number), generate_series(0, 364) day,
       generate_series(1, case when (day + 13 * number) % 89 = 0 then 3 else 1 end) nth
     where (day * number) % (7 + number) < 2 or (day + 13 * number) % 89 = 0`,
    [members],
  )
  await town.sql(
    `insert into replies (thread_id, body, author_id, created_at)
     select other.id, 'To ' || other.id, post.author_id, post.created_at + interval '1 hour'
     from threads post, lateral (
       select id from threads where author_id <> post.author_id and created_at <= post.created_at
       order by created_at desc, id limit 10) other
     where post.body like '% 3'`,
  )
  await town.sql(
    `insert into likes (thread_id, user_id, created_at)
     select distinct on (thread_id, author_id) thread_id, author_id, created_at from replies`,
  )
  await town.sql(
    `insert into app.referrals (invitee_id, inviter_id, created_at)
     select member, ($1::uuid[])[1 + number % 20], '2026-01-20T12:00Z'::timestamptz + number * interval '23 days'
     from unnest($1::uuid[]) with ordinality as members (member, number)`,
    [members],
  )

  const whole = await year(() => false)
  expect(whole.payouts).toHaveLength(36)
  expect(whole.flags.length).toBeGreaterThan(10)
  expect(whole.weeks.filter(({ winner_id }) => winner_id).length).toBeGreaterThan(5)
  // The night after 30 September is one of them, and many a Sunday's.
  for (const first of [0, 2]) expect(await year((night) => night % 10 === first)).toEqual(whole)
})
