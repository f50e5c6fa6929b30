import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Caller } from '../../platform/ground.ts'
import { LINES } from '../../src/trade/shop/money-cases.ts'
import { openTown, signedIn, type Town, visitor } from './town.ts'

let town: Town
let people: Record<string, Caller>
beforeAll(async () => {
  town = await openTown()
  const suspended = (await town.member()).id
  people = {
    visitor,
    newcomer: await town.caller({ photo: false }),
    keeper: await town.caller(),
    neighbour: await town.caller(),
    suspended: signedIn(suspended),
    moderator: await town.caller({ moderator: true }),
  }
  for (const who of Object.keys(people).slice(2)) await open(people[who]!)
  await town.sql('insert into bans (user_id) values ($1)', [suspended])
})
afterAll(() => town.close())

const open = (who: Caller) =>
  town.as(who, `select tav_pos_v3_shop_save('Dabrin Stores', 'Soriba road', 'Thank you', '', '')`)

const ask = <Answer>(who: Caller, call: string, ...values: unknown[]) =>
  town.ask<Answer>(who, call, ...values)
const refusal = (who: Caller, call: string, ...values: unknown[]) =>
  ask(who, call, ...values).then(
    () => 'done',
    (error) => `${error.code === 'P0001' ? '' : error.code}${error.message}`,
  )

interface Shop {
  shop: Record<string, unknown> | null
  branch: { id: string; name: string } | null
  branches: { id: string; name: string; is_main: boolean }[]
  overall_today: { total_kobo: number; count: number }
  products: { id: string; stock: number; updated_at: string; price_kobo: number }[]
  movements: { before_stock: number; after_stock: number; reason: string }[]
  sales: { id: string; receipt_no: string; status: string; total_kobo: number }[]
}
const shopOf = (who: Caller, branch: string | null = null) =>
  ask<Shop>(who, 'tav_pos_v2_snapshot($1)', branch)

const beans = { name: 'Cocoa beans', sku: '', unit: 'kg', price_kobo: 1250, low_stock: 5, stock: 10 }
async function item(who: Caller, more: object = {}): Promise<string> {
  const id = crypto.randomUUID()
  await ask(who, 'tav_pos_product_save($1, $2)', id, { ...beans, active: true, version: null, ...more })
  return id
}
const stockOf = async (who: Caller, id: string, branch?: string) =>
  (await shopOf(who, branch)).products.find((one) => one.id === id)!.stock

const CHECKOUT = 'tav_pos_v2_checkout($1, $2, $3, $4, $5, $6)'
const sale = (
  id: string,
  { quantity = '2.5', price = 1250, method = 'cash', paid = 5000, request = '' } = {},
) => [
  ...[null, request || crypto.randomUUID(), JSON.stringify([{ id, quantity, price_kobo: price }])],
  ...[method, paid, 'Bola'],
]

test('a line is counted as the page counts it', async () => {
  for (const [price, quantity, total] of LINES) {
    const [row] = await town
      .sql<{ total: number }>('select app.line_total($1, app.quantity_of($2))::text as total', [
        price,
        quantity,
      ])
      .catch((error) => [{ total: error.message }])
    expect(row!.total, `${price} × ${quantity}`).toBe(String(total))
  }
})

test('who may open a shop, and whose sales they read', async () => {
  const sold = await item(people.keeper!)
  const record = await ask<{ id: string }>(people.keeper!, CHECKOUT, ...sale(sold))
  const who = (statement: string) => town.whoMay(people, statement)
  expect(await who(`select tav_pos_v3_shop_save('My shop', '', '', '', '')`)).toBe(
    'keeper, neighbour, moderator',
  )
  expect(await who(`select from tav_pos_sales where id = '${record.id}'`)).toBe('keeper')
  expect(await who(`select from app.shop_letterheads`)).toBe('keeper')
  expect(await who(`select tav_pos_void('${record.id}', 'Wrong item')`)).toBe('keeper')
  expect(await who(`select from app.shop_items`)).toBe('')
  expect(await who(`update tav_pos_sales set status = 'voided' returning id`)).toBe('')
  expect(await who(`select tav_pos_v2_stock(null, '${sold}', 'add', 1, 0, 'Delivery')`)).toBe('keeper')
  expect((await shopOf(people.suspended!)).shop).not.toBeNull()
  expect(await shopOf(people.newcomer!)).toMatchObject({ shop: null, branch: null, branches: [], sales: [] })
  expect((await shopOf(people.neighbour!, (await shopOf(people.keeper!)).branch!.id)).branch!.id).toBe(
    (await shopOf(people.neighbour!)).branch!.id,
  )
})

