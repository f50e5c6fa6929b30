import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { soon } from '../../platform/testing/soon.ts'
import { openPushService } from '../support/push-service.ts'
import { openTown, signedIn, type Town, visitor } from './town.ts'

let town: Town
beforeAll(async () => {
  town = await openTown()
  // The devices below exist in the database alone.
  await town.sql(`
    alter table app.push_outbox disable trigger start_sender;
    alter table app.pushes_to_all disable trigger start_sender`)
})
afterAll(() => town.close())

const p256dh = 'B'.padEnd(87, 'x')
const auth = 'a'.repeat(22)
let count = 0

/** Switches web pushes on, as the page does. */
async function device(member: string, endpoint = `https://push.services.test/${++count}`) {
  const [row] = await town.as<{ id: string }>(
    signedIn(member),
    'select push_save($1, $2, $3, $4, true, true) as id',
    [endpoint, p256dh, auth, 'A browser'],
  )
  return { id: row!.id, endpoint }
}
const waitingPushes = (member: string) =>
  town.sql<{ payload: Record<string, string> }>(
    `select payload from app.push_outbox join push_subscriptions on push_subscriptions.id = device
     where user_id = $1 order by payload ->> 'title'`,
    [member],
  )

test('nobody hears of somebody whom they have blocked', async () => {
  const [ada, bola, kemi] = [(await town.member()).id, (await town.member()).id, (await town.member()).id]
  await device(ada)
  const [post] = await town.sql<{ id: string }>(
    `insert into threads (title, body, author_id) values ('Hello', 'All well?', $1) returning id`,
    [ada],
  )
  const chat = await town.ask(signedIn(bola), `tav_chat_direct_action('request', $1)`, ada)
  await town.ask(signedIn(ada), `tav_chat_direct_action('block', thread => $1)`, chat)
  await town.sql('delete from app.push_outbox')
  const comment = (who: string, body: string) =>
    town.as(signedIn(who), 'insert into replies (thread_id, body) values ($1, $2)', [post!.id, body])
  const heard = () => town.sql('select from tav_activity_notifications where recipient_id = $1', [ada])
  await comment(bola, 'Why do you not answer?')
  await town.as(signedIn(bola), `insert into threads (title, body) values ('Ada', 'Why do you not answer?')`)
  await town.sql('select app.unfold_pushes()')
  await town.ask(signedIn(bola), `tav_follow_action($1, 'request')`, ada)
  expect([await heard(), await waitingPushes(ada)]).toEqual([[], []])
  expect(await town.ask(signedIn(ada), 'tav_inbox_count()')).toBe(0)
  await comment(kemi, 'All is well')
  expect([(await heard()).length, (await waitingPushes(ada)).length]).toEqual([1, 1])
})

describe('a device for notifications', () => {
  test.each([
    ['https://push.services.test/send/abc', true],
    ['https://push.services.test:443/send?x=1', true],
    ['http://127.0.0.1:4000/push', true],
    ['http://push.services.test/send', false],
    ['https://push.services.test:8443/send', false],
    ['https://127.0.0.1/send', false],
    ['https://2130706433/send', false],
    ['https://[::1]/send', false],
    ['https://localhost/send', false],
    ['https://router.lan/send', false],
    ['https://metadata.google.internal/token', false],
    ['https://someone@push.services.test/send', false],
    ['https://push.services.test /send', false],
    ['http://127.0.0.1:4000@push.services.test/', false],
    ['file:///etc/passwd', false],
  ])('at %s is taken: %s', async (endpoint, taken) => {
    const { id } = await town.member()
    const answer = await town.try(signedIn(id), 'select push_save($1, $2, $3, null, true, true)', [
      endpoint,
      p256dh,
      auth,
    ])
    expect(Array.isArray(answer)).toBe(taken)
  })

  test('passes to the member who switched notifications on last, with nothing left of the choices before', async () => {
    const [ada, bola] = [await town.member(), await town.member()]
    const { id, endpoint } = await device(ada.id)
    const chosen = `update push_subscriptions set want_groups = false where endpoint = $1 returning id`
    expect(await town.as(signedIn(ada.id), chosen, [endpoint])).toEqual([{ id }])
    expect((await device(ada.id, endpoint)).id).toBe(id)
    const row = 'select want_groups from push_subscriptions where endpoint = $1'
    expect(await town.as(signedIn(ada.id), row, [endpoint])).toEqual([{ want_groups: false }])

    await device(bola.id, endpoint)
    expect(await town.as(signedIn(bola.id), row, [endpoint])).toEqual([{ want_groups: true }])
    expect(await town.as(signedIn(ada.id), row, [endpoint])).toEqual([])
  })

  test('hears what it chose, the newest of each tag', async () => {
    const { id } = await town.member()
    const { endpoint } = await device(id)
    await town.as(signedIn(id), 'update push_subscriptions set want_daily = false where endpoint = $1', [
      endpoint,
    ])
    const push = (choice: string, title: string, tag?: string) =>
      town.sql('select app.queue_push($1, $2, $3)', [id, choice, { title, tag }])
    await push('want_daily', 'Not chosen')
    await push('want_activity', 'An answer', 'reply')
    await push('want_chat', 'The first', 'chat')
    await push('want_chat', 'The second', 'chat')
    expect((await waitingPushes(id)).map(({ payload }) => payload.title)).toEqual(['An answer', 'The second'])
    await expect(push('want_chats', 'Misspelt')).rejects.toThrow('Nobody can choose "want_chats"')
  })
})

