/*
 * Sends calls at the same moment to a shared test database and checks that its rules hold
 * whichever call comes first. Since the order cannot be foreseen, the tests either list each
 * outcome that is allowed or count what must exist once, and several repeat the race in rounds.
 * The last test works differently: it holds a transaction open to force one particular order.
 */
import { expect, test } from 'vitest'
import { town, won } from './busy-town.ts'
import { signedIn } from './town.ts'

const yes = { consent: true, neutral: true }
/**
 * Each call signs in afresh with 'aal2', so a missing second step is not what makes a call fail
 * here.
 */
const ask = <Answer = Record<string, unknown>>(id: string, call: string, ...values: unknown[]) =>
  town.ask<Answer>(signedIn(id, 'aal2'), call, ...values)

test('in a private room two who act at once never agree on different words, and get one helper and one e-mail', async () => {
  const [ada, bola] = [(await town.member()).id, (await town.member()).id]
  const moderators = await Promise.all([1, 2, 3].map(() => town.member({ moderator: true })))
  const act = (who: string, action: string, room: string | null, data: object = {}) =>
    ask(who, 'tav_ground($1, $2, $3)', action, room, data)
  const side = {
    account: 'It rained into the shop all night.',
    point1: 'It rained',
    point2: '',
    point3: '',
    wanted: 'A new roof',
    share_consent: 'on',
  }

  // Each round opens a new room, so an earlier result cannot decide the next race.
  for (let round = 0; round < 6; round++) {
    const { id, invite_code } = (await act(ada, 'create', null, { ...yes, kind: 'work' })) as Record<
      string,
      string
    >
    await act(bola, 'join', null, { ...yes, code: invite_code })
    await act(ada, 'confirm', id!)
    await Promise.all([ada, bola].map((who) => act(who, 'statement', id!, side)))
    await act(ada, 'plan', id!, { text: 'The first wording' })
    // With Ada's acceptance in place, Bola's is the last one missing, so his call below would
    // settle the room just as she changes the words.
    await act(ada, 'accept', id!, { version: 1 })
    // allSettled, because the call that comes second may be refused.
    await Promise.allSettled([
      act(bola, 'accept', id!, { version: 1 }),
      act(ada, 'plan', id!, { text: 'The second wording' }),
    ])
    const room = await act(ada, 'read', id!)
    // If Bola is first, the room is agreed on the first wording. If Ada is first, his acceptance
    // of version 1 is out of date and the room stays open with the second. 'agreed The second
    // wording' would bind him to words he had not accepted.
    expect(['agreed The first wording', 'open The second wording']).toContain(`${room.status} ${room.plan}`)
    if (room.status === 'agreed') continue

    // New words also clear the acceptance that Ada gave to the old ones.
    expect(room).toMatchObject({ accept_a: false, accept_b: false })
    await Promise.all([ada, bola].map((who) => act(who, 'request', id!)))
    expect(await won(moderators.map((one) => act(one.id, 'claim', id!, yes)))).toBe(1)
    const refer = (who: string, action: string, ref: unknown, data: object) =>
      ask(who, 'tav_ground_referral($1, $2, $3, $4)', action, id, ref, data)
    const email = `reviewer-${round}@elsewhere.test`
    // Promise.all needs all three calls to resolve, so the surplus proposals may not fail, yet
    // just one referral may be stored.
    await Promise.all(moderators.map((one) => refer(one.id, 'propose', null, { email })))
    expect(await town.sql('select from app.ground_referrals where room_id = $1', [id])).toHaveLength(1)
    const referral = (await refer(ada, 'status', null, {})).id
    // Both approve twice at once, and the four calls together may send one e-mail. The address
    // contains the round, so mail from earlier rounds is not counted.
    await Promise.all([ada, bola, ada, bola].map((who) => refer(who, 'approve', referral, yes)))
    expect(await town.sql('select from app.mail_outbox where recipient = $1', [email])).toHaveLength(1)
  }
})