test('a sale takes the stock once, however often it is sent, and a void gives it back once', async () => {
  const me = people.keeper!
  const id = await item(me)
  const before = (await shopOf(me)).overall_today
  const sent = sale(id)
  const record = await ask<Shop['sales'][0]>(me, CHECKOUT, ...sent)
  expect(record).toMatchObject({
    method: 'cash',
    status: 'completed',
    customer: 'Bola',
    total_kobo: 3125,
    paid_kobo: 5000,
    items: [{ name: 'Cocoa beans', unit: 'kg', price_kobo: 1250, quantity: 2.5, total_kobo: 3125 }],
    shop: { name: 'Dabrin Stores', branch: 'Main shop', address: 'Soriba road', receipt_note: 'Thank you' },
  })
  // Whatever has changed since, the sale that was stored comes back.
  await ask(me, 'tav_pos_v2_stock(null, $1, $2, 0, 7.5, $3)', id, 'count', 'Weekly count')
  await town.sql('insert into bans (user_id) values ($1)', [me.claims.sub])
  expect(await ask(me, CHECKOUT, ...sent)).toEqual(record)
  await town.sql('delete from bans where user_id = $1', [me.claims.sub])
  const { overall_today, movements } = await shopOf(me)
  expect(overall_today).toEqual({ total_kobo: before.total_kobo + 3125, count: before.count + 1 })
  expect(movements.slice(0, 2)).toMatchObject([
    { before_stock: 7.5, after_stock: 0 },
    { before_stock: 10, after_stock: 7.5, reason: `Sale ${record.receipt_no}` },
  ])

  const undo = (reason: string) => refusal(me, 'tav_pos_void($1, $2)', record.id, reason)
  expect([await undo('Wrong item'), await undo('Wrong item')]).toEqual(['done', 'done'])
  expect(await undo('Another reason')).toBe('This sale was voided before. Its stock is back already.')
  expect(await stockOf(me, id)).toBe(2.5)
  expect((await shopOf(me)).overall_today).toEqual(before)
})

test.each<[what: string, change: Parameters<typeof sale>[1], refused: string]>([
  ['more than there is', { quantity: '10.001', paid: 99999 }, 'There is not enough Cocoa beans in stock'],
  ['nothing of it', { quantity: '0' }, 'above zero'],
  ['a quantity that is none', { quantity: '1e1' }, 'Use a quantity with up to three decimal places.'],
  ['an old price', { price: 1000 }, 'The price of Cocoa beans has changed.'],
  ['too little money', { paid: 3124 }, 'The amount received is less than the total.'],
  ['a transfer of more', { method: 'transfer' }, 'The confirmed amount must match the total.'],
  ['an unknown payment', { method: 'credit' }, 'Choose how the customer paid.'],
])('a sale of %s is refused and takes no stock', async (_, change, refused) => {
  const id = await item(people.keeper!)
  expect(await refusal(people.keeper!, CHECKOUT, ...sale(id, change))).toContain(refused)
  expect(await stockOf(people.keeper!, id)).toBe(10)
})

test('nobody sells from another shop, nor what is hidden', async () => {
  const foreign = await item(people.neighbour!)
  const hidden = await item(people.keeper!, { active: false })
  for (const id of [foreign, hidden])
    expect(await refusal(people.keeper!, CHECKOUT, ...sale(id))).toContain('is not for sale now')
  const [, ...rest] = sale(await item(people.keeper!))
  const branch = (await shopOf(people.neighbour!)).branch!.id
  expect(await refusal(people.keeper!, CHECKOUT, branch, ...rest)).toBe('Choose one of your own branches.')
})

test.each<[what: object, refused: string]>([
  [{ name: ' ' }, 'The item’s name must have at least 1 characters.'],
  [{ price_kobo: 0 }, 'Enter a price above zero, up to ₦1 billion.'],
  [{ price_kobo: 100_000_000_000 }, 'done'],
  [{ price_kobo: 100_000_000_001 }, 'Enter a price above zero, up to ₦1 billion.'],
  [{ sku: '123456789012' }, 'Use a product barcode or item code of up to 40 characters.'],
  [{ sku: ' A1' }, 'Use a product barcode or item code of up to 40 characters.'],
  [{ sku: 'taken' }, 'That item code is already used. Choose a different code.'],
  [{ unit: 'heap' }, 'Choose how the item is sold.'],
  [{ stock: 0.0001 }, 'Use a quantity with up to three decimal places.'],
  [{ version: '2020-01-01T00:00:00+00:00' }, 'This item changed. Refresh and try again.'],
])('an item with %j: %s', async (more, refused) => {
  const me = people.neighbour!
  if (!(await shopOf(me)).products.some((one) => 'sku' in one && one.sku === 'taken'))
    await item(me, { sku: 'taken' })
  const data = { ...beans, active: true, version: null, ...more }
  expect(await refusal(me, 'tav_pos_product_save($1, $2)', crypto.randomUUID(), data)).toBe(refused)
})

