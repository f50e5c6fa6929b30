/*
 * Tests the chat through the functions of the database that members call, with storage and reports
 * beside it: who may do what, direct chats, files and groups. `ask` is used for calls that must
 * succeed, as a refusal makes it throw, and `town.try` where the refusal itself is looked at. The
 * town is shared by the whole file, so tests make their own members and chats and choose message
 * ids that no other test uses. `town.sql` steps in for what a member cannot do, such as suspending
 * someone or making a message older.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { Caller } from '../../platform/ground.ts'
import { openTown, signedIn, type Town, visitor } from './town.ts'

let town: Town
beforeAll(async () => {
  town = await openTown()
})
afterAll(() => town.close())

/**
 * Pads the number to twelve digits, so `uuid(10)` ends in 000000000010. The tests take their
 * numbers in separate tens; using one twice for a message would look like the same message sent
 * again.
 */
const uuid = (number: number) => `40000000-0000-4000-8000-${String(number).padStart(12, '0')}`

/** Calls a function of the chat as this member and gives what it answers. */
const ask = <Answer = string>(id: string, call: string, ...values: unknown[]) =>
  town.ask<Answer>(signedIn(id), call, ...values)

const someone = async () => (await town.member()).id

/** Two members whose chat both have accepted. */
async function friends() {
  const [ada, bola] = [await someone(), await someone()]
  const chat = await ask(ada, `tav_chat_direct_action('request', $1)`, bola)
  await ask(bola, `tav_chat_direct_action('accept', thread => $1)`, chat)
  return { ada, bola, chat }
}

interface Snapshot {
  can_send: boolean
  /**
   * Passed back as `since`, it makes the next snapshot give only the messages that have changed
   * after this one.
   */
  mark: string
  messages: {
    id: string
    body: string
    removed_at: string | null
    attachment: { path: string; size: number } | null
  }[]
  /**
   * About the other side: in a chat of two, the tests find exactly one receipt here.
   */
  receipts: { seen_at: string | null; typing: boolean }[]
}
const snapshot = (id: string, chat: string, since: string | null = null) =>
  ask<Snapshot>(id, `tav_chat_snapshot('direct', $1, $2)`, chat, since)

interface Row {
  id: string
  /**
   * Seen from the member who asks. The same open request is 'sent' for one and 'invited' for the
   * other.
   */
  status: string
  unread: number
  blocked: boolean
  preview: string | null
}
const rowOf = async (id: string, chat: string) =>
  (await ask<Row[]>(id, 'tav_chat_list()')).find((row) => row.id === chat)

/**
 * The three steps depend on each other: the upload call hands out an id and a path, the object
 * must be stored under that path, and the message then names the id. The slot is given back so
 * that a test can look for the file or send it again.
 */
const sendFile = async (id: string, chat: string, message: string) => {
  const slot = await ask<{ id: string; path: string }>(
    id,
    `tav_chat_upload('direct', $1, 'mama.jpg', 'image/jpeg', 1000)`,
    chat,
  )
  const store = `insert into storage.objects (bucket_id, name) values ('tavro-chat', $1)`
  // Stored as the member, not through `town.sql`, so that the rules for storage apply to it.
  await town.as(signedIn(id), store, [slot.path])
  await ask(id, `tav_chat_send('direct', $1, '', $2, p_id => $3)`, chat, slot.id, message)
  return slot
}

