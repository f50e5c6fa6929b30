/*
 * Starts competing calls together against a town that `busy-town.ts` provides, and checks that the
 * database lets through no more than it should. The calls are started before the first is awaited;
 * awaiting them one by one would take the race out of the test. Where some must fail, the number
 * from `won` is compared with the places left.
 */
import { expect, test } from 'vitest'
import { town, won } from './busy-town.ts'
import { signedIn } from './town.ts'

const ask = <Answer>(id: string, call: string, ...values: unknown[]) =>
  town.ask<Answer>(signedIn(id), call, ...values)

test('two members who ask each other at once get one chat', async () => {
  // A race need not show in a single try, so five fresh pairs have a go.
  for (let round = 0; round < 5; round++) {
    const [ada, bola] = [(await town.member()).id, (await town.member()).id]
    const request = (from: string, to: string) =>
      ask<string>(from, `tav_chat_direct_action('request', $1)`, to)
    const [one, other] = await Promise.all([request(ada, bola), request(bola, ada)])
    expect(one).toBe(other)
    const places = await town.sql('select status from app.chat_places where chat_id = $1 order by status', [
      one,
    ])
    // Both get the same chat, and the request that comes second does not count as accepting the
    // first: one side is still only invited.
    expect(places).toEqual([{ status: 'invited' }, { status: 'joined' }])
  }
})

test('two invitations at once do not pass fifty people, and one message sent twice at once is there once', async () => {
  const creator = (await town.member()).id
  const people = await Promise.all(Array.from({ length: 52 }, async () => (await town.member()).id))
  // The creator and 48 invited people make 49, so the four invitations that follow compete for one
  // place.
  const { id } = await ask<{ id: string }>(creator, `member_group_action('create', null, $1)`, {
    name: 'Everybody',
    colour: 'gold',
    members: people.slice(0, 48),
  })
  const invitations = people
    .slice(48)
    .map((one) => ask(creator, `member_group_action('invite', $1, $2)`, id, { members: [one] }))
  expect(await won(invitations)).toBe(1)

  const message = crypto.randomUUID()
  // The three sends carry the same message id. Each is answered with it as if it had succeeded,
  // but one row is stored.
  const send = () => ask(creator, `tav_chat_send('group', $1, 'Welcome', p_id => $2)`, id, message)
  expect(await Promise.all([send(), send(), send()])).toEqual([message, message, message])
  expect(await town.sql('select body from app.messages where chat_id = $1', [id])).toEqual([
    { body: 'Welcome' },
  ])
})

test('two pages that answer one call at once, and two invitations to its last place, leave one winner each', async () => {
  const people = await Promise.all(Array.from({ length: 5 }, async () => (await town.member()).id))
  const [ada, bola, ...others] = people as [string, string, ...string[]]
  const chats = await Promise.all(
    [bola, ...others].map(async (other) => {
      const chat = await ask<string>(ada, `tav_chat_direct_action('request', $1)`, other)
      await ask(other, `tav_chat_direct_action('accept', thread => $1)`, chat)
      return chat
    }),
  )

  // Ada and Bola hold the call. Three more are invited at once and two get in, which makes four.
  const call = await ask<string>(ada, 'tav_call_start($1)', chats[0])
  const answer = () => ask(bola, `tav_call_group_action($1, 'accept')`, call)
  expect(await won([answer(), answer()])).toBe(1)
  const invite = (member: string) => ask(ada, 'tav_call_invite($1, $2)', call, member)
  expect(await won(others.map(invite))).toBe(2)
})
