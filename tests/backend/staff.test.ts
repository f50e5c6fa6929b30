import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { GIVE_AUTHENTICATOR } from '../support/members.ts'
import { openTown, signedIn, type Town } from './town.ts'

let town: Town
let owner: string
let author: string
const post = '10000000-0000-4000-8000-000000000001'
const comment = '20000000-0000-4000-8000-000000000001'

beforeAll(async () => {
  town = await openTown()
  owner = (await town.member({ owner: true })).id
  author = (await town.member({ firstName: 'Writer' })).id
  await town.sql(`
    insert into threads (id, title, author_id, body) values ('${post}', 'Market day', '${author}', 'Yams are cheap');
    insert into replies (id, thread_id, author_id, body) values ('${comment}', '${post}', '${author}', 'Come early')`)
})
afterAll(() => town.close())

type Answer = Record<string, unknown> | Record<string, unknown>[] | null
/** What one of the three doors answers, or the sentence that refuses it. */
async function ask(
  caller: string,
  door: string,
  action: string,
  data: object = {},
  aal: 'aal1' | 'aal2' = 'aal2',
) {
  return town
    .as<{ answer: Answer }>(signedIn(caller, aal), `select ${door}($1, $2) as answer`, [action, data])
    .then(([row]) => row!.answer)
    .catch((error) => String(error.message))
}
const manage = (caller: string, action: string, data?: object) =>
  ask(caller, 'tav_staff_manage', action, data)
const work = (caller: string, action: string, data?: object) => ask(caller, 'tav_staff_work', action, data)
const control = (caller: string, action: string, data?: object) =>
  ask(caller, 'tav_admin_control', action, data)

/** A member who has accepted these duties. */
async function staff(duties: string[], more: object = {}): Promise<string> {
  const { id } = await town.member()
  const assignment = {
    user_id: id,
    title: 'Helper',
    days: 30,
    duties,
    delegable: [],
    role_label: 'staff',
    ...more,
  }
  expect(await manage(owner, 'assign', assignment)).toBeNull()
  expect(await manage(id, 'accept', { consent: true })).toBeNull()
  return id
}

const opportunity = {
  id: '',
  name: 'Welding course',
  url: 'https://school.example/apply',
  source: 'https://school.example',
  category: 'Practical skills',
  region: 'ondo',
  benefit: 'Three months of training',
  status: 'open',
  deadline: '',
  source_checked: true,
}
const reason = 'Insults a neighbour'
const sanction = () => ({
  user_id: author,
  blocked: ['polls'],
  daily_posts: '',
  daily_groups: '',
  days: '7',
  reason,
})

describe('every duty opens its own work and nothing else', () => {
  const calls: [duty: string, call: (caller: string) => Promise<unknown>][] = [
    ['content', (me) => work(me, 'posts', { status: 'all' })],
    ['content', (me) => work(me, 'reports')],
    ['content', (me) => work(me, 'post_pin', { id: post, pinned: true, reason })],
    ['content', (me) => work(me, 'post_status', { id: post, status: 'visible', reason })],
    ['content', (me) => work(me, 'reply_status', { id: comment, status: 'hidden', reason })],
    ['live', (me) => work(me, 'live', { status: 'held' })],
    ['marketplace', (me) => work(me, 'marketplace', { status: 'held' })],
    ['opportunities', (me) => work(me, 'opportunities')],
    ['opportunities', (me) => work(me, 'opportunity_save', opportunity)],
    ['members', (me) => control(me, 'member_search', { query: 'writer' })],
    ['members', (me) => control(me, 'member_limits', { user_id: author })],
    ['members', (me) => control(me, 'save_limits', sanction())],
    ['members', (me) => control(me, 'warn', sanction())],
    ['members', (me) => control(me, 'suspend', sanction())],
    ['members', (me) => control(me, 'unsuspend', sanction())],
    ['website', (me) => control(me, 'site_list')],
    ['website', (me) => control(me, 'site_save', { kind: 'settings', settings: { tagline: 'Together' } })],
    [
      'website',
      (me) => control(me, 'site_save', { kind: 'page', id: '', title: 'Clinic', body: 'Opens at eight' }),
    ],
    ['team', (me) => manage(me, 'list')],
    ['team', (me) => manage(me, 'search', { query: 'writer' })],
    ['nobody but the owner', (me) => control(me, 'full_roles')],
    [
      'nobody but the owner',
      (me) => control(me, 'grant_full', { user_id: author, confirm_full_access: true }),
    ],
    [
      'nobody but the owner',
      (me) => control(me, 'remove_full', { user_id: owner, confirm_full_access: true }),
    ],
  ]
  const duties = [
    'content',
    'live',
    'opportunities',
    'marketplace',
    'mediation',
    'members',
    'website',
    'team',
  ]

  test.each(duties)('%s', async (duty) => {
    const me = await staff([duty])
    for (const [needed, call] of calls) {
      const refused = typeof (await call(me)) === 'string'
      expect([needed, refused]).toEqual([needed, needed !== duty])
    }
  })

  test('nothing for members, and nothing for staff without the second step', async () => {
    const { id } = await town.member()
    for (const [, call] of calls) expect(await call(id)).toBeTypeOf('string')
    const helper = await staff(['content'])
    expect(await ask(helper, 'tav_staff_work', 'posts', { status: 'all' }, 'aal1')).toMatch(
      'do not have the duty',
    )
  })
})