test('an edit keeps the stock, and one made on old details is refused', async () => {
  const me = people.keeper!
  const id = await item(me)
  const { updated_at: version } = (await shopOf(me)).products.find((one) => one.id === id)!
  const save = (more: object) =>
    refusal(me, 'tav_pos_product_save($1, $2)', id, { ...beans, active: true, version, stock: 0, ...more })
  expect(await save({ price_kobo: 1300 })).toBe('done')
  expect(await save({ price_kobo: 1300 })).toBe('done')
  expect(await save({ price_kobo: 1400 })).toBe('This item changed. Refresh and try again.')
  expect(await stockOf(me, id)).toBe(10)
})

test('a delivery counts once, and a count only while nothing was sold', async () => {
  const me = people.keeper!
  const id = await item(me)
  const deliver = [id, 'add', 0.125, 10, 'New delivery', crypto.randomUUID()]
  const call = 'tav_pos_v2_stock(null, $1, $2, $3, $4, $5, $6)'
  for (const _ of [1, 2]) expect(await refusal(me, call, ...deliver)).toBe('done')
  expect(await refusal(me, call, ...deliver.with(2, 1))).toContain('saved already')
  expect(await stockOf(me, id)).toBe(10.125)
  // Whoever sends it much later means the next delivery.
  await town.sql(`update app.shop_stock_changes set created_at = now() - interval '2 hours' where id = $1`, [
    deliver.at(-1),
  ])
  expect(await refusal(me, call, ...deliver)).toContain('saved already')
  const count = (expected: number) =>
    refusal(me, call, id, 'count', 0, expected, 'Weekly count', crypto.randomUUID())
  expect(await count(10)).toBe('Stock changed while you counted. Refresh and count again.')
  expect(await count(10.125)).toBe('done')
  expect(await refusal(me, call, id, 'add', 'NaN', 0, 'Delivery', crypto.randomUUID())).toContain(
    'three decimal',
  )

  const branch = crypto.randomUUID()
  await ask(me, 'tav_pos_branch_save($1, $2, $3)', branch, 'Soriba shop', 'Kuve market')
  await ask(me, 'tav_pos_v2_stock($1, $2, $3, 4, 0, $4)', branch, id, 'add', 'New delivery')
  expect([await stockOf(me, id), await stockOf(me, id, branch)]).toEqual([0, 4])
  const [, ...sold] = sale(id)
  expect(await ask(me, CHECKOUT, branch, ...sold)).toMatchObject({
    shop: { branch: 'Soriba shop', address: 'Soriba road', branch_address: 'Kuve market' },
  })
  expect(
    await refusal(people.neighbour!, 'tav_pos_branch_save($1, $2, $3)', branch, 'Mine now', ''),
  ).toContain('another shop')
})

test('a receipt keeps its logo, which is stored once, and comes to the till once', async () => {
  const keeper = await town.caller()
  const withLogo = (letters: string) =>
    ask(keeper, 'tav_pos_v3_shop_save($1, $2, $3, $4, $5)', 'Dabrin Stores', '', '', jpeg(letters), '')
  const jpeg = (letters: string) => `data:image/jpeg;base64,/9j/${letters}`
  await withLogo('OLD0')
  const id = await item(keeper)
  await ask(keeper, CHECKOUT, ...sale(id))
  await withLogo('NEW0')
  await ask(keeper, CHECKOUT, ...sale(id))
  const sold = await ask<{ shop: object }>(keeper, CHECKOUT, ...sale(id))
  expect(sold.shop).toMatchObject({ logo_data_url: jpeg('NEW0') })
  const { shop, sales } = await shopOf(keeper)
  expect([shop, ...sales.map((one) => (one as unknown as typeof sold).shop)]).toEqual([
    expect.objectContaining({ logo_data_url: jpeg('NEW0') }),
    expect.not.objectContaining({ logo_data_url: expect.anything() }),
    expect.not.objectContaining({ logo_data_url: expect.anything() }),
    expect.objectContaining({ logo_data_url: jpeg('OLD0') }),
  ])
  const stored = await town.sql('select from app.shop_letterheads where owner_id = $1', [keeper.claims.sub])
  expect(stored).toHaveLength(2)
})
