import { expect, test } from 'vitest'
import { town, won } from './busy-town.ts'
import { signedIn } from './town.ts'

const count = async (statement: string) => (await town.sql(statement)).length

test('a request that is sent, answered and used several times at once counts once', async () => {
  const moderators = await Promise.all([1, 2].map(() => town.member({ moderator: true })))
  for (let round = 0; round < 5; round++) {
    const { id } = await town.member()
    const host = signedIn(id)
    await Promise.all([1, 2, 3].map(() => town.as(host, `select tav_live_link_request('Cocoa farming')`)))
    const mine = `from tav_live_requests where user_id = '${id}'`
    expect(await count(`select ${mine}`)).toBe(1)

    const [request] = await town.sql<{ request_id: string }>(`select request_id ${mine}`)
    const review = `select tav_live_review_session('${id}', '${request!.request_id}', true, '')`
    expect(await won(moderators.map((one) => town.as(signedIn(one.id, 'aal2'), review)))).toBe(1)

    const [{ id: invitation } = { id: '' }] = await town.sql<{ id: string }>(
      `select id from app.live_invitations where host_id = '${id}'`,
    )
    const plan = `insert into live_sessions (title, starts_at) values ('Cocoa farming', now())`
    const prepare = `select tav_live_invitation_prepare('${invitation}')`
    await Promise.allSettled([plan, prepare, plan, prepare].map((statement) => town.as(host, statement)))
    expect(await count(`select from live_sessions where host_id = '${id}'`)).toBe(1)
  }
})

test('nobody is left waiting at an open door, and one comment at a time is enough', async () => {
  const host = await town.member()
  await town.sql(`
    insert into hosts (user_id) values ('${host.id}');
    insert into tav_live_requests (user_id, reason, status) values ('${host.id}', 'Yam barns', 'approved')`)
  const [{ id } = { id: '' }] = await town.sql<{ id: string }>(
    `insert into live_sessions (host_id, title, starts_at, status) values ('${host.id}', 'Yam barns', now(), 'live') returning id`,
  )
  const [{ token } = { token: '' }] = await town.sql<{ token: string }>(
    `select token from app.live_invitations where session_id = '${id}'`,
  )
  const guests = await Promise.all(Array.from({ length: 12 }, () => town.member()))
  const door = (open: boolean) =>
    town.as(signedIn(host.id), `select tav_meeting_control('${id}', 'waiting', null, null, ${!open})`)
  for (let at = 0; at < guests.length; at += 3) {
    await door(false)
    const come = guests
      .slice(at, at + 3)
      .map((guest) => town.as(signedIn(guest.id), `select tav_live_link_join('${token}')`))
    await Promise.all([...come, door(true)])
    expect(await count(`select from app.live_people where session_id = '${id}' and state = 'waiting'`)).toBe(
      0,
    )
  }

  const say = `insert into live_comments (session_id, body) values ('${id}', 'Good evening')`
  expect(await won([1, 2, 3, 4].map(() => town.as(signedIn(guests[0]!.id), say)))).toBe(1)
})
