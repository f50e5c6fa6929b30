/*
 * Checks the calendar of the town: who may suggest, publish and answer events, which values the
 * table refuses, and how tickets are sold and given back. Four events with fixed ids, one for each
 * state that matters, are inserted at the start and used throughout. Later tests build on these
 * rows, above all on the paid ticket of `buyer` and the waiting suggestion of `author`.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Caller } from '../../platform/ground.ts'
import { openTown, signedIn, type Town, visitor } from './town.ts'

const open = '90000000-0000-4000-8000-000000000001'
const over = '90000000-0000-4000-8000-000000000002'
const paid = '90000000-0000-4000-8000-000000000003'
const waiting = '90000000-0000-4000-8000-000000000004'

let town: Town
let people: Record<string, Caller>
let author: string
let buyer: string

beforeAll(async () => {
  town = await openTown()
  author = (await town.member()).id
  buyer = (await town.member()).id
  const [suspended, moderator] = [
    await town.member({ suspended: true }),
    await town.member({ moderator: true }),
  ]
  people = {
    visitor,
    newcomer: await town.caller({ photo: false }),
    author: signedIn(author),
    buyer: signedIn(buyer),
    suspended: signedIn(suspended.id),
    'moderator without the second step': signedIn(moderator.id),
    moderator: signedIn(moderator.id, 'aal2'),
  }
  // None of these events has an end. The one that began an hour ago still counts as on, the one of
  // four hours ago as over. The 150000 kobo are the ₦1,500 that the messages below speak of. The
  // payment is inserted directly and serves as the ticket of `buyer`. The reply of the suspended
  // member is the single one, which the count of 1 coming and 1 from abroad relies on.
  await town.sql(`
    insert into town_events (id, kind, title, starts_at, status, price_kobo, created_by) values
      ('${open}', 'festival', 'Arkelo Day', now() - interval '1 hour', 'published', 0, null),
      ('${over}', 'meeting', 'Old meeting', now() - interval '4 hours', 'published', 0, null),
      ('${paid}', 'other', 'Dinner', now() + interval '1 day', 'published', 150000, null),
      ('${waiting}', 'other', 'Quiz night', now() + interval '1 day', 'pending', 0, '${author}');
    insert into town_event_rsvps values ('${open}', '${suspended.id}', 'abroad');
    insert into app.payments (payer_id, email, purpose, target, amount, state)
      values ('${buyer}', 'b@arkelo.test', 'event_fee', '${paid}', 150000, 'paid')`)
})
afterAll(() => town.close())

const everyone = 'visitor, newcomer, author, buyer, suspended, moderator without the second step, moderator'
/**
 * A moderator who has not taken the second step is in this list and not in those for moderators
 * alone, so they count as an ordinary member.
 */
const members = 'author, buyer, moderator without the second step, moderator'
const add = (status: string, price = 0) =>
  `insert into town_events (kind, title, starts_at, status, price_kobo)
   values ('other', 'Market day', now(), '${status}', ${price}) returning id`
const come = (event: string) =>
  `insert into town_event_rsvps (event_id, coming_from) values ('${event}', 'arkelo') returning event_id`

// The changes end in `returning` because a row policy that hides a row raises no error: the update
// or delete just touches nothing. The returned row shows that it worked. Several callers may
// delete or answer the same event, so what one of them does must not remain for the next.
test.each<[what: string, statement: () => string, who: string]>([
  ['read what is on', () => `select from town_events where id = '${open}'`, everyone],
  ['read a suggestion', () => `select from town_events where id = '${waiting}'`, 'author, moderator'],
  ['suggest', () => add('pending'), members],
  ['publish at once', () => add('published'), 'moderator'],
  ['ask money', () => add('pending', 100), 'moderator'],
  [
    'publish a suggestion',
    () => `update town_events set status = 'published' where id = '${waiting}' returning id`,
    'moderator',
  ],
  ['withdraw it', () => `delete from town_events where id = '${waiting}' returning id`, 'author, moderator'],
  ['delete what is on', () => `delete from town_events where id = '${open}' returning id`, 'moderator'],
  ['come', () => come(open), members],
  ['come to what is over', () => come(over), ''],
  ['come without a ticket', () => come(paid), 'buyer'],
  ['know who comes', () => `select from town_event_rsvps where event_id = '${open}'`, 'suspended'],
  [
    'take it back',
    () => `delete from town_event_rsvps where event_id = '${open}' returning event_id`,
    'suspended',
  ],
  [
    'know how many come',
    () => `select from town_event_counts() where coming = 1 and from_abroad = 1`,
    everyone,
  ],
  [
    'move a reply to another event',
    () => `update town_event_rsvps set event_id = '${paid}' where true returning event_id`,
    '',
  ],
])('%s', async (_, statement, who) => {
  expect(await town.whoMay(people, statement())).toBe(who)
})

