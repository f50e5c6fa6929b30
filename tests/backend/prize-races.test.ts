import { expect, test } from 'vitest'
import { town, won } from './busy-town.ts'
import { signedIn } from './town.ts'

test('winners confirmed, a prize paid and a month picked several times at once: each happens once', async () => {
  const owner = await town.caller({ owner: true })
  const members = await Promise.all(Array.from({ length: 4 }, async () => (await town.member()).id))
  const challenge = '32000000-0000-4000-8000-000000000001'
  await town.sql(`
    insert into challenges (id, title, entry_type, starts_on, ends_on)
      values ('${challenge}', 'Story', 'text', '2026-11-02', '2026-11-08');
    insert into challenge_entries (challenge_id, author_id, body) select '${challenge}', id, 'Once' from profiles;
    insert into threads (title, body, author_id, created_at) select 'Post', 'x', id, '2026-11-10' from profiles`)
  const thrice = (statement: string) => won([1, 2, 3].map(() => town.as(owner, statement)))

  const confirm = `select confirm_challenge_winners('${challenge}')`
  expect(await thrice(confirm)).toBe(1)

  const pick = () => town.sql(`select app.job_monthly_winners('2026-11-30T23:05Z')`)
  await Promise.all([pick(), pick(), pick()])
  const payouts = await town.sql<{ id: string }>('select id from app.payouts order by place')
  expect(payouts).toHaveLength(3)

  const [first, second] = payouts
  expect(await thrice(`select mark_prize_paid('${first!.id}')`)).toBe(1)
  // One member is left in line.
  expect(await thrice(`select disqualify_winner('${second!.id}', '')`)).toBe(1)
  expect(await town.sql(`select place from app.payouts where status <> 'cancelled' order by place`)).toEqual(
    [1, 2, 3].map((place) => ({ place })),
  )

  const dashboards = members.map((id) => town.as(signedIn(id), 'select tav_referral_dashboard() as tokens'))
  expect(await Promise.all(dashboards)).toHaveLength(4)
})