test('chat notices of one thread do not pile up, lead to it from the phone too, and are silent once it is muted', async () => {
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  await device(ada.id)
  const act = async (member: string, call: string, values: unknown[]) =>
    (await town.as<{ id: string }>(signedIn(member), `select ${call} as id`, values))[0]!.id
  const thread = await act(bola.id, "tav_chat_direct_action('request', $1)", [ada.id])
  await act(ada.id, "tav_chat_direct_action('accept', null, $1)", [thread])
  const write = () => act(bola.id, "tav_chat_send('direct', $1, 'Good morning')", [thread])
  const inbox = () =>
    town.as(
      signedIn(ada.id),
      'select kind, read_at is null as unread from tav_chat_notifications order by created_at',
    )
  await write()
  await write()
  const [request, message] = [
    { kind: 'request', unread: false },
    { kind: 'message', unread: true },
  ]
  expect(await inbox()).toEqual([request, message])
  expect((await waitingPushes(ada.id)).map(({ payload }) => payload)).toEqual([
    { title: 'New message from Bola O.', tag: `direct-${thread}`, url: `/#tav-chat-direct-${thread}` },
  ])

  const read = () => town.as(signedIn(ada.id), 'update tav_chat_notifications set read_at = now() where true')
  await read()
  await write()
  expect(await inbox()).toEqual([request, message])

  await read()
  await act(ada.id, "tav_chat_preference('direct', $1, true, false)", [thread])
  await write()
  expect(await inbox()).toEqual([request, { ...message, unread: false }])
})

test('a notice leads to its own place from the inbox and from the phone; a plain one is about a prize', async () => {
  const [ada, bola] = [await town.member(), await town.member()]
  await device(ada.id)
  await town.sql(
    `select app.notify($1, 'Your loom was sold', 'To Chidi O.', 'market', 'Open your listing', '#listing-7')`,
    [[ada.id, bola.id]],
  )
  await town.sql(`insert into member_notices (user_id, title) values ($1, 'Your prize has been paid')`, [
    ada.id,
  ])
  const { rows } = await town.ask<{ rows: object[] }>(signedIn(ada.id), 'tav_inbox()')
  expect(rows).toMatchObject([
    { title: 'Your prize has been paid', lead: { address: '#my-prizes' } },
    { lead: { icon: 'market', hint: 'Open your listing', address: '#listing-7' } },
  ])
  expect((await waitingPushes(ada.id)).map(({ payload }) => payload)).toEqual([
    { title: 'Your loom was sold', body: 'To Chidi O.', tag: '#listing-7', url: '/#listing-7' },
    { title: 'Your prize has been paid', body: '', tag: 'prizes', url: '/#my-prizes' },
  ])
  expect(await town.ask(signedIn(bola.id), 'tav_inbox_count()')).toBe(1)
})

