import { expect, test } from 'vitest'
import { buttonOf, checkoutOf, problemWith, receiptOf, typedAmount } from './rules'

const settings = { presets: [500, 1000], minNaira: 100, maxNaira: 5_000_000 }

test('a promotion is paid at its price, with all that the server needs to know', () => {
  const asked = {
    purpose: 'vantu_promo',
    amount: 1500.9,
    target: 'video',
    meta: { days: 7 },
    label: '7 days',
  }
  const checkout = checkoutOf(asked, settings)
  expect(checkout).toMatchObject({
    title: '7 days',
    chips: [],
    amount: 1500,
    target: 'video',
    meta: { days: 7 },
  })
  expect(buttonOf(checkout)).toBe('Pay ₦1,500')
  expect(problemWith({ ...checkout, amount: 1 }, 'ada@arkelo.test', settings)).toBeNull()
})

test('what nobody knows is a gift, and a single preset is the amount', () => {
  const gift = checkoutOf({ purpose: 'toString', target: 'x', meta: { big: 1n } }, { presets: [700] })
  expect(gift).toMatchObject({ purpose: 'donation', amount: 700, target: 'x', meta: undefined })
})

test.each<[typed: string, email: string, says: string | undefined]>([
  ['99', 'ada@arkelo.test', 'Please enter at least ₦100.'],
  ['no', 'ada@arkelo.test', 'Please enter at least ₦100.'],
  ['5000000', 'ada@arkelo.test', undefined],
  ['5000001', 'ada@arkelo.test', 'For gifts above ₦5,000,000, please contact the team directly.'],
  ['1234.9', 'ada@arkelo', 'Please enter a valid email for your receipt.'],
])('a gift of %s by %s', (typed, email, says) => {
  const checkout = { ...checkoutOf({}, settings), amount: typedAmount(typed) }
  expect(problemWith(checkout, email, settings)?.message).toBe(says)
})

test.each<[status: string, purpose: string, title: string]>([
  ['success', 'class_fee', "You're enrolled!"],
  ['success', 'vantu_tip', 'Thank you!'],
  ['pending', 'donation', 'Payment received — awaiting confirmation'],
  ['failed', 'donation', 'The payment was not completed'],
  ['abandoned', 'event_fee', 'The payment was not completed'],
])('the receipt of a %s %s', (status, purpose, title) => {
  expect(receiptOf({ status, purpose, amount: 150_000 }).title).toBe(title)
})
