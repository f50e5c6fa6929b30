import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTown, signedIn, type Town, visitor } from './town.ts'

let town: Town
beforeAll(async () => {
  town = await openTown()
  await town.sql(`
    create table public.knocks (door int);
    grant insert on public.knocks to authenticated;
    create function app.knock() returns trigger language plpgsql security definer set search_path = app as
      $$ begin perform app.keep_pace('knocks', 3, '1 minute'); return new; end $$;
    create trigger knock before insert on public.knocks for each row execute function app.knock();
    create table public.letters (line int);
    grant insert on public.letters to authenticated;
    create trigger few_rows after insert on public.letters referencing new table as written
      for each statement when (current_user = 'authenticated') execute function app.few_rows('2');
    create schema script;
    grant usage on schema script to authenticated;
    create function script.tries(p_statement text, p_times int) returns text language plpgsql as $$
      declare answer text;
      begin
        for time in 1..p_times loop
          begin
            perform app.count_request();
            execute p_statement;
          exception when others then answer := sqlerrm;
          end;
        end loop;
        return answer;
      end $$;
    create function script.count_on(p_more bigint) returns void language sql security definer as $$
      select setval(oid::regclass, pg_sequence_last_value(oid) + p_more)
      from pg_class where relkind = 'S' and relname like 'tries%'
      $$;
    grant execute on all functions in schema script to authenticated;`)
})
afterAll(() => town.close())

const tooFast = 'You are going too fast.'

test('each member’s pace is counted by itself, and begins anew after its span', async () => {
  const [ada, tunde] = [await town.caller(), await town.caller()]
  const knock = 'insert into knocks values (1)'
  for (let i = 0; i < 3; i++) await town.as(ada, knock)
  await expect(town.as(ada, knock)).rejects.toThrow(tooFast)
  await town.as(tunde, knock)
  await town.sql('insert into knocks select generate_series(1, 50)')

  await town.sql(`update app.paces set ends_at = now() where member_id = $1`, [ada.claims.sub])
  await town.as(ada, knock)
  await expect(town.as(tunde, 'insert into knocks values (1), (2), (3)')).rejects.toThrow(tooFast)
  expect(await town.sql(`select count from app.paces where kind = 'knocks'`)).toEqual([
    { count: 1 },
    { count: 1 },
  ])
})

// A refusal undoes the count of its call, but not that it was tried.
test.each([
  [
    'a whole book as a title',
    `insert into threads (title, body) values (repeat('yam ', 200000), 'Hello')`,
    'characters long',
  ],
  [
    'codes that nobody gave them',
    `select tav_ground('join', null, '{"code": "guessed", "consent": true, "neutral": true}')`,
    'No open invitation has this code.',
  ],
  [
    'to join classes that are not there',
    'insert into dc_enrollments (class_id, student_id) values (gen_random_uuid(), auth.uid())',
    'This class is not open.',
  ],
  [
    'six comments at once',
    `insert into replies (thread_id, body) select (select id from threads limit 1), 'Hello' from generate_series(1, 6)`,
    'too much at once',
  ],
])('whoever tries %s for ever is stopped for a minute, and nobody else', async (_, statement, refusal) => {
  const ada = await town.caller()
  await town.sql(`insert into threads (title, body, author_id) values ('Market day', 'Come early', $1)`, [
    ada.claims.sub,
  ])
  // In one statement, which begins and ends in the same minute. The first tries may take off those of somebody else.
  const tries = 'select script.tries($1, 20) as first, script.count_on(2000), script.tries($1, 1) as last'
  const [answers] = await town.as(ada, tries, [statement])
  expect(answers).toMatchObject({
    first: expect.stringContaining(refusal),
    last: expect.stringContaining(tooFast),
  })
  await expect(town.as(await town.caller(), statement)).rejects.toThrow(refusal)

  await town.sql('select script.count_on(100::bigint << 52)') // Minutes.
  await expect(town.as(ada, statement)).rejects.toThrow(refusal)
})