test('staff approve the words that they have read', async () => {
  const helper = await staff(['content'])
  const approve = (body: string) =>
    work(helper, 'post_status', {
      id: post,
      status: 'visible',
      reason,
      title: 'Market day',
      body,
      images: [],
    })
  expect(await approve('Yams are cheap')).toBeNull()
  expect(await approve('Call 0803 123 4567')).toBe(
    'This was changed a moment ago. Read it again before you approve it.',
  )
})

describe('duties', () => {
  test.each([
    ['removed', 'revoked_at = now()'],
    ['expired', 'expires_at = now()'],
    ['never accepted', 'accepted_at = null'],
  ])('that are %s open nothing', async (_, change) => {
    const me = await staff(['content'])
    expect(await work(me, 'posts', { status: 'all' })).toBeInstanceOf(Array)
    await town.sql(`update app.staff_access set ${change} where member_id = $1`, [me])
    expect(await work(me, 'posts', { status: 'all' })).toMatch('It may have ended')
  })

  test('go with a suspension', async () => {
    const me = await staff(['members'])
    await town.sql('insert into bans (user_id) values ($1)', [me])
    expect(await control(me, 'unsuspend', { ...sanction(), user_id: me })).toMatch('do not have the duty')
  })

  test('are accepted anew when they change, and not after they were removed', async () => {
    const me = await staff(['content'])
    const more = {
      user_id: me,
      title: 'Helper',
      days: 0,
      duties: ['content', 'members'],
      role_label: 'staff',
    }
    await manage(owner, 'assign', more)
    expect(await control(me, 'member_search', { query: 'writer' })).toMatch('do not have the duty')
    await manage(owner, 'revoke', { user_id: me })
    expect(await manage(me, 'accept', { consent: true })).toMatch('removed or has expired')
    const self = await town.as<{ self: object }>(signedIn(me, 'aal2'), 'select tav_staff_self() as self')
    expect(self[0]!.self).toMatchObject({ assigned: true, accepted: true, active: false })
  })

  test('go to adults other than oneself', async () => {
    const young = await town.member({ born: `${new Date().getFullYear() - 15}-01-01` })
    const moderator = await town.member({ moderator: true })
    const give = (id: string) =>
      manage(owner, 'assign', {
        user_id: id,
        title: 'Helper',
        days: 7,
        duties: ['content'],
        role_label: 'staff',
      })
    expect(await give(young.id)).toMatch('must be adults')
    expect(await give(moderator.id)).toMatch('every duty already')
    expect(await give(owner)).toMatch('Somebody else')
  })

  test('that were handed on end with those of the giver', async () => {
    const manager = await staff(['team', 'members'], { delegable: ['members'] })
    const { id: second } = await town.member()
    const given = { user_id: second, title: 'Helper', days: 7, duties: ['members'], role_label: 'staff' }
    expect(await manage(manager, 'assign', given)).toBeNull()
    expect(await manage(second, 'accept', { consent: true })).toBeNull()
    const works = async () => Array.isArray(await control(second, 'member_search', { query: 'writer' }))
    expect(await works()).toBe(true)
    // Nobody lifts the suspension of whoever has appointed them.
    await town.sql('insert into bans (user_id) values ($1)', [manager])
    expect(await works()).toBe(false)
    await town.sql('delete from bans where user_id = $1', [manager])
    expect(await works()).toBe(true)
    await manage(owner, 'revoke', { user_id: manager })
    expect(await control(second, 'suspend', sanction())).toMatch('do not have the duty')
  })

  test('are handed on only as far as the own ones reach', async () => {
    const manager = await staff(['team', 'content', 'live'], { delegable: ['content'], days: 30 })
    const { id } = await town.member()
    const give = (duties: string[], more: object = {}) =>
      manage(manager, 'assign', {
        user_id: id,
        title: 'Helper',
        days: 7,
        duties,
        role_label: 'staff',
        ...more,
      })
    expect(await give(['live'])).toMatch('allowed to hand on')
    expect(await give(['team'])).toMatch('allowed to hand on')
    expect(await give(['content', 'team'], { delegable: ['content'] })).toMatch('Only a moderator')
    // It ends with the giver's own at the latest.
    expect(await give(['content'], { days: 0 })).toBeNull()
    const ends = `select count(distinct expires_at)::int as ends from app.staff_access where member_id in ('${id}', '${manager}')`
    expect(await town.sql(ends)).toEqual([{ ends: 1 }])
    expect(await give(['content'])).toBeNull()

    const other = await staff(['content', 'website'])
    const reach = 'duties that only a moderator can change'
    expect(await manage(manager, 'revoke', { user_id: other })).toMatch(reach)
    expect(
      await manage(manager, 'assign', {
        user_id: other,
        title: 'Helper',
        days: 7,
        duties: ['content'],
        role_label: 'staff',
      }),
    ).toMatch(reach)
    expect(await manage(manager, 'revoke', { user_id: id })).toBeNull()
  })
})

