import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { Caller } from '../../platform/ground.ts'
import { openTown, signedIn, type Town } from './town.ts'

let town: Town
let people: Record<'member' | 'listener' | 'admin' | 'dj', Caller>
/** One show in each state, all of the same DJ. */
const shows = Object.fromEntries(
  ['pending', 'approved', 'live', 'ended'].map((status) => [status, crypto.randomUUID()]),
) as Record<string, string>

beforeAll(async () => {
  town = await openTown()
  people = {
    member: await town.caller(),
    listener: await town.caller({ moderator: true }),
    admin: await town.caller({ owner: true }),
    dj: await town.caller({ moderator: true }),
  }
})
afterAll(() => town.close())

const idOf = ({ claims }: Caller) => claims.sub as string

beforeEach(async () => {
  await town.sql('delete from tav_dj_shows where true')
  for (const [status, id] of Object.entries(shows)) {
    await town.sql(
      `insert into tav_dj_shows (id, title, status, host_id, last_seen) values ($1, $2, $3, $4, now())`,
      [id, `A ${status} show`, status, idOf(people.dj)],
    )
    await town.sql(
      `insert into tav_dj_contacts (show_id, host_id, dj_name, phone) values ($1, $2, 'DJ Cocoa', '+234 803 000 0000')`,
      [id, idOf(people.dj)],
    )
  }
})

const request = `tav_dj_request_simple('Evening songs', '', true, 'DJ Bola', '+234 803 111 1111', '')`
const rights: [what: string, call: string, who: string][] = [
  ['ask for a show', request, 'listener, admin, dj'],
  ['read the list', 'tav_dj_list()', 'listener, admin, dj'],
  ['approve', `tav_dj_action('${shows.pending}', 'approve')`, 'admin'],
  ['decline', `tav_dj_action('${shows.pending}', 'decline')`, 'admin'],
  ['approve what was decided', `tav_dj_action('${shows.approved}', 'approve')`, ''],
  ['begin an approved show', `tav_dj_action('${shows.approved}', 'start')`, 'dj'],
  ['begin one that waits', `tav_dj_action('${shows.pending}', 'start')`, ''],
  ['end a show', `tav_dj_action('${shows.live}', 'end')`, 'dj'],
  ['end it again', `tav_dj_action('${shows.ended}', 'end')`, 'dj'],
  ['say that they record', `tav_dj_action('${shows.live}', 'record-on')`, 'dj'],
  ['enter a live show', `tav_dj_pass('${shows.live}')`, 'listener, admin, dj'],
  ['enter one that has not begun', `tav_dj_pass('${shows.approved}')`, 'dj'],
  ['enter one that is over', `tav_dj_pass('${shows.ended}')`, ''],
  ['say that they listen, too late', `tav_dj_join('${shows.ended}')`, 'listener, admin, dj'],
  ['hear that a show is over', `tav_dj_status('${shows.ended}')`, 'listener, admin, dj'],
  ['write to the show', `tav_dj_comment('${shows.live}', 'Sweet one!')`, 'listener, admin, dj'],
  ['write to one that is over', `tav_dj_comment('${shows.ended}', 'Sweet one!')`, ''],
]
test.each(rights)('%s', async (_, call, who) => {
  expect(await town.whoMay(people, `select ${call}`)).toBe(who)
  const answer = await town.try(signedIn(idOf(people.dj)), `select ${call}`)
  // Whoever signs out in another tab has lost the second step there, and still ends their show.
  if (call.endsWith(`'end')`)) expect(answer).toHaveLength(1)
  else expect(answer).toContain('moderators only')
})

const listOf = async (caller: Caller) => {
  const list = await town.ask<{ title: string; on_air: boolean; contact: object | null }[]>(
    caller,
    'tav_dj_list()',
  )
  return list.map(({ title, on_air, contact }) =>
    [title, on_air && 'on air', contact && 'contact'].filter(Boolean).join(', '),
  )
}

test('everybody reads what concerns them', async () => {
  expect(await listOf(people.listener)).toEqual(['A live show, on air'])
  expect((await listOf(people.admin)).sort()).toEqual(['A live show, on air', 'A pending show, contact'])
  expect(await listOf(people.dj)).toHaveLength(4)
  expect(await town.whoMay(people, 'select from tav_dj_contacts')).toBe('listener, admin, dj')
  await town.sql(`update tav_dj_shows set last_seen = now() - interval '90 seconds' where status = 'live'`)
  expect(await listOf(people.listener)).toEqual([])
})

test('the page gets only what was written since it asked last', async () => {
  const status = (after: number) =>
    town.ask<{ listeners: number; comments: { id: number; body: string }[] }>(
      people.dj,
      'tav_dj_status($1, $2)',
      shows.live,
      after,
    )
  await town.ask(people.listener, 'tav_dj_join($1)', shows.live)
  // The answer to the second got lost: the page sends it again under the same id.
  const [one, two] = [crypto.randomUUID(), crypto.randomUUID()]
  for (const [id, body] of [
    [one, 'One'],
    [two, 'Two'],
    [two, 'Two'],
  ])
    await town.ask(people.listener, 'tav_dj_comment($1, $2, $3)', shows.live, body, id)
  const { listeners, comments } = await status(0)
  expect([listeners, comments.map(({ body }) => body)]).toEqual([1, ['Two', 'One']])
  expect((await status(comments[1]!.id)).comments).toEqual([comments[0]])
})

const mayHear = (caller: Caller) =>
  town
    .sql<{ may: string[] | null }>(`select srv_room_rights($1, $2) as may`, [
      `show-${shows.live}`,
      idOf(caller),
    ])
    .then(([row]) => row!.may)

test('the room lets in whom the show is for, and lets the DJ alone send', async () => {
  expect(await Promise.all([people.dj, people.listener, people.member].map(mayHear))).toEqual([
    ['microphone'],
    [],
    null,
  ])
})

test('whoever is no moderator any more leaves the room, and a DJ’s show ends with them', async () => {
  const [dj, listener] = [await town.caller({ moderator: true }), await town.caller({ moderator: true })]
  await town.sql(`update tav_dj_shows set host_id = $1 where status = 'live'`, [idOf(dj)])
  await town.ask(listener, 'tav_dj_join($1)', shows.live)
  await town.sql('delete from admins where user_id = $1', [idOf(listener)])
  await town.sql(`insert into bans (user_id, reason) values ($1, 'Insults')`, [idOf(dj)])
  const room = `show-${shows.live}`
  expect(await town.sql('select member_id from app.room_orders where room = $1 order by id', [room])).toEqual(
    [{ member_id: idOf(listener) }, { member_id: null }],
  )
  expect(await town.sql('select status from tav_dj_shows where id = $1', [shows.live])).toEqual([
    { status: 'ended' },
  ])
})

test('a DJ’s phone number goes with their details, and what waits is cancelled', async () => {
  const dj = await town.caller({ moderator: true })
  const show = await town.ask<string>(dj, request)
  await town.as(dj, 'delete from profiles where id = auth.uid() returning id')
  await town.as(dj, 'delete from members where user_id = auth.uid() returning user_id')
  expect(await town.sql('select from tav_dj_contacts where show_id = $1', [show])).toEqual([])
  expect(await town.sql('select status from tav_dj_shows where id = $1', [show])).toEqual([
    { status: 'cancelled' },
  ])
})
