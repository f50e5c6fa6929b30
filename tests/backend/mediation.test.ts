import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { Caller } from '../../platform/ground.ts'
import { openTown, signedIn, type Town, visitor } from './town.ts'

let town: Town
let people: Record<string, Caller>
const ids: Record<string, string> = {}
const yes = { consent: true, neutral: true }
const room = '95000000-0000-4000-8000-000000000001'

interface Room extends Record<string, unknown> {
  invite_code: string
  plan_version: number
}

/** One step of the room, as SQL. */
const step = (action: string, data: object = {}, target: string | null = room) =>
  `select tav_ground('${action}', ${target && `'${target}'`}, '${JSON.stringify(data).replaceAll("'", "''")}') as room`
/** Opens a room under this id. */
const create = (id: string, kind = 'work') =>
  `select tav_ground('create', null, '${JSON.stringify({ ...yes, kind })}', '${id}') as room`
const refer = (action: string, ref: string | null = null, data: object = {}) =>
  `select tav_ground_referral('${action}', '${room}', ${ref && `'${ref}'`}, '${JSON.stringify(data)}') as answer`
const does = async (who: string, statement: string) =>
  ((await town.as<{ room: Room }>(people[who]!, statement))[0]?.room ?? {}) as Room

const side = (more: object = {}) => ({
  account: 'The ladder was lent in May and came back with a broken step.',
  point1: 'The ladder was whole',
  point2: '',
  point3: 'It was lent for a week',
  wanted: 'A new step',
  share_consent: 'on',
  ...more,
})
const steps = {
  read: () => step('read'),
  join: (code = 'none') => step('join', { ...yes, code }, null),
  confirm: () => step('confirm'),
  reject: () => step('reject'),
  statement: () => step('statement', side()),
  review: () => step('review', { index: '2', choice: 'agree' }),
  request: () => step('request'),
  claim: () => step('claim', yes),
  plan: () => step('plan', { text: 'Bola brings a new step on Friday.' }),
  accept: (version = 1) => step('accept', { version }),
  withdraw: () => step('withdraw', yes),
}
type Step = keyof typeof steps

beforeAll(async () => {
  town = await openTown()
  for (const name of ['ada', 'bola', 'stranger', 'helper']) ids[name] = (await town.member()).id
  ids.moderator = (await town.member({ moderator: true })).id
  ids.owner = (await town.member({ owner: true })).id
  ids.minor = (await town.member({ born: '2013-01-31' })).id
  ids.suspended = (await town.member()).id
  await town.sql(`
    insert into bans (user_id, reason) values ('${ids.suspended}', 'Insults');
    insert into app.staff_access (member_id, title, duties, accepted_at) values ('${ids.helper}', 'Helper', '{mediation}', now())`)
  people = Object.fromEntries(
    Object.entries(ids).map(([name, id]) => [
      name,
      signedIn(id, ['helper', 'moderator', 'owner'].includes(name) ? 'aal2' : 'aal1'),
    ]),
  )
  people.visitor = visitor
})
afterAll(() => town.close())

// What was done already is no mistake, and changes nothing: an answer may have got lost.
const done = { confirm: 'ada', statement: 'ada, bola' }
/** They know each other, and one of them may have told their side. */
const met = { ...done, read: 'ada, bola', withdraw: 'ada, bola' }
/** Both have told their side. */
const told = { ...met, review: 'ada, bola', request: 'ada, bola', plan: 'ada, bola' }

/** The life of a room: what leads to each state, and who may do what there. Nobody may do what is not named. */
const life: [state: string, into: () => Promise<unknown>, may: Partial<Record<Step, string>>][] = [
  ['opened', () => does('ada', create(room)), { read: 'ada', reject: 'ada', withdraw: 'ada' }],
  [
    'joined',
    async () => does('bola', steps.join((await does('ada', steps.read())).invite_code)),
    { read: 'ada, bola', confirm: 'ada', reject: 'ada', withdraw: 'ada, bola' },
  ],
  ['confirmed', () => does('ada', steps.confirm()), met],
  ['told by one', () => does('ada', steps.statement()), met],
  ['told by both', () => does('bola', steps.statement()), told],
  ['one asks for help', () => does('ada', steps.request()), told],
  ['both ask for help', () => does('bola', steps.request()), { ...told, claim: 'helper, moderator, owner' }],
  [
    'helped, with a plan',
    async () => {
      await does('helper', steps.claim())
      await does('helper', steps.plan())
    },
    {
      ...told,
      read: 'ada, bola, helper',
      plan: 'ada, bola, helper',
      claim: 'helper',
      accept: 'ada, bola',
    },
  ],
  [
    'agreed',
    async () => {
      await does('ada', steps.accept())
      await does('bola', steps.accept())
    },
    { ...done, read: 'ada, bola, helper', claim: 'helper', accept: 'ada, bola' },
  ],
]