test('a post is hidden with a reason, which stays on record', async () => {
  const me = await staff(['content'])
  expect(await work(me, 'post_status', { id: post, status: 'hidden', reason: 'bad' })).toMatch('at least 5')
  expect(await work(me, 'post_status', { id: post, status: 'hidden', reason })).toBeNull()
  expect(await town.sql('select status from threads where id = $1', [post])).toEqual([{ status: 'hidden' }])
  const { audit } = (await manage(owner, 'list')) as { audit: object[] }
  expect(audit[0]).toMatchObject({
    action: 'hid a post',
    scope: reason,
    member: expect.stringMatching(/^Writer/),
  })
  await work(me, 'post_status', { id: post, status: 'visible', reason })
})

test('whoever only helps leaves to others what is about themselves', async () => {
  const me = await staff(['content'])
  const other = await staff(['content'])
  const [own] = (await town.sql(
    `insert into threads (title, body, author_id, status) values ('Waiting', 'For somebody else', $1, 'held') returning id`,
    [me],
  )) as { id: string }[]
  const [report] = (await town.sql(
    `insert into reports (reporter_id, target_type, target_id, reason) values ($1, 'thread', $2, 'insult') returning id`,
    [author, own!.id],
  )) as { id: string }[]
  const approve = { id: own!.id, status: 'visible', reason }
  const close = { id: report!.id, reason }
  const reported = async (caller: string) => JSON.stringify(await work(caller, 'reports'))

  expect(await work(me, 'post_status', approve)).toMatch('Somebody else has to decide')
  expect(await reported(me)).not.toContain(report!.id)
  expect(await work(me, 'report_resolve', close)).toMatch('no longer here')
  expect(await reported(other)).toContain(report!.id)
  expect(await work(other, 'post_status', approve)).toBeNull()
  expect(await work(other, 'report_resolve', close)).toBeNull()
})

test('reports about staff are for others, whatever was reported', async () => {
  const me = await staff(['content'])
  const other = await staff(['content'])
  const mine: Record<string, string> = {
    member: `select '${me}'::uuid as id`,
    thread: `insert into threads (title, body, author_id) values ('Mine', 'Come early', '${me}') returning id`,
    reply: `insert into replies (thread_id, body, author_id) values ('${post}', 'Mine', '${me}') returning id`,
    live: `insert into live_sessions (host_id, title, starts_at) values ('${me}', 'Yam barns', now()) returning id`,
    challenge_entry: `
      with challenge as (
        insert into challenges (title, entry_type, starts_on, ends_on)
        values ('Proverbs', 'text', '2027-01-04', '2027-01-10') returning id
      )
      insert into challenge_entries (challenge_id, author_id, body) select id, '${me}', 'Mine' from challenge returning id`,
  }
  const kinds = await town.sql<{ kind: string }>(
    `select substr(proname, 8) as kind from pg_proc where proname like 'target\\_%' and pronamespace = 'app'::regnamespace`,
  )
  expect(kinds.map(({ kind }) => kind).sort()).toEqual(Object.keys(mine).sort())
  for (const [kind, make] of Object.entries(mine)) {
    const [target] = await town.sql(make)
    await town.as(
      signedIn(author),
      `insert into reports (target_type, target_id, reason) values ($1, $2, 'spam')`,
      [kind, target!.id],
    )
    const [made] = await town.sql('select id from reports where target_id = $1', [target!.id])
    const close = { id: made!.id, reason }
    const reported = async (caller: string) => JSON.stringify(await work(caller, 'reports'))
    expect(await reported(me), kind).not.toContain(made!.id)
    expect(await work(me, 'report_resolve', close), kind).toMatch('no longer here')
    expect(await reported(other), kind).toContain(made!.id)
    expect(await work(other, 'report_resolve', close), kind).toBeNull()
  }
})

