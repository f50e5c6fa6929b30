import { expect, test } from 'vitest'
import { town, won } from './busy-town.ts'
import { signedIn } from './town.ts'

test('money that is asked for, and a request that is paid, several times at once: each leaves once', async () => {
  const { id } = await town.member()
  const [creator, moderator, other] = [
    signedIn(id),
    await town.caller({ moderator: true }),
    await town.caller({ moderator: true }),
  ]
  await town.sql(`update profiles set verified = true where id = '${id}'`)
  await town.sql(`with paid as (
      insert into app.payments (email, purpose, target, amount, state)
      values ('a@b.example', 'vantu_tip', '${id}', 200000, 'paid') returning id)
    insert into app.creator_credits (payment_id, creator_id, amount) select id, '${id}', 180000 from paid`)
  await town.as(creator, `select vantu_save_payout_account('Hill Bank', '0123456789', 'Ada Obi')`)

  const ask = () => town.as(creator, 'select vantu_request_withdrawal(100000)')
  expect(await won([ask(), ask(), ask()])).toBe(1)
  const [asked] = await town.sql<{ id: string }>('select id from app.withdrawals')
  const settle = (who: typeof creator, action: string) =>
    town.as(who, `select vantu_process_withdrawal('${asked!.id}', '${action}')`)
  expect(await won([settle(moderator, 'paid'), settle(other, 'paid'), settle(other, 'rejected')])).toBe(1)
})