test.each(life)('who may do what in a room that is %s', async (_, into, may) => {
  await into()
  const found: Partial<Record<Step, string>> = {}
  for (const [name, statement] of Object.entries(steps) as [Step, () => string][]) {
    const who = await town.whoMay(people, statement())
    if (who) found[name] = who
  }
  expect(found).toEqual(may)
})

/** Brings another room to where both have told their side, or may begin to. */
async function openRoom(upTo: 'confirmed' | 'told', id: string = crypto.randomUUID()) {
  const at = (statement: string) => statement.replaceAll(room, id)
  await does('ada', create(id))
  await does('bola', steps.join((await does('ada', at(steps.read()))).invite_code))
  await does('ada', at(steps.confirm()))
  if (upTo === 'confirmed') return at
  for (const who of ['ada', 'bola']) await does(who, at(steps.statement()))
  return at
}

test('an account stays hidden until the other is there, and a replaced code opens nothing', async () => {
  const at = await openRoom('confirmed')
  await does('ada', at(steps.statement()))
  expect(await does('bola', at(steps.read()))).toMatchObject({
    submitted_a: true,
    side_a: null,
    invite_code: '',
  })
  expect(await does('bola', at(steps.statement()))).toMatchObject({ side_a: { account: side().account } })

  const other = '95000000-0000-4000-8000-000000000003'
  const { invite_code } = await does('ada', create(other))
  expect(await does('ada', create(other, 'borrowed'))).toMatchObject({
    id: other,
    invite_code,
    kind: 'borrowed',
  })
  expect(await town.try(people.bola!, create(other))).toBe('This room is private.')
  await does('stranger', steps.join(invite_code.toUpperCase().replace(/(.{8})/g, '$1- ')))
  expect(await town.try(people.bola!, steps.join(invite_code))).toMatch('Somebody has already asked')
  await does('ada', steps.reject().replace(room, other))
  expect(await town.try(people.stranger!, steps.read().replace(room, other))).toBe('This room is private.')
  expect(await town.try(people.stranger!, steps.join(invite_code))).toMatch('No open invitation')
})

test('a changed word takes both acceptances back, and the old wording can no longer be accepted', async () => {
  const at = await openRoom('told')
  const plan = (text: string) => at(step('plan', { text }))
  await does('ada', plan('Bola pays on Friday.'))
  await does('ada', at(steps.accept()))
  // The same words, sent again by a page that heard no answer.
  expect(await does('ada', plan(' Bola pays on Friday. '))).toMatchObject({ accept_a: true, plan_version: 1 })
  expect(await does('bola', plan('Bola pays on Sunday.'))).toMatchObject({ accept_a: false, plan_version: 2 })
  expect(await town.try(people.bola!, at(steps.accept(1)))).toMatch('The plan has changed.')
  expect(await does('bola', at(steps.accept(2)))).toMatchObject({ status: 'open', accept_b: true })
  expect(await does('ada', at(steps.accept(2)))).toMatchObject({ status: 'agreed' })
  expect(await town.try(people.ada!, plan('Bola pays never.'))).toBe('This discussion is closed.')
})

// The page throws away everything private, unsent words too, when it reads one of these.
const EMPTIES = /room is private|sign in|adult members|account cannot|room is not available/i
test.each<[who: string, statement: () => string, empties: boolean]>([
  ['stranger', () => steps.read(), true],
  ['minor', () => step('list'), true],
  ['suspended', () => step('list'), true],
  ['ada', () => step('read', {}, '95000000-0000-4000-8000-000000000099'), true],
  ['ada', () => steps.join('0'.repeat(32)), false],
  ['ada', () => step('statement', side({ wanted: 'Two new steps' })), false],
  ['ada', () => step('create', { ...yes, kind: 'land' }, null), false],
  ['ada', () => step('create', { kind: 'work' }, null), false],
])('%s is refused: the page empties itself only when it must', async (who, statement, empties) => {
  const refusal = await town.try(people[who]!, statement())
  expect(refusal).toEqual(expect.any(String))
  expect(EMPTIES.test(refusal as string)).toBe(empties)
})