describe('a restricted member is told why', () => {
  const upload = (path: string) =>
    `insert into threads (title, images) values ('Daily update', array['${path}'])`
  test.each<[feature: string, statement: (me: string) => string]>([
    ['posts', () => `insert into threads (title, body) values ('Daily update', 'Good morning')`],
    ['comments', () => `insert into replies (thread_id, body) values ('${post}', 'Thank you')`],
    [
      'chat',
      () =>
        `insert into chat_messages (room, body) select slug, 'Hello' from chat_groups where kind = 'channel'`,
    ],
    ['chat', () => `select tav_chat_direct_action('request', '${author}')`],
    ['groups', () => `select member_group_action('create', null, '{"name": "Farmers", "colour": "navy"}')`],
    ['reactions', () => `insert into likes (thread_id) values ('${post}')`],
    ['reactions', () => `select tav_repost('${post}', false)`],
    ['follows', () => `select tav_follow_action('${author}', 'request')`],
    ['media', (me) => upload(`${me}/picture1.jpg`)],
    ['live', () => `select tav_live_link_request('How to graft cocoa')`],
  ])('%s', async (feature, statement) => {
    const { id } = await town.member()
    expect(await town.try(signedIn(id), statement(id))).toBeInstanceOf(Array)
    await control(owner, 'save_limits', { ...sanction(), user_id: id, blocked: [feature] })
    expect(await town.try(signedIn(id), statement(id))).toBe(`Your account is restricted: ${reason}`)
  })

  test('a daily limit ends at midnight in Nigeria', async () => {
    const { id } = await town.member()
    const publish = () =>
      town.as(signedIn(id), `insert into threads (title, body) values ('Daily update', 'Hello')`)
    await control(owner, 'save_limits', { ...sanction(), user_id: id, blocked: [], daily_posts: '1' })
    await publish()
    await expect(publish()).rejects.toThrow('You have reached your limit of 1 new posts a day.')
    await town.sql(`update app.day_counts set day = day - 1 where member_id = $1`, [id])
    await publish()
    expect(await town.sql('select count from app.day_counts where member_id = $1', [id])).toEqual([
      { count: 1 },
    ])
  })
})

test('moderators are in nobody’s reach but the owner’s, and nobody decides about themselves', async () => {
  const me = await staff(['members'])
  const { id: moderator } = await town.member({ moderator: true })
  const about = (id: string) => ({ ...sanction(), user_id: id })
  expect(await control(me, 'save_limits', about(moderator))).toMatch('Only the owner')
  expect(await control(me, 'save_limits', about(owner))).toMatch('protected')
  expect(await control(me, 'clear_limits', about(me))).toMatch('Somebody else')
  expect(await control(owner, 'save_limits', about(moderator))).toBeNull()
})

test('a full role needs an authenticator', async () => {
  const { id } = await town.member()
  const grant = () =>
    control(owner, 'grant_full', { user_id: id, administrator: true, confirm_full_access: true })
  expect(await grant()).toMatch('two-step login first')
  await town.sql(GIVE_AUTHENTICATOR, [id])
  expect(await grant()).toBeNull()
  expect(await control(owner, 'full_roles')).toContainEqual(
    expect.objectContaining({ user_id: id, administrator: true, owner: false }),
  )
  await control(owner, 'remove_full', { user_id: id, confirm_full_access: true })
  expect(await town.sql('select from staff_roles where user_id = $1', [id])).toEqual([])
})

test('visitors read what is published, and drafts stay with the editors', async () => {
  const page = {
    kind: 'page',
    id: '',
    title: 'Draft',
    body: '<b>Not yet</b>',
    published: false,
    in_menu: true,
  }
  await control(owner, 'site_save', page)
  const read = async () => {
    const { data } = await town.visitor.rpc('tav_site_public_content')
    return (data as { pages: { id: string; title: string }[] }).pages
  }
  expect((await read()).map((shown) => shown.title)).not.toContain('Draft')
  const list = (await control(owner, 'site_list')) as { id: string; title: string }[]
  const { id } = list.find((row) => row.title === 'Draft')!
  await control(owner, 'site_save', { ...page, id, published: true })
  expect(await read()).toContainEqual({
    id,
    title: 'Draft',
    body: '<b>Not yet</b>',
    link: '',
    link_label: '',
    in_menu: true,
  })
  await control(owner, 'page_hide', { id })
  expect((await read()).map((shown) => shown.title)).not.toContain('Draft')
})

test('publishing texts changes those that were sent, and no others', async () => {
  const save = (more: object) => control(owner, 'site_save', { kind: 'settings', ...more })
  await save({ settings: { tagline: 'Together', notice_title: 'Water' } })
  await save({ settings: { notice_title: '' } })
  expect(await save({})).toBe('There is no text to publish.')
  const { data } = await town.visitor.rpc('tav_site_public_content')
  expect(data).toMatchObject({ settings: { tagline: 'Together', notice_title: '' } })
})