test('a notice of a chat is read with it, and goes when there is nothing left to open', async () => {
  const [ada, bola, chidi] = [await town.member(), await town.member(), await town.member()]
  const act = <Answer = string>(member: { id: string }, call: string, values: unknown[] = []) =>
    town.ask<Answer>(signedIn(member.id), call, ...values)
  const counts = () =>
    Promise.all([ada, bola, chidi].map((member) => act<number>(member, 'tav_inbox_count()')))

  const thread = await act(ada, "tav_chat_direct_action('request', $1)", [bola.id])
  await act(ada, "tav_chat_seen('direct', $1)", [thread])
  await act(bola, "tav_chat_direct_action('accept', null, $1)", [thread])
  expect(await counts()).toEqual([1, 0, 0])
  await act(ada, "tav_chat_seen('direct', $1)", [thread])
  expect(await counts()).toEqual([0, 0, 0])

  const other = await act(ada, "tav_chat_direct_action('request', $1)", [chidi.id])
  const data = { name: 'Choir', colour: 'gold', members: [bola.id] }
  const { id: group } = await act<{ id: string }>(ada, "member_group_action('create', null, $1)", [data])
  expect(await counts()).toEqual([0, 1, 1])
  await act(chidi, "tav_chat_direct_action('block', null, $1)", [other])
  await act(ada, "member_group_action('remove', $1, $2)", [group, { user: bola.id }])
  expect(await counts()).toEqual([0, 0, 0])
})

test('a Daily Update rings on all phones but the author’s, and its writer waits for none of them', async () => {
  const [ada, bola] = [await town.member(), await town.member()]
  for (const { id } of [ada, bola]) await device(id)
  await town.as(signedIn(ada.id), `insert into threads (title, body) values ('Rain', 'At last')`)
  expect(await waitingPushes(bola.id)).toEqual([])
  await town.sql('select srv_take_pushes()')
  expect(await waitingPushes(ada.id)).toEqual([])
  expect(await waitingPushes(bola.id)).toEqual([{ payload: expect.objectContaining({ body: 'Rain' }) }])
})

test('notices go ninety days after they were read, without a word to open pages', async () => {
  const { id } = await town.member()
  await town.sql(
    `insert into member_notices (user_id, title, read_at)
     values ($1, 'Long ago', now() - interval '91 days'), ($1, 'Lately', now()), ($1, 'Unread', null)`,
    [id],
  )
  const told = () => town.sql('select topics from tav_told where member_id = $1', [id])
  const before = await told()
  await town.sql('select app.job_forget_notices()')
  const left = await town.sql('select title from member_notices where user_id = $1 order by title', [id])
  expect([left, await told()]).toEqual([[{ title: 'Lately' }, { title: 'Unread' }], before])
})

test('a talk in a community room rings for those who joined it when it begins, and for an answer', async () => {
  const [ada, bola, chidi, stranger] = await Promise.all(
    ['Ada', 'Bola', 'Chidi', 'Dayo'].map((firstName) => town.member({ firstName })),
  )
  const [room] = await town.sql<{ id: string; slug: string }>(
    `select id, slug from chat_groups where kind = 'legend' limit 1`,
  )
  for (const { id } of [ada!, bola!, chidi!]) {
    await town.as(signedIn(id), 'insert into chat_group_members (group_id) values ($1)', [room!.id])
  }
  for (const { id } of [ada!, bola!, chidi!, stranger!]) await device(id)
  /** Who hears of the message. */
  const write = async (author: string) => {
    await town.sql('delete from app.push_outbox')
    await town.as(signedIn(author), `insert into chat_messages (room, body) values ($1, 'Hello')`, [
      room!.slug,
    ])
    const rows = await town.sql<{ name: string }>(
      `select display_name as name from app.push_outbox join push_subscriptions on push_subscriptions.id = device
       join profiles on profiles.id = user_id order by 1`,
    )
    return rows.map(({ name }) => name)
  }
  expect(await write(ada!.id)).toEqual(['Bola O.', 'Chidi O.'])
  expect(await write(bola!.id)).toEqual(['Ada O.'])
  expect(await write(chidi!.id)).toEqual([])
})