test('of the conversations only those come again that have changed', async () => {
  const { ada, bola, chat } = await friends()
  const other = await ask(ada, `tav_chat_direct_action('request', $1)`, await someone())
  const changed = async (id: string, change: () => Promise<unknown>) => {
    // The moment comes from the database, whose clock also stamps the changes. As text it keeps
    // the microseconds that a JavaScript date would cut off.
    const [{ now }] = (await town.sql<{ now: string }>('select clock_timestamp()::text as now')) as [
      { now: string },
    ]
    await change()
    const news = await ask<{ threads: Row[]; count: number }>(id, 'tav_chat_news($1)', now)
    // The ids are those of the changed conversations, while the count covers all that the member
    // has, changed or not.
    return [news.threads.map((row) => row.id), news.count]
  }
  expect(await changed(ada, async () => {})).toEqual([[], 2])
  expect(await changed(ada, () => ask(bola, `tav_chat_send('direct', $1, 'Good morning')`, chat))).toEqual([
    [chat],
    2,
  ])
  expect(await changed(ada, () => ask(ada, `tav_chat_seen('direct', $1)`, chat))).toEqual([[chat], 2])
  expect(await changed(ada, () => ask(ada, `tav_chat_preference('direct', $1, true, false)`, other))).toEqual(
    [[other], 2],
  )
  // A conversation that is gone cannot be among the changed ones. Only the count, falling from 2
  // to 1, tells the page about it.
  expect(
    await changed(ada, () => town.sql('delete from app.chat_places where chat_id = $1', [other])),
  ).toEqual([[], 1])
})