test.each([
  ['a refused change', 'a member', 'POST', 'threads', { title: '' }, true],
  ['a refused change', 'a visitor', 'POST', 'threads', { title: '' }, true],
  ['a call that could write', 'a member', 'POST', 'rpc/tav_inbox_read', {}, true],
  ['a call that only reads', 'a member', 'POST', 'rpc/tav_search', { p_words: ['yam'] }, false],
  ['reading', 'a member', 'GET', 'threads', undefined, false],
  ['a change', 'the server', 'POST', 'blocked_words', { word: 'yam' }, false],
])('%s by %s: %s %s %j is counted as a try: %s', async (_, who, method, address, body, isCounted) => {
  const { access_token } = await (await town.member()).signIn()
  const headers = {
    apikey: who === 'the server' ? town.serviceKey : town.anonKey,
    'content-type': 'application/json',
    ...(who === 'a member' && { authorization: `Bearer ${access_token}` }),
  }
  const counts = async () =>
    JSON.stringify(
      await town.sql(
        `select pg_sequence_last_value(oid) from pg_class where relname like 'tries%' order by oid`,
      ),
    )
  const before = await counts()
  await fetch(`${town.backendUrl}/rest/v1/${address}`, { method, headers, body: JSON.stringify(body) })
  expect((await counts()) !== before).toBe(isCounted)
})

test('nobody touches the counts of tries', async () => {
  const people = { visitor, member: await town.caller(), moderator: await town.caller({ moderator: true }) }
  for (const change of [`nextval('app.tries_1')`, `setval('app.tries_1', 1)`, `app.count_try('ada')`])
    expect(await town.whoMay(people, `select ${change}`)).toBe('')
})

/** What a script does at once, as the statement that does it, and how often. */
const floods: [what: string, statement: string, times: number, refusal: string][] = [
  [
    '5,000 comments in five requests',
    `insert into replies (thread_id, body) select $1, 'Hello ' || n from generate_series(1, 1000) n`,
    1,
    tooFast,
  ],
  [
    'six comments in one request',
    `insert into replies (thread_id, body) select $1, 'Hello ' || n from generate_series(1, 6) n`,
    1,
    'too much at once',
  ],
  [
    '1,000 posts in one request',
    `insert into threads (title, body) select $1, 'Hello ' || n from generate_series(1, 1000) n`,
    1,
    tooFast,
  ],
  [
    '4,000 reports',
    `insert into reports (target_type, target_id, reason) select 'thread', id, 'spam' from threads where $1 <> '' limit 61`,
    1,
    tooFast,
  ],
  [
    'reports on what does not exist',
    `insert into reports (target_type, target_id, reason) values ('thread', gen_random_uuid(), $1)`,
    1,
    'no longer here',
  ],
]
test.each(floods)('%s', async (_, statement, times, refusal) => {
  const { id } = await town.member()
  const [post] = await town.sql<{ id: string }>(
    `insert into threads (title, body, author_id)
     select 'Market day', 'Come early', $1 from generate_series(1, 61) returning id`,
    [id],
  )
  const answers: unknown[] = []
  for (let i = 0; i < times; i++)
    answers.push(await town.as(signedIn(id), statement, [post!.id]).catch((error) => error.message))
  expect(JSON.stringify(answers.pop())).toContain(refusal)
  expect(JSON.stringify(answers)).not.toContain(refusal)
})

test.each([
  ['1 GB of clips in thirteen seconds', 12, 50_000_000, '1 minute'],
  ['a hundred clips in a day', 100, 50_000_000, '1 day'],
  ['a thousand small files in a day', 1000, 10, '1 day'],
])('%s are more than a member may store, whatever the bucket', async (_, files, size, within) => {
  const { id } = await town.member()
  const upload = (bucket: string) =>
    town.sql(
      `insert into storage.objects (bucket_id, name, owner_id, metadata)
       values ($1, gen_random_uuid(), $2, jsonb_build_object('size', $3::int, 'mimetype', 'image/jpeg'))`,
      [bucket, id, size],
    )
  await town.sql('delete from app.paces where member_id = $1', [id])
  await upload('photos')
  await town.sql(
    `update app.paces set count = count * ($2 - 1) where member_id = $1 and within = $3::interval`,
    [id, files, within],
  )
  await upload('creator-review')
  await expect(upload('tavro-viveverove')).rejects.toThrow(tooFast)
})