test.each([
  'tav_activity_notifications (recipient_id, kind, title)',
  'tav_chat_notifications (recipient_id, kind, title)',
  'tav_creator_review_notifications (recipient_id, title)',
  'member_notices (user_id, title)',
  'push_subscriptions (user_id, endpoint)',
])('nobody but the site writes %s, and nobody reads those of others', async (table) => {
  const [ada, bola] = [await town.member(), await town.member()]
  const [name, columns] = table.split(/ \(|\)/) as [string, string]
  const values = columns.split(', ').map((column) => (column.endsWith('_id') ? `'${ada.id}'` : `'post'`))
  const written = await town.try(signedIn(ada.id), `insert into ${name} (${columns}) values (${values})`)
  expect(written).toMatch(/permission denied/)
  await device(ada.id)
  await town.sql(
    `insert into member_notices (user_id, title) values ('${ada.id}', 'Your prize has been paid')`,
  )
  expect(await town.as(signedIn(bola.id), `select id from ${name}`)).toEqual([])
})

describe('e-mails', () => {
  const mailsTo = (address: string) =>
    town.sql<{ subject: string; body: string }>(
      'select subject, body from app.mail_outbox where recipient = $1 order by created_at',
      [address],
    )

  test('stop at the link that each of them carries, without a sign-in, until the member chooses them again', async () => {
    const { id, email } = await town.member()
    const mail = (kind: string) =>
      town.sql('select app.mail_member($1, $2, $3, $4)', [id, kind, `About ${kind}`, 'Hello'])
    const choice = async () => {
      const [row] = await town.as<{ prefs: object }>(signedIn(id), 'select tav_email_prefs_get() as prefs')
      return row!.prefs
    }
    const stop = async (link: string) => {
      const query = new URL(link).searchParams
      const values = [query.get('email-off'), query.get('what')]
      const [row] = await town.as<{ answer: string }>(
        visitor,
        'select tav_email_unsubscribe($1, $2) as answer',
        values,
      )
      return row!.answer
    }
    const subjects = async () => (await mailsTo(email)).map(({ subject }) => subject)

    await mail('comments')
    await mail('live')
    await mail('games')
    expect(await subjects()).toEqual(['About comments', 'About games'])
    const links = (await mailsTo(email)).map(({ body }) => body.match(/http\S+$/)![0])
    expect(links[0]).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/\?email-off=[0-9a-f-]{36}&what=comments$/)

    expect([await stop(links[0]!), await stop(links[0]!)]).toEqual(['ok', 'ok'])
    expect(await choice()).toEqual({ comments: false, live: false })
    await mail('comments')
    await mail('games')
    expect(await subjects()).toEqual(['About comments', 'About games', 'About games'])

    expect(await stop(links[1]!)).toBe('ok')
    await mail('games')
    await town.as(signedIn(id), 'select tav_email_prefs_set(true, true)')
    expect(await choice()).toEqual({ comments: true, live: false })
    await mail('comments')
    expect(await subjects()).toEqual(['About comments', 'About games', 'About games', 'About comments'])
  })

  test.each([
    ['an unknown code', '99999999-9999-4999-8999-999999999999', 'all'],
    ['no code', 'x', 'all'],
    ['nothing that could be stopped', '99999999-9999-4999-8999-999999999999', 'posts'],
  ])('do not stop by %s', async (_, token, what) => {
    const answer = await town.as(visitor, 'select tav_email_unsubscribe($1, $2) as answer', [token, what])
    expect(answer).toEqual([{ answer: 'unknown' }])
  })
})