// One group and one unanswered direct chat are set up once, and the table then states for each
// action exactly who succeeds. A new action needs one more row, with the names in the order of
// `people`.
describe('who may do what', () => {
  const [group, message, picture, direct] = [uuid(1), uuid(2), uuid(3), uuid(4)]
  let people: Record<string, Caller>
  let ids: Record<string, string>

  beforeAll(async () => {
    const [creator, member, invited, suspended, stranger] = [
      await someone(),
      await someone(),
      await someone(),
      await someone(),
      await someone(),
    ]
    // Without a photo, this member turns up in none of the lists below, just like the visitor.
    const newcomer = (await town.member({ photo: false })).id
    // An owner with the stronger sign-in who does not belong to the group. The table shows that
    // this gives no way into its messages or reports.
    const admin = (await town.member({ owner: true })).id
    ids = { creator, member, invited, suspended, stranger }
    // `whoMay` lists names in this order, so changing it means changing the expected texts too.
    people = {
      visitor,
      newcomer: signedIn(newcomer),
      stranger: signedIn(stranger),
      'admin outside': signedIn(admin, 'aal2'),
      invited: signedIn(invited),
      member: signedIn(member),
      suspended: signedIn(suspended),
      creator: signedIn(creator),
    }
    await ask(
      creator,
      `member_group_action('create', null, $1, $2)`,
      { name: 'Football', colour: 'navy', members: [member, invited, suspended, stranger] },
      group,
    )
    // The invited one is left without an answer and the stranger declines, so that the group has
    // people in each of these states.
    for (const one of [member, suspended]) await ask(one, `member_group_action('accept', $1)`, group)
    await ask(stranger, `member_group_action('decline', $1)`, group)
    await ask(member, `tav_chat_send('group', $1, 'Training at five', p_id => $2)`, group, message)
    await ask(suspended, `tav_chat_message_action('report', $1)`, message)
    // The direct chat is written straight into the tables and stays unaccepted: the creator has
    // joined and the member is invited. The file gets its row and its object by hand, under the
    // name made of owner and file id.
    await town.sql(`
      insert into app.chats (id, pair)
      select '${direct}', app.pair_of(one, other)
      from (values ('${creator}'::uuid, '${member}'::uuid)) two (one, other);
      insert into app.chat_places (chat_id, member_id, status) values
        ('${direct}', '${creator}', 'joined'), ('${direct}', '${member}', 'invited');
      insert into app.chat_files (id, chat_id, owner_id, name, mime, size) values
        ('${picture}', '${group}', '${creator}', 'team.jpg', 'image/jpeg', 9);
      insert into storage.objects (bucket_id, name) values ('tavro-chat', '${creator}/${picture}');
      insert into bans (user_id) values ('${suspended}')`)
    // Sent after the file's row exists, and needed by the table: now a message uses the picture,
    // so that even its owner may not delete it.
    await ask(creator, `tav_chat_send('group', $1, '', $2)`, group, picture)
  })

  const joined = 'member, suspended, creator'
  // The statements are functions because the table is read while the tests are being collected,
  // before `beforeAll` has filled `ids`. An empty `who` means that nobody may do it. A right also
  // covers repeats: those who have joined may accept again.
  const rights: [what: string, statement: () => string, who: string][] = [
    ['read a group', () => `select tav_chat_snapshot('group', '${group}')`, joined],
    ['read a group in its dialog', () => `select member_group_snapshot('${group}')`, joined],
    [
      'open a file of a group',
      () => `select from storage.objects where name = '${ids.creator}/${picture}'`,
      joined,
    ],
    [
      'take a file away that a message uses',
      () => `delete from storage.objects where name = '${ids.creator}/${picture}' returning id`,
      '',
    ],
    [
      'put a file beside it',
      () =>
        `insert into storage.objects (bucket_id, name) values ('tavro-chat', auth.uid() || '/page.html') returning id`,
      '',
    ],
    ['write to a group', () => `select tav_chat_send('group', '${group}', 'On my way')`, 'member, creator'],
    [
      'react in a group',
      () => `select tav_chat_message_action('react', '${message}', '👍')`,
      'member, creator',
    ],
    ['edit a message', () => `select tav_chat_message_action('edit', '${message}', 'At six')`, 'member'],
    [
      'remove a message of the group',
      () => `select tav_chat_message_action('remove', '${message}')`,
      'member, creator',
    ],
    [
      'report a message',
      () => `select tav_chat_message_action('report', '${message}')`,
      'suspended, creator',
    ],
    ['see what was reported', () => `select tav_chat_moderation('group', '${group}')`, 'creator'],
    ['accept the invitation', () => `select member_group_action('accept', '${group}')`, `invited, ${joined}`],
    ['leave the group', () => `select member_group_action('leave', '${group}')`, 'member, suspended'],
    ['close the group', () => `select member_group_action('close', '${group}')`, 'creator'],
    [
      'invite into the group',
      () => `select member_group_action('invite', '${group}', '{"members": ["${ids.stranger}"]}')`,
      'creator',
    ],
    [
      'take somebody out of the group',
      () => `select member_group_action('remove', '${group}', '{"user": "${ids.member}"}')`,
      'creator',
    ],
    [
      'take the creator out of the group',
      () => `select member_group_action('remove', '${group}', '{"user": "${ids.creator}"}')`,
      '',
    ],
    [
      'make a group',
      () => `select member_group_action('create', null, '{"name": "Choir", "colour": "gold"}')`,
      'stranger, admin outside, invited, member, creator',
    ],
    ['look into a direct chat', () => `select tav_chat_snapshot('direct', '${direct}')`, 'member, creator'],
    [
      'write before the other has accepted',
      () => `select tav_chat_send('direct', '${direct}', 'Hello?')`,
      '',
    ],
    [
      'accept a request',
      () => `select tav_chat_direct_action('accept', thread => '${direct}')`,
      'member, creator',
    ],
    [
      'find members to write to',
      () => `select tav_chat_contacts('')`,
      'stranger, admin outside, invited, member, suspended, creator',
    ],
    [
      'ask a member for a chat',
      () => `select tav_chat_direct_action('request', '${ids.invited}')`,
      'stranger, admin outside, member, creator',
    ],
    ['read the messages past the functions', () => 'select from app.messages', ''],
  ]
  test.each(rights)('%s', async (_, statement, who) => {
    // The rows contain leaving and closing the group, yet later rows expect it open and complete.
    // This holds only as long as `whoMay` undoes what it tries.
    expect(await town.whoMay(people, statement())).toBe(who)
  })
})