test.each([
  ['a logo', `select tav_pos_v3_shop_save('My shop', '', '', 'data:image/jpeg;base64,/9j/' || $1::text, '')`],
  [
    'a report about the archive',
    `insert into tav_heritage_reports (user_id, entry_id, reason)
     select auth.uid(), id, 'Not so ' || $1 from tav_heritage_entries limit 1`,
  ],
])('a million letters a day are enough, also in %s', async (_, statement) => {
  await town.sql(`
    insert into app.heritage_entries (title, body, category, account_type, source_name, credit, status)
    values ('The first well', 'It was dug by hand, in one dry season.', 'history', 'oral', 'An elder', 'Ada', 'published')`)
  const ada = await town.caller()
  await town.as(ada, statement, ['abcd'])
  await town.sql(`update app.paces set count = 1000000 where kind = 'letters' and member_id = $1`, [
    ada.claims.sub,
  ])
  await expect(town.as(ada, statement, ['efgh'])).rejects.toThrow(tooFast)
})

test('who turns from child to adult and back does not fill the log', async () => {
  const ada = await town.caller({ photo: false })
  const turn = (year: number) => town.as(ada, `update members set date_of_birth = '${year}-01-01'`)
  for (let i = 0; i < 5; i++) {
    await turn(2012)
    await turn(1990)
  }
  await turn(2012)
  await expect(turn(1990)).rejects.toThrow(tooFast)
})

test('one request writes few rows', async () => {
  const ada = await town.caller()
  await town.as(ada, 'insert into letters values (1), (2)')
  await expect(town.as(ada, 'insert into letters values (1), (2), (3)')).rejects.toThrow('too much at once')
  await town.sql('insert into letters values (1), (2), (3)')
})

test('nobody keeps the pages of others busy', async () => {
  const [ada, tunde] = [await town.member(), await town.member()]
  const ask = (what: string) => town.ask(signedIn(ada.id), 'tav_follow_action($1, $2)', tunde.id, what)
  const told = () => town.sql('select topics from tav_told where member_id = $1', [tunde.id])
  await ask('cancel')
  expect(await told()).toEqual([])
  await ask('request')
  expect(await told()).toHaveLength(1)
  await town.sql(`update app.paces set count = 599 where kind = 'news' and member_id = $1`, [ada.id])
  await ask('cancel')
  await expect(ask('request')).rejects.toThrow(tooFast)
})

test('whoever changes nothing tells nobody', async () => {
  const changes = await town.sql<{ change: string }>(`
    select format(change, relname, attname) as change
    from pg_class c join pg_attribute on attrelid = c.oid and attnum > 0, (values
      ('update', 'update %1$I set %2$I = %2$I where false'),
      ('delete', 'delete from %I where false')) as changes (kind, change)
    where relnamespace = 'public'::regnamespace and relkind = 'r' and has_column_privilege('authenticated', c.oid, attnum, 'select')
      and case kind when 'update' then has_column_privilege('authenticated', c.oid, attnum, kind)
        else has_table_privilege('authenticated', c.oid, kind) and attnum = 1 end`)
  const ada = await town.caller()
  const told: string[] = []
  for (const { change } of changes) {
    const writes = await town.ground.database.asCaller(ada, async (query) => {
      await query(change)
      return query('select where pg_current_xact_id_if_assigned() is not null')
    })
    if (writes.length > 0) told.push(change)
  }
  expect(changes.length).toBeGreaterThan(50)
  expect(told).toEqual([])
})

test.each([
  [
    'to follow',
    (whom: string) => `tav_follow_action('${whom}', 'request')`,
    (ada: string) => `tav_follow_action('${ada}', 'decline')`,
  ],
  [
    'into a group',
    (whom: string, group: string) => `member_group_action('invite', '${group}', '{"members": ["${whom}"]}')`,
    (_: string, group: string) => `member_group_action('decline', '${group}')`,
  ],
])('whoever has said no is not asked %s again and again', async (_, ask, decline) => {
  const [ada, tunde, kemi] = [await town.member(), await town.member(), await town.member()]
  const group = crypto.randomUUID()
  const form = { name: 'Farmers', colour: 'navy' }
  await town.ask(signedIn(ada.id), `member_group_action('create', null, $1, $2)`, form, group)
  for (let i = 0; i < 5; i++) {
    await town.ask(signedIn(ada.id), ask(tunde.id, group))
    await town.ask(signedIn(tunde.id), decline(ada.id, group))
  }
  const again = town.ask(signedIn(ada.id), ask(tunde.id, group))
  await expect(again).rejects.toThrow(`You have asked ${tunde.name} often enough for today.`)
  await town.ask(signedIn(ada.id), ask(kemi.id, group))
})