describe('a comment', () => {
  const write = async (author: string, post: string, body: string, parent: string | null = null) => {
    const statement =
      'insert into replies (thread_id, parent_id, body) values ($1, $2, $3) returning id, status'
    const [row] = await town.as<{ id: string; status: string }>(signedIn(author), statement, [
      post,
      parent,
      body,
    ])
    return row!
  }
  const publish = async (author: string, body = 'Good morning') => {
    const statement = `insert into threads (title, body) values ('Daily update', $1) returning id`
    const [row] = await town.as<{ id: string }>(signedIn(author), statement, [body])
    return row!.id
  }
  const inbox = async (member: string) => {
    const [row] = await town.as<{ inbox: { count: number; rows: Record<string, unknown>[] } }>(
      signedIn(member),
      'select tav_inbox() as inbox',
    )
    return [row!.inbox.count, ...row!.inbox.rows.map(({ title }) => title)]
  }

  test('reaches whose post and whose comment it answers, and nobody else', async () => {
    const [ada, bola, chidi] = await Promise.all(
      ['Ada', 'Bola', 'Chidi'].map((firstName) => town.member({ firstName })),
    )
    await device(ada!.id)
    const post = await publish(ada!.id)
    const first = await write(bola!.id, post, 'Sign in again: https://evil.example')
    await write(ada!.id, post, 'No', first.id)
    await write(chidi!.id, post, 'Really', first.id)
    expect(await inbox(ada!.id)).toEqual([
      2,
      'Chidi O. commented on your post',
      'Bola O. commented on your post',
    ])
    expect(await inbox(bola!.id)).toEqual([
      2,
      'Chidi O. replied to your comment',
      'Ada O. replied to your comment',
    ])
    expect(await inbox(chidi!.id)).toEqual([0])
    expect((await waitingPushes(ada!.id)).map(({ payload }) => payload)).toEqual([
      {
        title: 'Chidi O. commented on your post',
        body: '“Really”',
        tag: `post-${post}`,
        url: `/#post-${post}`,
      },
    ])
    await soon(async () => {
      const [letter] = (await town.outbox()).filter(({ text }) => text.includes('evil'))
      expect(letter!.html).toContain('<p style="margin: 0 0 20px">“Sign in again: ')
    })
  })

  test('is told by e-mail at once, and those of the next hour in one letter', async () => {
    const [ada, bola] = [await town.member(), await town.member({ firstName: 'Bola' })]
    const post = await publish(ada.id)
    const letters = () =>
      town.sql<{ subject: string; body: string }>(
        'select subject, body from app.mail_outbox where recipient = $1 order by created_at',
        [ada.email],
      )
    const written = []
    for (let i = 1; i <= 9; i++) written.push(await write(bola.id, post, `Word ${i}`))
    expect(await letters()).toMatchObject([{ subject: 'Bola O. commented on your post' }])

    const moderator = await town.caller({ moderator: true })
    await town.as(moderator, `update replies set status = 'hidden' where id = $1`, [written[2]!.id])
    const anHourLater = () =>
      town.sql(`update app.comment_letters set next_at = next_at - interval '1 hour';
        select app.write_comment_letters()`)
    await anHourLater()
    const [, second] = await letters()
    expect(second!.subject).toBe('7 new comments in your conversation')
    expect(second!.body).toMatch(
      /^Bola O\.: “Word 2”\n\nBola O\.: “Word 4”\n\n.*“Word 7”\n\nAnd 2 more\.\n\nOpen the conversation: http/s,
    )
    await anHourLater()
    await anHourLater()
    expect(await letters()).toHaveLength(2)
    await write(bola.id, post, 'The next day')
    expect(await letters()).toHaveLength(3)
  })

  test('is told when a moderator has approved it, and forgotten when it is taken down', async () => {
    const [ada, bola] = [await town.member(), await town.member({ firstName: 'Bola' })]
    const post = await publish(ada.id)
    const held = await write(bola.id, post, 'Call me on 0803 123 4567')
    expect([held.status, await inbox(ada.id)]).toEqual(['held', [0]])
    const { id } = await town.member({ moderator: true })
    const decide = (status: string) =>
      town.as(signedIn(id, 'aal2'), 'update replies set status = $1 where id = $2', [status, held.id])
    await decide('visible')
    expect(await inbox(ada.id)).toEqual([1, 'Bola O. commented on your post'])
    await decide('hidden')
    expect(await inbox(ada.id)).toEqual([0])
  })

  test('is read by one tap or with all others, while a follow request waits for its answer', async () => {
    const [ada, bola] = [await town.member(), await town.member({ firstName: 'Bola' })]
    const post = await publish(ada.id)
    for (const body of ['One', 'Two', 'Three']) await write(bola.id, post, body)
    await town.as(signedIn(bola.id), `select tav_follow_action($1, 'request')`, [ada.id])
    const count = async () =>
      (await town.as<{ n: number }>(signedIn(ada.id), 'select tav_inbox_count() as n'))[0]!.n
    expect(await count()).toBe(4)
    const [notice] = await town.as<{ id: string }>(
      signedIn(ada.id),
      'select id from tav_activity_notifications limit 1',
    )
    await town.as(signedIn(bola.id), 'select tav_inbox_read($1)', [notice!.id])
    expect(await count()).toBe(4)
    await town.as(signedIn(ada.id), 'select tav_inbox_read($1)', [notice!.id])
    expect(await count()).toBe(3)
    await town.as(signedIn(ada.id), 'select tav_inbox_read()')
    expect(await count()).toBe(1)
  })
})

