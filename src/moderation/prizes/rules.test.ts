import { expect, test } from 'vitest'
import { naira } from '../../lib/money'
import { type BankDetails, cleaned, NO_DETAILS, problemWithDetails } from './rules'

const good = {
  ...NO_DETAILS,
  account_name: 'Ada Obi',
  bank_name: 'Town Bank',
  account_number: '01234 567 89',
}

test.each<[what: string, typed: Partial<BankDetails>, isMinor: boolean, field: string | undefined]>([
  ['an adult needs no guardian', {}, false, undefined],
  ['a minor does', {}, true, 'guardian_name'],
  ['and says how they are related', { guardian_name: 'Mama Ada' }, true, 'guardian_relationship'],
  ['nine digits are too few', { account_number: '012345678' }, false, 'account_number'],
  ['eleven are too many', { account_number: '01234567890' }, false, 'account_number'],
  ['the account has a name', { account_name: ' A ' }, false, 'account_name'],
])('%s', (_, typed, isMinor, field) => {
  expect(problemWithDetails(cleaned({ ...good, ...typed }, isMinor), isMinor)?.field).toBe(field)
})

test('money is whole naira', () => expect([naira(50000), naira(null)]).toEqual(['₦50,000', '₦0']))