test('a member who votes or asks on several pages at once has one vote, and two polls a day', async () => {
  const [ada, bola] = [(await town.member()).id, (await town.member()).id]
  const poll = { question: 'Which day?', options: ['Friday', 'Saturday', 'Sunday'], days: '1' }
  const create = () => ask<{ poll: { id: string } }>(ada, `tav_voting('create', null, $1)`, poll)
  // Four attempts against a limit of two a day: the count must hold even when none of the calls
  // can see the others' polls yet.
  const made = await Promise.allSettled([create(), create(), create(), create()])
  const polls = made.flatMap((one) => (one.status === 'fulfilled' ? [one.value.poll.id] : []))
  expect(polls).toHaveLength(2)

  const vote = (who: string, option: number) => ask(who, `tav_voting('vote', $1, $2)`, polls[0], { option })
  expect(await won([vote(bola, 1), vote(bola, 2), vote(bola, 3)])).toBe(1)
  await Promise.all([vote(ada, 1), ask(ada, `tav_voting('close', $1)`, polls[1])])
  // One vote from Bola, although he sent three, and one from Ada. The sum runs over the options of
  // both polls, so a vote counted twice would show.
  expect(await town.sql('select sum(votes)::int as total from app.voting_options')).toEqual([{ total: 2 }])
})

test('an editor who decides while another decides or the author writes publishes only what they have read', async () => {
  const author = (await town.member()).id
  const editors = await Promise.all([1, 2].map(() => town.member({ moderator: true })))
  const words = {
    title: 'The first well',
    category: 'elders',
    account_type: 'oral',
    source_name: 'My aunt',
    body: 'My grandmother drew water here.',
    credit: 'Ada',
    consent: true,
  }
  for (let round = 0; round < 6; round++) {
    const entry = await ask<string>(author, 'tav_heritage_submit($1)', words)
    // The last argument is the version that the editor has read, here the first.
    const decide = (one: number, decision: string) =>
      ask(editors[one]!.id, `tav_heritage_review($1, $2, '', 1)`, entry, decision)
    const rewrite = () =>
      ask(author, 'tav_heritage_submit($1, $2, 1)', { ...words, title: 'Nobody has read this' }, entry)
    // All three calls name version 1. The first to get through makes it version 2, and the other
    // two then no longer match.
    expect(await won([decide(0, 'published'), decide(1, 'withdrawn'), rewrite()])).toBe(1)
    const [stored] = await town.sql('select status, title, version from app.heritage_entries where id = $1', [
      entry,
    ])
    // One outcome for each possible winner. Missing from the list is a published entry titled
    // 'Nobody has read this', which would be a text that no editor had seen.
    expect([
      { status: 'published', title: 'The first well', version: 2 },
      { status: 'withdrawn', title: 'The first well', version: 2 },
      { status: 'pending', title: 'Nobody has read this', version: 2 },
    ]).toContainEqual(stored)
  }
})

test('an open page misses nothing in a Home & Abroad group in which several write at once', async () => {
  const people = await Promise.all(Array.from({ length: 4 }, async () => (await town.member()).id))
  const [reader, ...writers] = people as [string, ...string[]]
  const introduction = { enabled: true, side: 'abroad', circle: 'heritage' }
  await Promise.all(people.map((one) => ask(one, 'home_abroad_save($1)', introduction)))

  interface News {
    messages: { body: string }[]
    known: object
  }
  const heard: string[] = []
  let known: object | undefined
  // Hands back the `known` of the last answer, so that the next one brings only news. Reads
  // started by different writers can overlap and begin from the same `known`, so a message may be
  // heard twice; that is why the check below counts distinct texts.
  const read = async () => {
    const news = await ask<News>(reader, `home_abroad_circle('read', 'heritage', $1)`, { known })
    known = news.known
    heard.push(...news.messages.map(({ body }) => body))
  }
  const write = async (writer: string) => {
    for (let number = 0; number < 10; number++) {
      // The digits of an id may look like a phone number.
      const [body, id] = [`Letter ${number} of ${writers.indexOf(writer)}`, crypto.randomUUID()]
      const send = () => ask(writer, `home_abroad_circle('send', 'heritage', $1, $2)`, { body }, id)
      // Both sends carry the same id and must end as one message, while a read runs between them.
      await Promise.all([send(), send(), read()])
    }
  }
  await Promise.all(writers.map(write))
  await read()
  // Three writers with ten letters each make 30. The set shows that none was missed, and the row
  // count that no double was stored.
  expect(new Set(heard).size).toBe(30)
  expect(await town.sql('select from app.home_abroad_messages')).toHaveLength(30)
})