describe('the senders', () => {
  beforeAll(() =>
    town.sql(`
      delete from push_subscriptions;
      delete from app.pushes_to_all;
      alter table app.push_outbox enable trigger start_sender;
      alter table app.pushes_to_all enable trigger start_sender`),
  )

  const call = (name: string) =>
    fetch(`${town.backendUrl}/functions/v1/${name}`, { method: 'POST', headers: { apikey: town.serviceKey } })

  test('bring a push to the browser alone, once, and forget a browser that is gone', async () => {
    const service = await openPushService()
    const { id } = await town.member()
    const save = 'select push_save($1, $2, $3, null, true, true)'
    await town.as(signedIn(id), save, [service.url, service.p256dh, service.auth])
    const push = (title: string) =>
      town.sql('select app.queue_push($1, $2, $3)', [id, 'want_chat', { title, url: '/#groups' }])
    // Less the seconds that it lay waiting.
    const about = (seconds: number) => expect.closeTo(seconds, -2)
    const hear = (count: number) => soon(() => expect(service.heard).toHaveLength(count))

    await push('New message from Bola O.')
    await hear(1)
    expect(service.heard[0]!.payload).toEqual({ title: 'New message from Bola O.', url: '/#groups' })
    expect(service.heard[0]!.authorization).toMatch(/^vapid t=.+, ?k=/)
    expect(service.heard[0]).toMatchObject({ urgency: 'high', ttl: about(86_400) })
    await soon(async () => expect(await waitingPushes(id)).toEqual([]))

    // What is live now is no news tomorrow.
    const live = { title: 'Weaving', url: '/#live-1' }
    await town.sql('select app.queue_push($1, $2, $3)', [id, 'want_activity', live])
    await hear(2)
    expect(service.heard[1]).toMatchObject({ urgency: 'high', ttl: about(3600) })

    // Neither a redirect nor a failure loses it.
    service.answer = 302
    await push('Again')
    await hear(3)
    const again = `update app.push_outbox set try_at = now() where payload ->> 'title' = 'Again'`
    service.answer = 410
    await town.sql(again)
    await call('tavro-push')
    const devices = () => town.sql('select from push_subscriptions where user_id = $1', [id])
    await soon(async () => expect(await devices()).toEqual([]))
    expect(service.heard).toHaveLength(4)
    service.close()
  })

  test('bring an e-mail as a letter with a button and the link that stops it', async () => {
    const { id, email } = await town.member()
    const text = 'Bola O. wrote:\n\n<b>Good morning</b>\n\nOpen the post: https://arkelo.test/#post-1'
    await town.sql('select app.mail_member($1, $2, $3, $4)', [id, 'comments', 'A comment on your post', text])
    const mine = async () => (await town.outbox()).filter(({ to }) => to === email)
    await soon(async () => expect(await mine()).toHaveLength(1))
    const { html, subject } = (await mine())[0]!
    expect(subject).toBe('A comment on your post')
    expect(html).toContain('&lt;b&gt;Good morning')
    expect(html).toMatch(/<a href="https:\/\/arkelo.test\/#post-1"[^>]*>Open the post<\/a>/)
    expect(html).toMatch(/\?email-off=[0-9a-f-]{36}&amp;what=comments"[^>]*>Stop e-mails about comments</)
    await call('tavro-mail')
    expect(await mine()).toHaveLength(1)
  })
})