test.each([
  ['a day that no calendar has', `'Market day', 'infinity', null`],
  ['the year 27', `'Market day', '0027-05-01', null`],
  ['no end', `'Market day', now(), 'infinity'`],
  ['a title of spaces', `'     ', now(), null`],
])('nobody suggests an event with %s', async (_, values) => {
  // PostgreSQL itself accepts all of these values, `infinity` included, so the checks of the table
  // have to stop them.
  const insert = `insert into town_events (kind, title, starts_at, ends_at) values ('other', ${values})`
  expect(await town.try(people.buyer!, insert)).toContain('check constraint')
})

test('an answer is not changed faster than by hand', async () => {
  const change = `update town_event_rsvps set coming_from = 'nigeria' where event_id = '${open}'`
  await town.as(people.buyer!, come(open))
  // However long a busy machine takes for sixty of them.
  await town.sql(`update app.paces set ends_at = 'infinity'`)
  // The first answer and these 59 changes make sixty, and the next one is refused. A change counts
  // even when it writes the value that is there already.
  for (let i = 1; i < 60; i++) await town.as(people.buyer!, change)
  await expect(town.as(people.buyer!, change)).rejects.toThrow('too fast')
})

test('three suggestions of a member may wait, not four', async () => {
  // One statement inserts all three, so they are accepted or refused together. `buyer` has nothing
  // waiting and gets three. `author` has the quiz night waiting already, which would make four, so
  // none goes in.
  const three = Array(3).fill(`('other', 'Market day', now())`).join()
  const insert = `insert into town_events (kind, title, starts_at) values ${three} returning id`
  expect(await town.try(people.buyer!, insert)).toHaveLength(3)
  expect(await town.try(people.author!, insert)).toContain('permission')
})

test('a ticket brings a place on the list, and a second one is shown to moderators', async () => {
  const begin = `select tav_pay_begin('event_fee', 1500, 'a@arkelo.test', '${paid}') ->> 'reference' as reference`
  // Both purchases begin before either payment is heard of. Once a ticket is paid, a new purchase
  // is refused, as the next test shows, so this is how a member can come to pay twice.
  const tickets = [await town.as(people.author!, begin), await town.as(people.author!, begin)]
  const logged = () => town.sql(`select from mod_log where action = 'must give back a second ticket of'`)
  for (const [index, [ticket]] of tickets.entries()) {
    await town.sql(`select srv_payment_heard($1, 'success', 150000, 'NGN')`, [ticket!.reference])
    // `index` is also the number of entries expected: 0 after the first payment, which is in
    // order, and 1 after the second.
    expect(await logged()).toHaveLength(index)
  }
  expect(await town.sql(`select title, line from member_notices where user_id = '${author}'`)).toEqual([
    {
      title: 'Your ₦1,500 for “Dinner” comes back',
      line: 'You had paid for this event before. Your ticket is valid.',
    },
  ])
  const mine = `select coming_from from town_event_rsvps where event_id = '${paid}'`
  // The author never answered this event. The payment alone put them on the list, as coming from
  // `arkelo`.
  expect(await town.as(people.author!, mine)).toEqual([{ coming_from: 'arkelo' }])
})

// Each attempt offers 100, which is not the price of any of these events. `buyer` is nevertheless
// told of the ticket and not of the price, so the ticket is checked first. The case about the
// price needs somebody without a ticket, hence `moderator`.
test.each([
  ['free', open, 'buyer', 'This event is free.'],
  ['past', over, 'buyer', 'This event has passed.'],
  ['waiting', waiting, 'buyer', 'This event is no longer on the calendar.'],
  ['paid already', paid, 'buyer', 'You have a ticket already.'],
  ['at another price', paid, 'moderator', 'The price is now ₦1,500.'],
])('no ticket is sold for an event that is %s', async (_, event, who, refused) => {
  const begin = `select tav_pay_begin('event_fee', 100, 'b@arkelo.test', '${event}')`
  expect(await town.try(people[who]!, begin)).toContain(refused)
})

test('moderators are told whose tickets to give back when an event is deleted before its time', async () => {
  // Makes a published event and a settled payment for it in one statement, since the payment needs
  // the id of the event. A negative interval such as `-1 day` puts the event in the past.
  const sold = (starts: string) =>
    town.sql(
      `with event as (
         insert into town_events (kind, title, starts_at, status, price_kobo)
         values ('other', 'Concert', now() + interval '${starts}', 'published', 10000) returning id
       )
       insert into app.payments (payer_id, email, purpose, target, amount, state)
         select '${buyer}', 'b@arkelo.test', 'event_fee', id, 10000, 'settled' from event`,
    )
  await sold('1 day')
  await sold('-1 day')
  // Deletes both concerts at once. One entry is expected, for the concert of tomorrow; the ticket
  // for yesterday's has been used up.
  await town.as(people.moderator!, `delete from town_events where title = 'Concert'`)
  const logged = await town.sql(`select target_user from mod_log where action = 'must give back a ticket of'`)
  expect(logged).toEqual([{ target_user: buyer }])
})
