/*
 * Checks who may read and share birthdays, which birthdays a given day celebrates, and when open
 * pages are told of a change. Ada's birthday is set to the current day of the town, and she is the
 * one person on today's list until the last test takes her off it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Caller } from '../../platform/ground.ts'
import { openTown, signedIn, type Town, visitor } from './town.ts'

let town: Town
let people: Record<string, Caller>
let ada: string

beforeAll(async () => {
  town = await openTown()
  ada = (await town.member({ firstName: 'Ada' })).id
  people = {
    visitor,
    newcomer: await town.caller({ photo: false }),
    ada: signedIn(ada),
    other: await town.caller(),
    suspended: await town.caller({ suspended: true }),
    moderator: await town.caller({ moderator: true }),
  }
  // The day comes from `app.lagos_day()`, as a date from the clock of the machine could be another
  // one around midnight.
  await town.sql(`
    insert into birthday_preferences
      select '${ada}', extract(day from app.lagos_day()), extract(month from app.lagos_day()), true`)
})
afterAll(() => town.close())

test.each([
  [
    'know who celebrates today',
    `select from birthday_today()`,
    'visitor, newcomer, ada, other, suspended, moderator',
  ],
  ['read what a member has chosen', `select from birthday_preferences`, 'ada'],
  ['share a birthday', `select set_my_birthday(29, 2, true)`, 'ada, other, moderator'],
  [
    'stop sharing it',
    `select set_my_birthday(null, null, false)`,
    'newcomer, ada, other, suspended, moderator',
  ],
  ['share a day that no year has', `select set_my_birthday(30, 2, true)`, ''],
  ['share nothing', `select set_my_birthday(null, null, true)`, ''],
  [
    'write past the function',
    `update birthday_preferences set enabled = false where true returning user_id`,
    '',
  ],
])('%s', async (_, statement, who) => {
  expect(await town.whoMay(people, statement)).toBe(who)
})

test.each([
  ['2027-02-28', 29],
  ['2028-02-28', 28],
  ['2028-02-29', 29],
  ['2027-03-31', 31],
])('on %s the last birthday celebrated is that of day %d', async (day, last) => {
  // 2027 has no 29 February, so its 28th also celebrates those born on the 29th and the answer is
  // 29. In the leap year 2028 the 28th answers 28, and the 29th has its own day.
  expect(await town.sql(`select app.last_birthday('${day}') as last`)).toEqual([{ last }])
})

test('open pages hear of a change of today’s list, and of no other day', async () => {
  const changes = async () =>
    (await town.sql<{ changes: number }>('select changes from tav_birthday_news'))[0]?.changes
  const before = await changes()
  // Forty days ahead is never today's date, whatever the month, so sharing that birthday must
  // leave the count as it was.
  const [later] = await town.sql<{ day: number; month: number }>(
    'select extract(day from day)::int as day, extract(month from day)::int as month from (select app.lagos_day() + 40 as day) later',
  )
  await town.as(people.other!, 'select set_my_birthday($1, $2, true)', [later!.day, later!.month])
  expect(await changes()).toBe(before)
  await town.as(people.ada!, 'select set_my_birthday(null, null, false)')
  // Exactly one more: Ada was on today's list, and leaving it is a single change.
  expect(await changes()).toBe(before! + 1)
  expect(await town.as(visitor, 'select from birthday_today()')).toEqual([])
})
