import { describe, expect, test } from 'vitest'
import { LINES } from './money-cases'
import {
  codeOf,
  explain,
  format,
  type Item,
  isLogo,
  isSameCode,
  line,
  money,
  quantity,
  receiptText,
  type Sale,
  salesFile,
  sendingLink,
  total,
  withOneMore,
} from './rules'

const tried = <Value>(work: () => Value) => {
  try {
    return work()
  } catch (error) {
    return (error as Error).message
  }
}

describe('amounts', () => {
  test.each(LINES)('%d kobo × %j', (price, said, amount) => {
    expect(tried(() => line(price, said))).toBe(amount)
  })

  const NO_PRICE = 'Enter a price with up to two decimal places.'
  test.each([
    ['12.5', 1250],
    [' 0.05 ', 5],
    ['007', 700],
    ['0', 0],
    ['99999999999.99', 9_999_999_999_999],
    ...['1,000', '12.345', '.5', '5.', '-1', '+1', '1 0', '', '100000000000', '1e3'].map(
      (said): [string, string] => [said, NO_PRICE],
    ),
  ])('%j in kobo', (said, kobo) => expect(tried(() => money(said))).toBe(kobo))

  test('a sale ends at ₦100 billion', () => {
    const most = { price_kobo: 100_000_000_000, quantity: '100' }
    expect(total([])).toBe(0)
    expect(total([most])).toBe(10_000_000_000_000)
    expect(tried(() => total([most, { price_kobo: 1, quantity: '1' }]))).toBe('Sale total is too large.')
  })

  test.each([
    [1250, '₦12.50'],
    [1_234_567, '₦12,345.67'],
    [10_000_000_000_000, '₦100,000,000,000.00'],
    [undefined, '₦0.00'],
  ])('%s shows as %s', (kobo, shown) => expect(format(kobo)).toBe(shown))
})

describe('item codes', () => {
  const REFUSED = 'Use a product barcode or item code of up to 40 characters.'
  test.each([
    ['123456789012', '0123456789012'],
    ['0123456789012', '0123456789012'],
    ['12345678901', '12345678901'],
    ['\t Shelf A-7 \r\n', 'Shelf A-7'],
    ['x'.repeat(40), 'x'.repeat(40)],
    ['x'.repeat(41), REFUSED],
    ['Ẹ́kọ', REFUSED],
    [undefined, REFUSED],
  ])('%j', (said, code) => expect(tried(() => codeOf(said))).toBe(code))

  test('an empty code matches nothing', () => {
    expect(isSameCode('', '')).toBe(false)
    expect(isSameCode('123456789012', ' 0123456789012')).toBe(true)
  })
})

test('an item is added one by one, or what is left of it', () => {
  const item = (stock: number) => ({ id: 'a', name: 'Beans', unit: 'kg', price_kobo: 100, stock }) as Item
  const rest = withOneMore([], item(0.4))
  expect(rest).toEqual([{ id: 'a', name: 'Beans', unit: 'kg', price_kobo: 100, quantity: '0.4' }])
  expect(tried(() => withOneMore(rest, item(0.4)))).toContain('Not enough stock.')
  expect(withOneMore(rest, item(1.4))[0]!.quantity).toBe('1.4')
  expect(quantity(1.4)).toBe(1400)
})

test.each([
  [{ code: 'P0001', message: 'tav_pos_ is a fine name.' }, 'tav_pos_ is a fine name.'],
  [
    { code: 'PGRST202', message: 'Could not find the function public.tav_pos_void' },
    'Sale App is not activated',
  ],
  [
    { code: '23505', message: 'duplicate key value violates "one_item_a_code"' },
    'That item code is already used.',
  ],
  [{ code: '22P02', message: 'invalid input syntax for type uuid' }, 'Check your amounts and item details'],
  [{ code: '', message: 'TypeError: Failed to fetch' }, 'Check your connection and try again.'],
  [{ message: '<html><h1>502 Bad Gateway</h1></html>' }, 'Check your connection and try again.'],
  [{ code: '57014', message: 'canceling statement due to statement timeout' }, 'Check your connection'],
  [{ code: 'PGRST301', message: 'JWT expired' }, 'Please sign in again.'],
])('%j', (failure, said) => expect(explain(failure)).toContain(said))

const sale = (more: object = {}) =>
  ({
    receipt_no: 'R000007',
    created_at: '2027-01-05T09:30:00Z',
    method: 'cash',
    status: 'completed',
    customer: '=HYPERLINK("x")',
    total_kobo: 600_00,
    paid_kobo: 1000_00,
    items: [1, 2, 3, 4, 5, 6].map((n) => ({
      name: `Item ${n}`,
      unit: 'kg',
      quantity: 0.5,
      total_kobo: 100_00,
    })),
    shop: { name: 'Dabrin Stores', branch: 'Main shop', receipt_note: 'Come again' },
    ...more,
  }) as unknown as Sale

test('a receipt as a message names every item, and as an SMS the first four', () => {
  const text = receiptText(sale())
  expect(text.split('\n').slice(2, 6)).toEqual([
    'R000007',
    expect.stringMatching(/^5 Jan 2027, 10:30\sam WAT$|^5 Jan 2027, 10:30 WAT$/),
    'Sales receipt',
    'Item 1 · 0.5 kg · ₦100.00',
  ])
  expect(text).toContain('Item 6')
  expect(text).toMatch(/Total: ₦600.00\nPaid: ₦1,000.00 \(cash\)\nChange: ₦400.00\nCome again$/)
  const short = receiptText(sale({ status: 'voided' }), true)
  expect(short).toContain('VOIDED — NOT A VALID SALE')
  expect(short).toContain('Item 4 · 0.5 kg · ₦100.00\nPlus 2 more items\nTotal')
  expect(short).not.toContain('Come again')
})

test.each([
  ['whatsapp', '(0803) 123-4567', 'https://wa.me/2348031234567?text=Dabrin'],
  ['sms', '+44 7700 900123', 'sms:+447700900123?body=Dabrin'],
  ['sms', '8031234567', 'Enter a full international number'],
  ['email', ' bola+shop@arkelo.test ', 'mailto:bola%2Bshop@arkelo.test?subject=Receipt%20R000007'],
  ['email', 'bola@arkelo', 'Enter a valid email address.'],
] as const)('by %s to %j', (channel, to, link) => {
  expect(tried(() => sendingLink(channel, to, sale(), false))).toContain(link)
})

test('a spreadsheet opens the list of sales and runs nothing in it', () => {
  const rows = salesFile([sale(), sale({ customer: ' \t-1+2' })]).split('\r\n')
  expect(rows[0]).toBe(
    '\ufeff"Receipt","Date (WAT)","Customer","Method","Status","Total NGN","Paid NGN","Change NGN"',
  )
  expect(rows[1]).toContain(`"'HYPERLINK(""x"")","cash","completed","600.00","1000.00","400.00"`)
  expect(rows[2]).toContain(`"'1+2"`)
})

test('only a small JPEG is a logo', () => {
  expect(isLogo('data:image/jpeg;base64,/9j/4AAQ==')).toBe(true)
  expect(isLogo('data:image/svg+xml;base64,/9j/4AAQ')).toBe(false)
  expect(isLogo(`data:image/jpeg;base64,/9j/${'A'.repeat(60_000)}`)).toBe(false)
})
