import { expect, test } from 'vitest'
import { tokenIn } from './rules'

const token = '0123456789abcdefABCDEF'.padEnd(64, '0')

test.each([
  [`https://tavro.example/#meeting=${token}`, token],
  [` https://www.tavro.example/?from=chat#meeting=${token} `, token],
  [`https://tavro.example/#meeting=${token}0`, ''],
  [`https://tavro.example/#meeting=${token.slice(1)}`, ''],
  [`https://tavro.example/#meeting=${token.slice(1)}g`, ''],
  [`http://tavro.example/#meeting=${token}`, ''],
  [`https://tavro.example:8443/#meeting=${token}`, ''],
  [`https://me:secret@tavro.example/#meeting=${token}`, ''],
  [`https://tavro.example.evil.test/#meeting=${token}`, ''],
  [token, ''],
])('the meeting behind "%s"', (address, found) => {
  expect(tokenIn(address, 'https://tavro.example')).toBe(found)
})