test.each<[what: string, data: object, refusal: string]>([
  ['a short account', side({ account: 'He lied.' }), 'What happened must have at least 20 characters.'],
  ['no first point', side({ point1: ' ' }), 'Point 1 must have at least 5 characters.'],
  [
    'a long outcome',
    side({ wanted: 'x'.repeat(601) }),
    'The outcome you would like can be at most 600 characters long.',
  ],
  [
    'no consent',
    side({ share_consent: '' }),
    'Tick the box to share your words when both sides are submitted.',
  ],
])('%s is refused in words', async (_, data, refusal) => {
  const at = await openRoom('confirmed')
  expect(await town.try(people.ada!, at(step('statement', data)))).toBe(refusal)
})

test('a helper who has lost the duty is out, and leaves the place to another', async () => {
  const id = '95000000-0000-4000-8000-000000000007'
  const at = await openRoom('told', id)
  for (const who of ['ada', 'bola']) await does(who, at(steps.request()))
  await does('helper', at(steps.claim()))
  expect(await town.try(people.moderator!, at(steps.claim()))).toMatch('Somebody else is helping already')
  const duty = (revoked: string) =>
    town.sql(`update app.staff_access set revoked_at = ${revoked} where member_id = '${ids.helper}'`)
  await duty('now()')
  expect(await town.whoMay(people, at(steps.read()))).toBe('ada, bola')
  expect(await does('ada', at(steps.read()))).toMatchObject({ mediator: '' })
  expect((await does('moderator', step('list'))).requests).toContainEqual({ id, kind: 'work' })
  await does('moderator', at(steps.claim()))
  await duty('null')
  expect(await town.whoMay(people, at(steps.read()))).toBe('ada, bola, moderator')
})

test('nobody reads the tables, and a room goes with the account of either', async () => {
  for (const table of ['ground_rooms', 'ground_referrals']) {
    expect(await town.whoMay(people, `select from app.${table}`)).toBe('')
  }
  const id = '95000000-0000-4000-8000-000000000005'
  const guest = await town.member()
  people.guest = signedIn(guest.id)
  const { invite_code } = await does('ada', create(id))
  await does('guest', steps.join(invite_code))
  await town.as(people.guest, 'delete from profiles where id = $1', [guest.id])
  expect(await town.try(people.ada!, steps.read().replace(room, id))).toBe('This room is not available.')
  delete people.guest
})

