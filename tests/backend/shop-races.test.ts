import { expect, test } from 'vitest'
import { town } from './busy-town.ts'

test('two tills sell the last piece once, and one sale sent three times at once is there once', async () => {
  const me = await town.caller()
  const ask = <Answer>(call: string, ...values: unknown[]) => town.ask<Answer>(me, call, ...values)
  await ask(`tav_pos_v3_shop_save('Dabrin Stores', '', '', '', '')`)
  const sell = (id: string, request: string) =>
    ask<{ receipt_no: string }>(
      `tav_pos_v2_checkout(null, $1, $2, 'cash', 100, '')`,
      request,
      JSON.stringify([{ id, quantity: '1', price_kobo: 100 }]),
    )
  const receipts = new Set<string>()
  for (let round = 0; round < 5; round++) {
    const id = crypto.randomUUID()
    await ask('tav_pos_product_save($1, $2)', id, {
      name: 'Last lamp',
      sku: '',
      unit: 'piece',
      price_kobo: 100,
      low_stock: 0,
      stock: 1,
      active: true,
      version: null,
    })
    const [one, other] = [crypto.randomUUID(), crypto.randomUUID()]
    const outcomes = await Promise.allSettled(
      [one, one, other, other, one].map((request) => sell(id, request)),
    )
    const sold = outcomes.flatMap((outcome) =>
      outcome.status === 'fulfilled' ? [outcome.value.receipt_no] : [],
    )
    expect([2, 3]).toContain(sold.length)
    expect(new Set(sold).size).toBe(1)
    receipts.add(sold[0]!)
    for (const outcome of outcomes)
      if (outcome.status === 'rejected') expect(outcome.reason.code).toBe('P0001')
  }
  expect(receipts.size).toBe(5)
  expect(await town.sql('select distinct stock::int from app.shop_stock')).toEqual([{ stock: 0 }])
})