describe('a direct chat', () => {
  test('each side sees how a request stands, and one that was declined may only be turned round', async () => {
    const [ada, bola] = [await someone(), await someone()]
    const request = (from: string, to: string) => ask(from, `tav_chat_direct_action('request', $1)`, to)
    const chat = await request(ada, bola)
    const act = (id: string, action: string) =>
      ask(id, `tav_chat_direct_action($1, thread => $2)`, action, chat)
    // Ada's view comes first, then Bola's, as in 'sent / invited'.
    const standing = async () => {
      const rows = [await rowOf(ada, chat), await rowOf(bola, chat)]
      return rows.map((row) => row!.status + (row!.blocked ? ' blocked' : '')).join(' / ')
    }
    expect(await standing()).toBe('sent / invited')
    await act(bola, 'block')
    // A block changes only the blocker's own view. Ada still reads 'sent' and cannot tell that she
    // was blocked; unblocking brings the invitation back.
    expect(await standing()).toBe('sent / joined blocked')
    await act(bola, 'unblock')
    await act(ada, 'block')
    expect(await standing()).toBe('declined blocked / invited')
    await act(ada, 'unblock')

    await act(bola, 'decline')
    expect(await standing()).toBe('declined / declined')
    // Asking again after being declined does not fail: Ada gets the same chat, and nothing in it
    // changes. She learns no more than that.
    expect(await request(ada, bola)).toBe(chat)
    expect(await standing()).toBe('declined / declined')
    // Bola, who declined, may ask. The same chat is used again with the roles exchanged.
    expect(await request(bola, ada)).toBe(chat)
    expect(await standing()).toBe('invited / sent')
    await act(ada, 'accept')
    // The second accept must pass quietly, as a double click would send it.
    await act(ada, 'accept')
    expect(await standing()).toBe('joined / joined')
  })

  test('a block stops words, files, edits and reactions from both sides', async () => {
    const { ada, bola, chat } = await friends()
    // Sent before the block, so that there is a message to react to and to edit afterwards.
    await ask(ada, `tav_chat_send('direct', $1, 'Hello', p_id => $2)`, chat, uuid(10))
    await ask(bola, `tav_chat_direct_action('block', thread => $1)`, chat)
    // The block closes the chat for the one who set it as well. Editing is tried below for Ada
    // alone, since she wrote the message.
    for (const id of [ada, bola]) {
      expect((await snapshot(id, chat)).can_send).toBe(false)
      for (const call of [
        `tav_chat_send('direct', '${chat}', 'Answer me')`,
        `tav_chat_upload('direct', '${chat}', 'a.jpg', 'image/jpeg', 9)`,
        `tav_chat_message_action('react', '${uuid(10)}', '😂')`,
      ])
        expect(await town.try(signedIn(id), `select ${call}`)).toMatch(/^Sending is not available/)
    }
    expect(
      await town.try(signedIn(ada), `select tav_chat_message_action('edit', '${uuid(10)}', 'Answer me')`),
    ).toMatch(/^Sending/)
    await ask(bola, `tav_chat_direct_action('unblock', thread => $1)`, chat)
    expect((await snapshot(ada, chat)).can_send).toBe(true)
  })

  test('what was sent twice is there once, with its file; a removed message gives its file back', async () => {
    const { ada, bola, chat } = await friends()
    const slot = await sendFile(ada, chat, uuid(20))
    // The same message id with the same file again: it must neither fail nor add a message. The
    // list compared below has to have exactly one element, so a copy would show.
    await ask(ada, `tav_chat_send('direct', $1, '', $2, p_id => $3)`, chat, slot.id, uuid(20))
    const { messages } = await snapshot(bola, chat)
    expect(messages).toMatchObject([{ id: uuid(20), body: '', attachment: { path: slot.path, size: 1000 } }])

    const find = `select from storage.objects where name = '${slot.path}'`
    expect(await town.try(signedIn(bola), find)).toHaveLength(1)
    await ask(ada, `tav_chat_message_action('remove', $1)`, uuid(20))
    // For Bola the object is no longer found, which gives no rows and no error. The object itself
    // still exists, as Ada's search shows.
    expect(await town.try(signedIn(bola), find)).toEqual([])
    expect(await town.try(signedIn(ada), find)).toHaveLength(1)
    // The message keeps its place in the chat, emptied of words and file.
    expect((await snapshot(bola, chat)).messages).toMatchObject([{ body: '', attachment: null }])
  })

  // The slot is announced as 3 bytes of text/plain. A charset after the type is accepted, but
  // another size or another type is not.
  test.each([
    ['as announced', 3, 'text/plain;charset=UTF-8', ''],
    ['of 4 MB', 4_000_000, 'text/plain', 'not the file that was announced'],
    ['of another type', 3, 'video/mp4', 'not the file that was announced'],
  ])('a file arrives %s', async (_, size, mimetype, refusal) => {
    const { ada, chat } = await friends()
    const slot = await ask<{ path: string }>(
      ada,
      `tav_chat_upload('direct', $1, 'hello.txt', 'text/plain', 3)`,
      chat,
    )
    // Not awaited yet, because the outcome is judged below: with a `refusal` it must fail with
    // that text, and without one the plain await fails the test if the insert does.
    const arrived = town.sql(
      `insert into storage.objects (bucket_id, name, metadata) values ('tavro-chat', $1, $2)`,
      [slot.path, { size, mimetype }],
    )
    await (refusal ? expect(arrived).rejects.toThrow(refusal) : arrived)
  })

  // The slot is taken while all is well, and then one thing ends the right to use it. The
  // 'blocked' case marks the places of everybody but Ada, in the whole town; later tests do not
  // notice because they make new chats.
  test.each([
    ['suspended', (ada: string) => `insert into bans (user_id) values ('${ada}')`],
    ['blocked', (ada: string) => `update app.chat_places set blocked = true where member_id <> '${ada}'`],
    [
      'restricted',
      (ada: string) =>
        `insert into app.member_limits (member_id, blocked, reason) values ('${ada}', '{media}', 'Adverts')`,
    ],
  ])('whoever is %s stores nothing in a place taken before', async (_, end) => {
    const { ada, chat } = await friends()
    const slot = await ask<{ path: string }>(
      ada,
      `tav_chat_upload('direct', $1, 'a.jpg', 'image/jpeg', 9)`,
      chat,
    )
    const store = `insert into storage.objects (bucket_id, name) values ('tavro-chat', $1)`
    // An empty list means success here, as the insert returns no rows. The same statement is tried
    // again below, so the refusal can only come from what `end` changed.
    expect(await town.try(signedIn(ada), store, [slot.path])).toEqual([])
    await town.sql(end(ada))
    expect(await town.try(signedIn(ada), store, [slot.path])).toMatch('row-level security')
  })

  test('an open page asks for what is new alone', async () => {
    const { ada, bola, chat } = await friends()
    const say = (id: string, words: string, message: string) =>
      ask(id, `tav_chat_send('direct', $1, $2, p_id => $3)`, chat, words, message)
    await say(ada, 'One', uuid(30))
    await say(ada, 'Two', uuid(31))
    expect(await rowOf(bola, chat)).toMatchObject({ unread: 2, preview: 'Two' })
    // Ada's starting point: Bola has not seen anything yet, and the mark stands after both
    // messages.
    const { mark, receipts } = await snapshot(ada, chat)
    expect(receipts).toEqual([{ seen_at: null, typing: false }])

    // The last argument says that Bola is typing, which Ada's next snapshot shows together with
    // the time he saw the chat.
    await ask(bola, `tav_chat_seen('direct', $1, true)`, chat)
    expect(await rowOf(bola, chat)).toMatchObject({ unread: 0 })
    await ask(bola, `tav_chat_message_action('react', $1, '👍')`, uuid(30))
    const news = await snapshot(ada, chat, mark)
    // Message 30 is older than the mark but comes again because of its new reaction. Message 31
    // has not changed and stays away.
    expect(news.messages).toMatchObject([{ id: uuid(30), reactions: [{ emoji: '👍' }] }])
    expect(news.receipts).toMatchObject([{ typing: true, seen_at: expect.any(String) }])

    // The same reaction a second time takes it back. That is a change too, so the message comes
    // once more, with an empty list.
    await ask(bola, `tav_chat_message_action('react', $1, '👍')`, uuid(30))
    expect((await snapshot(ada, chat, news.mark)).messages).toMatchObject([{ reactions: [] }])
  })

  test('messages can be edited for 15 minutes', async () => {
    const { ada, chat } = await friends()
    await ask(ada, `tav_chat_send('direct', $1, 'Helo', p_id => $2)`, chat, uuid(40))
    const edit = `select tav_chat_message_action('edit', '${uuid(40)}', ' Hello ')`
    expect(await town.try(signedIn(ada), edit)).toHaveLength(1)
    // Makes the message 16 minutes older instead of waiting, just past the limit. The same edit
    // has passed a moment before.
    await town.sql(`update app.messages set created_at = created_at - interval '16 minutes' where id = $1`, [
      uuid(40),
    ])
    expect(await town.try(signedIn(ada), edit)).toBe('Messages can be edited for 15 minutes.')
  })

  // The limit is 50 × 1024 × 1024 = 52,428,800 bytes and is itself still allowed; one byte more is
  // refused. An empty last column means that the file is accepted.
  test.each([
    ['image/jpeg', 52_428_800, ''],
    ['audio/ogg', 1, ''],
    ['image/jpeg', 52_428_801, 'Choose a file no larger than 50 MB.'],
    ['text/html', 9, 'Choose a photo, video, audio, PDF, text, ZIP or Word file.'],
    ['image/svg+xml', 9, 'Choose a photo, video, audio, PDF, text, ZIP or Word file.'],
    ['', 9, 'Choose a photo, video, audio, PDF, text, ZIP or Word file.'],
    // Everybody in the chat would load it with each message.
    [`audio/webm;${'x'.repeat(100)}`, 9, 'Choose a photo, video, audio, PDF, text, ZIP or Word file.'],
  ])('a file of type %j with %i bytes: %s', async (type, size, refusal) => {
    const { ada, chat } = await friends()
    const upload = `select tav_chat_upload('direct', $1, 'file', $2, $3)`
    const answer = await town.try(signedIn(ada), upload, [chat, type, size])
    // A refusal arrives as text and success as rows, so rows are turned into an empty text to
    // compare both in one way.
    expect(typeof answer === 'string' ? answer : '').toBe(refusal)
  })

  test('a report names its author to the moderators, again after they have closed it, and tells no words', async () => {
    const { ada, bola, chat } = await friends()
    await ask(ada, `tav_chat_send('direct', $1, 'A secret threat', p_id => $2)`, chat, uuid(50))
    await ask(ada, `tav_chat_send('direct', $1, 'Another one', p_id => $2)`, chat, uuid(51))
    // The report is filed against Ada as a member, not against the message, so her id finds it.
    const open = () => town.sql(`select * from reports where target_id = $1 and resolved_at is null`, [ada])
    await ask(bola, `tav_chat_message_action('report', $1)`, uuid(50))
    const [report] = await open()
    expect(report).toMatchObject({ reporter_id: bola, target_type: 'member' })
    // The moderators learn who reported whom, but the words of the private chat must not be copied
    // into the report.
    expect(JSON.stringify(report)).not.toContain('secret')

    await town.sql('update reports set resolved_at = now() where target_id = $1', [ada])
    // Reporting a message again that was dealt with opens nothing. Another message, reported
    // below, does open a new report.
    await ask(bola, `tav_chat_message_action('report', $1)`, uuid(50))
    expect(await open()).toHaveLength(0)
    await ask(bola, `tav_chat_message_action('report', $1)`, uuid(51))
    expect(await open()).toHaveLength(1)
  })

  test('a day with a message counts for the points', async () => {
    const { ada, chat } = await friends()
    await ask(ada, `tav_chat_send('direct', $1, 'Good morning')`, chat)
    const points = 'select points from app.points(app.lagos_day(), app.lagos_day()) where member = $1'
    // The first and the last day are the same, so this counts today alone. Ada is new and has no
    // other points, so the 1 comes from her message.
    expect(await town.sql(points, [ada])).toEqual([{ points: 1 }])
  })
})