describe('a reviewer from outside', () => {
  const id = '95000000-0000-4000-8000-000000000006'
  let at: (statement: string) => string
  let reviewer: { id: string; email: string }
  let referral: string
  const answer = async (who: string, statement: string) =>
    (await town.as<{ answer: Record<string, unknown> }>(people[who]!, at(statement)))[0]!.answer
  const letters = () =>
    town.sql<{ body: string }>(`select body from app.mail_outbox where recipient = '${reviewer.email}'`)

  beforeAll(async () => {
    reviewer = await town.member({ email: 'Wise.Woman@elsewhere.test' })
    reviewer.email = reviewer.email.toLowerCase()
    people.reviewer = signedIn(reviewer.id, 'aal2')
    at = await openRoom('told', id)
  })

  test('is proposed by a moderator when both have asked for help', async () => {
    const propose = refer('propose', null, { email: ` ${reviewer.email.toUpperCase()}` })
    expect(await town.whoMay(people, at(propose))).toBe('')
    for (const who of ['ada', 'bola']) await does(who, at(steps.request()))
    expect(await town.whoMay(people, at(propose))).toBe('moderator, owner')
    expect(await town.whoMay(people, at(refer('status')))).toBe('ada, bola, moderator, owner')
    const [ada] = await town.sql<{ email: string }>(`select email from auth.users where id = '${ids.ada}'`)
    expect(await town.try(people.moderator!, at(refer('propose', null, ada)))).toMatch('neither of the two')
    await answer('moderator', propose)
    referral = (await answer('ada', refer('status'))).id as string
    // The answer got lost.
    expect(await answer('moderator', propose)).toBeNull()
    const other = refer('propose', null, { email: 'other@elsewhere.test' })
    expect(await town.try(people.owner!, at(other))).toMatch('nobody else is invited')
    // Managing invitations opens no room.
    expect(await town.whoMay(people, at(steps.read()))).toBe('ada, bola')
  })

  test('gets one e-mail once both have approved, which says nothing of the matter', async () => {
    const approve = () => refer('approve', referral, yes)
    expect(await town.whoMay(people, at(approve()))).toBe('ada, bola')
    expect(await town.whoMay(people, refer('invite', referral))).toBe('')
    await answer('ada', approve())
    await answer('ada', approve())
    expect(await letters()).toEqual([])
    expect(await answer('bola', approve())).toMatchObject({ status: 'ready', mail_state: 'queued' })
    await answer('bola', approve())
    const sent = await letters()
    expect(sent).toHaveLength(1)
    expect(sent[0]!.body).toContain(`/?review=${referral}`)
    expect(sent[0]!.body).not.toMatch(/ladder|work|Ada|Bola/i)

    const told = () => town.sql(`select topics -> 'ground' from tav_told where member_id = '${ids.ada}'`)
    const before = await told()
    await town.sql(
      `update app.mail_outbox set sent_at = now(), try_at = null where recipient = '${reviewer.email}'`,
    )
    expect(await told()).not.toEqual(before)
  })

  test('accepts with the invited address and two-step login, and reads without deciding', async () => {
    const accept = refer('accept', referral, yes)
    expect(await town.whoMay(people, refer('invite', referral))).toBe('reviewer')
    expect(await town.whoMay({ ...people, once: signedIn(reviewer.id) }, accept)).toBe('reviewer')
    expect(await answer('reviewer', accept)).toEqual({ case_id: id })
    // The reviewer has deleted their details, and comes back; somebody else who has the address by then does not.
    await town.sql(`update app.ground_referrals set reviewer_id = null where id = '${referral}'`)
    expect(await answer('reviewer', accept)).toEqual({ case_id: id })
    await town.sql(`update app.ground_referrals set reviewer_id = '${ids.stranger}' where id = '${referral}'`)
    expect(await town.try(people.reviewer!, accept)).toBe('This invitation is no longer open.')
    await town.sql(`update app.ground_referrals set reviewer_id = '${reviewer.id}' where id = '${referral}'`)
    expect(await does('reviewer', at(steps.read()))).toMatchObject({
      role: 'mediator',
      side_a: {},
      side_b: {},
    })
    expect(await town.try(signedIn(reviewer.id), at(steps.read()))).toBe('This room is private.')
    expect(await town.whoMay(people, at(steps.plan()))).toBe('ada, bola, reviewer')
    await does('reviewer', at(steps.plan()))
    expect(await town.whoMay(people, at(steps.accept()))).toBe('ada, bola')
  })

  test('is out as soon as one of the two, or time, says so', async () => {
    const until = (time: string) =>
      town.sql(`update app.ground_referrals set access_until = ${time} where id = '${referral}'`)
    await until(`now() - interval '1 second'`)
    expect(await town.try(people.reviewer!, at(steps.read()))).toBe('This room is private.')
    expect((await does('reviewer', step('list'))).cases).toEqual([])
    await until(`now() + interval '1 day'`)
    expect(await town.whoMay(people, at(refer('revoke', referral)))).toBe('ada, bola, moderator, owner')
    await answer('bola', refer('revoke', referral))
    expect(await town.try(people.reviewer!, at(steps.read()))).toBe('This room is private.')
    expect(await town.try(people.reviewer!, refer('invite', referral))).toBe(
      'This invitation is no longer open.',
    )
  })

  test('gets no second e-mail for an invitation that has expired', async () => {
    await answer('moderator', refer('propose', null, { email: 'late@elsewhere.test' }))
    const late = (await answer('ada', refer('status'))).id as string
    for (const who of ['ada', 'bola']) await answer(who, refer('approve', late, yes))
    const send = () => town.try(people.moderator!, at(refer('send', late)))
    expect(await send()).toBe('The invitation is already waiting to be sent.')
    await town.sql(
      `update app.mail_outbox set try_at = null, error = 'No such mailbox' where recipient like 'late@%'`,
    )
    expect(await send()).toMatchObject([{ answer: { mail_state: 'queued' } }])
    await town.sql(`update app.ground_referrals set expires_at = now() where id = '${late}'`)
    expect(await send()).toMatch('This invitation has expired.')
  })
})