/** What members may write or call without a pace of its own, by the reason why it floods nothing. */
const withoutPace = {
  'only moderators, staff and hosts may': `
    admins bans blocked_words chat_groups chat_mutes hosts live_mutes sponsors staff_roles warnings
    award_monthly_badges clear_prize_flag get_prize_details mark_prize_paid tav_heritage_review
    tav_live_lock tav_live_review_session tav_live_turn tav_meeting_control tav_referral_review
    tav_creator_review_decide tav_creator_unblock vantu_create_challenge vantu_moderate vantu_process_withdrawal`,
  'one row a member': `
    tav_email_prefs_set tav_email_unsubscribe tav_referral_claim tav_referral_dashboard`,
  'changes what is there, or adds to it once': `
    tav_call_action tav_call_info tav_heritage_attach tav_inbox_read tav_loose_files tav_meeting_cancel_wait
    tav_record_post_view
    tav_record_post_views vantu_record_view tav_dj_action tav_dj_join tav_dj_leave`,
}

test('every table and function that members write with keeps to a pace', async () => {
  const functions = await town.sql<{ name: string; body: string; isOpen: boolean }>(`
    select proname as name, regexp_replace(prosrc, '--[^\n]*', '', 'g') as body,
      pronamespace = 'public'::regnamespace and provolatile = 'v' and prorettype <> 'trigger'::regtype
        and has_function_privilege('authenticated', oid, 'execute') as "isOpen"
    from pg_proc where pronamespace in ('public'::regnamespace, 'app'::regnamespace)`)
  const triggers = await town.sql<{ table: string; name: string; event: string }>(`
    select relname as table, proname as name, event
    from pg_trigger t join pg_class c on c.oid = tgrelid join pg_proc p on p.oid = tgfoid
      join (values (4, 'insert into'), (8, 'delete from'), (16, 'update')) events (bit, event) on tgtype & bit > 0
    where not tgisinternal`)
  const tables = await town.sql<{ name: string }>(`
    select distinct relname as name from pg_class c join pg_policy on polrelid = c.oid
    where relnamespace = 'public'::regnamespace and polcmd in ('a', '*')
      and has_any_column_privilege('authenticated', c.oid, 'insert')`)

  const setOffBy = (event: string, table: string) =>
    triggers.filter((one) => one.event === event && one.table === table).map(({ name }) => name)
  const called = (body: string) => [
    ...[...body.matchAll(/(\w+)\s*\(/g)].map(([, name]) => name!),
    ...[...body.matchAll(/(insert into|delete from|update)\s+(?:public\.|app\.)?(\w+)/g)].flatMap(
      ([, event, table]) => setOffBy(event!, table!),
    ),
  ]
  // Telling pages has a pace for all together, which says nothing about what is stored.
  const seen = new Map([
    ['keep_pace', true],
    ['tell_pages', false],
  ])
  const keepsPace = (name: string): boolean => {
    if (!seen.has(name)) {
      seen.set(name, false)
      const bodies = functions.filter((one) => one.name === name).map(({ body }) => body)
      seen.set(
        name,
        bodies.some((body) => called(body).some(keepsPace)),
      )
    }
    return seen.get(name)!
  }

  const found = [
    ...tables.filter(({ name }) => !setOffBy('insert into', name).some(keepsPace)),
    ...functions.filter(({ name, isOpen }) => isOpen && !keepsPace(name)),
  ]
  const known = Object.values(withoutPace).join(' ').trim().split(/\s+/)
  expect(found.map(({ name }) => name).sort()).toEqual(known.sort())
})