describe('a group', () => {
  // `data` is spread after the colour, so a test can replace the gold. The id may be given;
  // otherwise each group gets a fresh one.
  const create = (id: string, data: object, group = crypto.randomUUID()) =>
    ask<{ id: string }>(id, `member_group_action('create', null, $1, $2)`, { colour: 'gold', ...data }, group)

  test('has fifty people at most, invited ones included', async () => {
    const people: string[] = []
    for (let i = 0; i < 50; i++) people.push(await someone())
    const creator = await someone()
    // The creator and 49 invited people make 50 although nobody has accepted, so the last person
    // is refused until somebody declines.
    const { id } = await create(creator, { name: 'Everybody', members: people.slice(0, 49) })
    const invite = `select member_group_action('invite', $1, $2)`
    expect(await town.try(signedIn(creator), invite, [id, { members: [people[49]] }])).toBe(
      'A group has at most 50 members, invited ones included.',
    )
    await ask(people[0]!, `member_group_action('decline', $1)`, id)
    expect(await town.try(signedIn(creator), invite, [id, { members: [people[49]] }])).toHaveLength(1)
  })

  // In a group of two the number would name who has reported.
  test('tells nobody of reports about their own words, and the moderators of both', async () => {
    const [creator, member] = [await someone(), await someone()]
    const { id } = await create(creator, { name: 'Two of us', members: [member] })
    await ask(member, `member_group_action('accept', $1)`, id)
    await ask(creator, `tav_chat_send('group', $1, 'A threat', p_id => $2)`, id, uuid(60))
    // An ordinary report about the creator is already open when the message is reported. The
    // second one must be added to it and not replace the member's own words.
    await town.as(
      signedIn(member),
      `insert into reports (target_type, target_id, reason, details) values ('member', $1, 'threat', 'He waits for me')`,
      [creator],
    )
    await ask(member, `tav_chat_message_action('report', $1)`, uuid(60))
    // The creator may normally see what was reported in the group, but here the message is their
    // own, so the list is empty and the count stays 0.
    expect(await ask(creator, `tav_chat_moderation('group', $1)`, id)).toEqual([])
    expect(await ask(creator, `member_group_snapshot($1)`, id)).toMatchObject({ messages: [{ reports: 0 }] })
    // One row holds both: the reason of the first report stays, and the note about the message
    // follows on a new line of the details.
    expect(await town.sql('select reason, details from reports where target_id = $1', [creator])).toEqual([
      {
        reason: 'threat',
        details: expect.stringMatching(/^He waits for me\nA message in a private conversation\./),
      },
    ])
  })

  test('is closed to messages and new members, and opens again', async () => {
    const [creator, member, invited] = [await someone(), await someone(), await someone()]
    const { id } = await create(creator, { name: 'Choir', members: [member, invited] })
    await ask(member, `member_group_action('accept', $1)`, id)
    await ask(creator, `member_group_action('close', $1)`, id)
    const send = `select tav_chat_send('group', '${id}', 'Hello')`
    const accept = `select member_group_action('accept', '${id}')`
    expect(await town.try(signedIn(member), send)).toBe('Sending is not available in this group.')
    // An invitation from before the close does not get anybody in while the group is closed.
    expect(await town.try(signedIn(invited), accept)).toBe('This group is closed.')
    await ask(creator, `member_group_action('reopen', $1)`, id)
    expect(await town.try(signedIn(member), send)).toHaveLength(1)
  })

  test('is not run by a creator who is suspended', async () => {
    const [creator, member] = [await someone(), await someone()]
    const { id } = await create(creator, { name: 'Choir', members: [member] })
    await ask(member, `member_group_action('accept', $1)`, id)
    // Written by the member, so that the last check is about the creator's right to remove other
    // people's messages. A suspension takes that away, and the creator is treated like anyone who
    // is not the author.
    const message = await ask<string>(member, `tav_chat_send('group', $1, 'Good morning')`, id)
    await town.sql('insert into bans (user_id) values ($1)', [creator])
    // One object serves the four actions: the name, description and colour for editing, `members`
    // for inviting and `user` for removing.
    const data = {
      name: 'Renamed',
      description: '',
      colour: 'gold',
      members: [await someone()],
      user: member,
    }
    for (const action of ['edit', 'invite', 'close', 'remove'])
      expect(
        await town.try(signedIn(creator), `select member_group_action($1, $2, $3)`, [action, id, data]),
      ).toMatch(/^Your account is suspended/)
    expect(await town.try(signedIn(creator), `select tav_chat_message_action('remove', $1)`, [message])).toBe(
      'Only the author can remove this message.',
    )
  })

  test('goes to whoever joined first when its creator deletes their details', async () => {
    const [creator, invited, second, first] = [
      await someone(),
      await someone(),
      await someone(),
      await someone(),
    ]
    const { id } = await create(creator, { name: 'Choir', members: [invited, second, first] })
    // The accepts are awaited one by one because the order of joining is what counts. It is the
    // reverse of the order in the invitation, so the test would notice if the group went by that
    // list.
    for (const member of [first, second]) await ask(member, `member_group_action('accept', $1)`, id)
    await town.as(signedIn(creator), 'delete from profiles where id = auth.uid()')
    const close = `select member_group_action('close', $1)`
    expect(await town.try(signedIn(second), close, [id])).toBe('Only the creator of the group can do this.')
    expect(await town.try(signedIn(first), close, [id])).toHaveLength(1)
    // Looks through the whole town without naming the group. Another test in which a group changes
    // hands would add a row here and break this check.
    expect(
      await town.sql(`select recipient_id, title from tav_chat_notifications where kind = 'owner'`),
    ).toEqual([{ recipient_id: first, title: 'You now run the group Choir' }])
  })

  // Each case has one fault, and the gold from `create` fills in a missing colour, so the refusal
  // can only be about that fault. Id 99 belongs to no member.
  test.each([
    [{ name: 'X' }, 'The name of a group has 2 to 60 characters.'],
    [{ name: 'The idiots' }, 'Check the name and the description'],
    [{ name: 'Choir', description: 'Call 0803 123 4567' }, 'Check the name and the description'],
    [{ name: 'Choir', colour: 'pink' }, 'Choose one of the group colours.'],
    [{ name: 'Choir', members: [uuid(99)] }, 'Unknown member.'],
  ])('is not made from %j', async (data, refusal) => {
    await expect(create(await someone(), data)).rejects.toThrow(refusal)
  })

  test('keeps its messages respectful and free of phone numbers', async () => {
    const creator = await someone()
    const { id } = await create(creator, { name: 'Choir' })
    const send = `select tav_chat_send('group', '${id}', $1)`
    // The group refuses such a message outright, whereas a challenge entry with a phone number is
    // stored and held.
    expect(await town.try(signedIn(creator), send, ['You idiot'])).toBe('Please keep the group respectful.')
    expect(await town.try(signedIn(creator), send, ['0803 123 4567'])).toMatch(/^Leave phone numbers out/)
  })
})