test('of two payments for one ticket, heard in the same moment, one goes back', async () => {
  const ada = (await town.member()).id
  for (let round = 0; round < 8; round++) {
    const [event] = await town.sql<{ id: string }>(
      `insert into town_events (kind, title, starts_at, status, price_kobo)
       values ('festival', 'Yam festival', now() + interval '1 day', 'published', 150000) returning id`,
    )
    // Who was on the list before the event had a price pays too.
    await town.sql('insert into town_event_rsvps values ($1, $2, $3)', [event!.id, ada, 'arkelo'])
    // Both payments are written straight into the table, for the same person and event, so that
    // they are open together.
    const paid = await town.sql<{ reference: string }>(
      `insert into app.payments (payer_id, email, purpose, target, amount)
       select $1, 'a@b.test', 'event_fee', $2, 150000 from generate_series(1, 2) returning reference`,
      [ada, event!.id],
    )
    await Promise.all(
      paid.map(({ reference }) =>
        town.sql(`select srv_payment_heard($1, 'success', 150000, 'NGN')`, [reference]),
      ),
    )
    const back = 'select from app.payments where target = $1 and goes_back is not null'
    // None going back would mean paying twice for one ticket, and two would mean paying for
    // nothing.
    expect(await town.sql(back, [event!.id])).toHaveLength(1)
  }
})

test('limited staff approve nothing that its author is changing in this moment', async () => {
  const { id: helper } = await town.member()
  await town.sql(
    `insert into app.staff_access (member_id, title, duties, accepted_at) values ($1, 'Helper', '{content}', now())`,
    [helper],
  )
  const author = await town.caller()
  // What the helper has seen. It is sent along with the decision, so the database can tell whether
  // the post still reads the same.
  const read = { title: 'Goats', body: 'Call 0803 123 4567', images: [] }
  const [post] = await town.as<{ id: string }>(
    author,
    'insert into threads (title, body) values ($1, $2) returning id',
    [read.title, read.body],
  )
  const data = { ...read, id: post!.id, status: 'visible', reason: 'A number of a shop' }
  // Declared out here because the call starts inside the author's transaction but can finish only
  // after it.
  let approval: Promise<unknown> | undefined
  await town.ground.database.asCaller(author, async (query) => {
    await query(`select tav_edit_update($1, 'You are all idiots')`, [post!.id])
    // Not awaited: the call waits for the lock that the author's edit holds until this callback
    // ends, so awaiting it here would block both. The catch turns a refusal into its message,
    // which is checked later.
    approval = ask(helper, `tav_staff_work('post_status', $1)`, data).catch((error) => error.message)
    // Goes on only when a connection is seen waiting for a lock, so the approval has really begun
    // before the edit is committed.
    await expect
      .poll(() => town.sql(`select from pg_stat_activity where wait_event_type = 'Lock'`))
      .toHaveLength(1)
  })
  expect(await approval).toMatch('This was changed a moment ago.')
  expect(await town.sql('select status from threads where id = $1', [post!.id])).toEqual([{ status: 'held' }])
})
