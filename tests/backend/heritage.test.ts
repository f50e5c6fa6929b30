import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Caller } from '../../platform/ground.ts'
import { openTown, signedIn, type Town, visitor } from './town.ts'

let town: Town
let people: Record<string, Caller>
let author: string
const tokens: Record<string, string> = {}

const memory = {
  title: ' The first well ',
  category: 'elders',
  account_type: 'oral',
  year: '1931',
  date_note: '',
  body: 'My grandmother drew water here.',
  source_name: 'Told by my grandmother',
  source_url: '',
  credit: 'Family of Ada',
  consent: true,
}
const submit = (more: object = {}, rest = '') =>
  `select tav_heritage_submit('${JSON.stringify({ ...memory, ...more })}'${rest}) as id`
const review = (entry: string, action = 'published', version = 'version') =>
  `select tav_heritage_review(id, '${action}', 'Thank you', ${version}) from tav_heritage_entries where id = '${entry}'`

/** A contribution of the author. */
async function contribute(status = 'pending'): Promise<string> {
  const [row] = await town.as<{ id: string }>(people.author!, submit())
  await town.sql('update app.heritage_entries set status = $2 where id = $1', [row!.id, status])
  return row!.id
}

beforeAll(async () => {
  town = await openTown()
  const members = {
    author: await town.member(),
    member: await town.member(),
    suspended: await town.member({ suspended: true }),
    editor: await town.member(),
    moderator: await town.member({ moderator: true }),
  }
  author = members.author.id
  people = {
    visitor,
    newcomer: await town.caller({ photo: false }),
    ...Object.fromEntries(
      Object.entries(members).map(([name, { id }]) => [
        name,
        signedIn(id, name === 'editor' || name === 'moderator' ? 'aal2' : 'aal1'),
      ]),
    ),
  }
  for (const name of ['author', 'member'] as const) tokens[name] = (await members[name].signIn()).access_token
  await town.sql(`
    insert into app.staff_access (member_id, title, duties, accepted_at)
    values ('${members.editor.id}', 'Archive', '{content}', now());`)
})
afterAll(() => town.close())

const everybodySignedIn = 'newcomer, author, member, suspended, editor, moderator'
test.each<[what: string, status: string, statement: (entry: string) => string, who: string]>([
  [
    'read a story',
    'published',
    (id) => `select from tav_heritage_entries where id = '${id}'`,
    everybodySignedIn,
  ],
  [
    'read what waits',
    'pending',
    (id) => `select from tav_heritage_entries where id = '${id}'`,
    'author, editor, moderator',
  ],
  ['contribute', 'pending', () => submit(), 'author, member, editor, moderator'],
  [
    'change what waits',
    'pending',
    (id) => submit({ title: 'The old well' }, `, '${id}', 2`),
    'author, editor, moderator',
  ],
  [
    'change what is published',
    'published',
    (id) => submit({ title: 'The old well' }, `, '${id}', 2`),
    'editor, moderator',
  ],
  ['decide', 'pending', (id) => review(id), 'editor, moderator'],
  [
    'publish past the editors',
    'pending',
    () => `update tav_heritage_entries set status = 'published' where true returning id`,
    '',
  ],
  [
    'save a story',
    'published',
    (id) =>
      `insert into tav_heritage_bookmarks (user_id, entry_id) values (auth.uid(), '${id}') returning entry_id`,
    everybodySignedIn,
  ],
  [
    'save what waits',
    'pending',
    (id) =>
      `insert into tav_heritage_bookmarks (user_id, entry_id) values (auth.uid(), '${id}') returning entry_id`,
    '',
  ],
  [
    'report a story',
    'published',
    (id) =>
      `insert into tav_heritage_reports (user_id, entry_id, reason) values (auth.uid(), '${id}', 'Wrong year')`,
    'author, member, suspended, editor, moderator',
  ],
])('who may %s', async (_, status, statement, who) => {
  expect(await town.whoMay(people, statement(await contribute(status)))).toBe(who)
})

test.each<[more: object, refused: string]>([
  [{ consent: false }, 'Confirm that you have permission to publish this.'],
  [{ body: 'Too short' }, 'The story must have at least 20 characters.'],
  [{ source_url: 'http://arkelo.example' }, 'Use an HTTPS source link.'],
  [{ source_url: 'https://me:word@arkelo.example' }, 'Use an HTTPS source link.'],
  [{ year: '2201' }, 'Use a year from -5000 to 2200, or leave it empty.'],
  [{ year: 'long ago' }, 'Use a year from -5000 to 2200, or leave it empty.'],
])('a contribution with %j is refused', async (more, refused) => {
  expect(await town.try(people.member!, submit(more))).toBe(refused)
})

test('a contribution sent again is there once, and nobody writes over it', async () => {
  const id = crypto.randomUUID()
  const again = `, null, null, '${id}'`
  for (const _ of ['sent', 'sent again'])
    expect(await town.as(people.author!, submit({}, again))).toEqual([{ id }])
  expect(await town.try(people.member!, submit({ title: 'Mine now' }, again))).toMatch('duplicate key')
  expect(await town.sql('select title, version from app.heritage_entries where id = $1', [id])).toEqual([
    { title: 'The first well', version: 1 },
  ])
})

test('the archive’s list shows how a text begins, and the search finds its end', async () => {
  const [published, waiting] = [await contribute('published'), await contribute()]
  await town.sql('update app.heritage_entries set body = $2 where id = any ($1)', [
    [published, waiting],
    `${'Long ago. '.repeat(30)}Àgbàdo.`,
  ])
  const [row] = await town.as<{ lead: string }>(
    people.member!,
    'select lead from tav_heritage_entries where id = $1',
    [published],
  )
  expect(row!.lead).toHaveLength(240)
  const found = await town.as(people.author!, `select tav_heritage_found('agbado') as id`)
  expect(found).toEqual([{ id: published }])
})

test('what an editor has noted on a published entry stays between the editors and its author', async () => {
  const id = await contribute('published')
  await town.sql(`update app.heritage_entries set review_note = 'Thank you' where id = $1`, [id])
  const find = `select title from tav_heritage_entries where id = '${id}'`
  expect(await town.whoMay(people, `${find} and review_note <> ''`)).toBe('author, editor, moderator')
  expect(await town.whoMay(people, `${find} and review_note = ''`)).toBe('newcomer, member, suspended')
})

test('two people who change the same entry do not undo each other, and no editor publishes their own words', async () => {
  const id = await contribute()
  await town.as(people.editor!, submit({ title: 'The well of 1931' }, `, '${id}', 2`))
  // The answer got lost.
  await town.as(people.editor!, submit({ title: 'The well of 1931' }, `, '${id}', 2`))
  const meanwhile = 'This entry changed meanwhile. Open it again and repeat your change.'
  expect(await town.try(people.author!, submit({ title: 'Our well' }, `, '${id}', 2`))).toBe(meanwhile)
  expect(await town.try(people.editor!, review(id, 'published', '2'))).toBe(meanwhile)
  expect(await town.whoMay(people, review(id, 'published', '3'))).toBe('moderator')
  expect(await town.sql(`select action from mod_log where details = 'The well of 1931'`)).toEqual([
    { action: 'changed a heritage entry of' },
  ])
  // An entry that is gone is not said to be saved.
  const gone = submit({}, `, '${crypto.randomUUID()}', null`)
  expect(await town.try(people.editor!, gone)).toBe('This entry is not yours, or no longer here.')
})

test('a decision closes the reports, is on record, and is never on one’s own entry', async () => {
  const id = await contribute('published')
  const report = `insert into tav_heritage_reports (user_id, entry_id, reason) values (auth.uid(), $1, 'Wrong year')`
  await town.as(people.member!, report, [id])
  const open = () =>
    town.as(people.editor!, 'select reason from tav_heritage_reports where entry_id = $1 and not resolved', [
      id,
    ])
  expect(await open()).toHaveLength(1)
  const refusal = await town.try(people.newcomer!, report, [id])
  expect(refusal).toBe('Finish your profile to report something.')
  await town.as(people.editor!, review(id, 'changes', '2'))
  // The answer got lost.
  await town.as(people.editor!, review(id, 'changes', '2'))
  expect(await open()).toEqual([])
  expect(await town.sql('select status, review_note from app.heritage_entries where id = $1', [id])).toEqual([
    { status: 'changes', review_note: 'Thank you' },
  ])
  expect(
    await town.sql(`select action from mod_log where target_user = $1 and action like 'asked%'`, [author]),
  ).toEqual([{ action: 'asked for changes to a heritage entry of' }])

  const [own] = await town.as<{ id: string }>(people.editor!, submit())
  expect(await town.try(people.editor!, review(own!.id))).toBe('Another editor must decide this entry.')
  await town.sql(`update app.heritage_entries set status = 'published' where id = $1`, [own!.id])
  await town.as(people.member!, report, [own!.id])
  const readers = `select from tav_heritage_reports where entry_id = '${own!.id}'`
  expect(await town.whoMay(people, readers)).toBe('moderator')
})

// ---- Files

const call = (who: string, path: string, body: BodyInit, type: string) =>
  fetch(`${town.backendUrl}/storage/v1/object/${path}`, {
    method: 'POST',
    headers: { apikey: town.anonKey, authorization: `Bearer ${tokens[who]}`, 'content-type': type },
    body,
  })
const upload = (who: string, path: string, type = 'image/webp', size = 100) =>
  call(who, `tavro-heritage/${path}`, new Uint8Array(size), type)
const fileOf = (entry: string, ending = 'webp') => `${author}/${entry}/${crypto.randomUUID()}.${ending}`
const attach = (entry: string, path: string, kind = 'image') =>
  `select tav_heritage_attach('${entry}', '${JSON.stringify([{ kind, path, alt: 'The well in 1931' }])}')`
async function address(who: string, path: string, expiresIn = 3600): Promise<string | undefined> {
  const answer = await call(
    who,
    `sign/tavro-heritage/${path}`,
    JSON.stringify({ expiresIn }),
    'application/json',
  )
  return (await answer.json()).signedURL
}

test('files arrive only in the author’s own waiting entry, and nothing is overwritten', async () => {
  const [waiting, published] = [await contribute(), await contribute('published')]
  const path = fileOf(waiting)
  const tries: [who: string, path: string, type: string, size: number, status: number][] = [
    ['member', path, 'image/webp', 100, 400],
    ['author', fileOf(published), 'image/webp', 100, 400],
    ['author', `${author}/${waiting}/photo.webp`, 'image/webp', 100, 400],
    ['author', path, 'image/png', 100, 400],
    ['author', path, 'image/webp', 20971521, 400],
    ['author', path, 'image/webp', 100, 200],
    ['author', path, 'image/webp', 100, 400],
    ['author', fileOf(waiting, 'jpg'), 'image/jpeg', 100, 200],
  ]
  for (const [who, path, type, size, status] of tries)
    expect([who, path, type, size, (await upload(who, path, type, size)).status]).toEqual([
      ...[who, path, type, size, status],
    ])
})

test('only files that have arrived and fit their kind join an entry, once', async () => {
  const id = await contribute()
  const [photo, heavy] = [fileOf(id), fileOf(id)]
  await upload('author', photo)
  await upload('author', heavy, 'image/webp', 2097153)
  const refusal = 'A file has not arrived, or is too large. Choose it again.'
  for (const [path, kind] of [
    [fileOf(id), 'image'],
    [heavy, 'image'],
    [photo, 'video'],
  ])
    expect(await town.try(people.author!, attach(id, path!, kind))).toBe(refusal)
  expect(await town.try(people.member!, attach(id, photo))).toMatch('not yours')
  await town.as(people.author!, attach(id, photo))
  await town.as(people.author!, attach(id, photo))
  const another = fileOf(id)
  await upload('author', another)
  expect(await town.try(people.author!, attach(id, another))).toMatch('only once')
})

test('whoever reads the entry sees its files, under an address that runs out', async () => {
  const id = await contribute()
  const [shown, loose] = [fileOf(id), fileOf(id)]
  for (const path of [shown, loose]) await upload('author', path)
  await town.as(people.author!, attach(id, shown))
  expect(await address('member', shown)).toBeUndefined()
  await town.as(people.editor!, review(id))
  expect(await address('member', loose)).toBeUndefined()
  expect(await address('author', loose)).toBeDefined()

  const open = async (seconds?: number) =>
    `${town.backendUrl}/storage/v1${await address('member', shown, seconds)}`
  expect((await fetch(await open())).status).toBe(200)
  const brief = await open(1)
  await new Promise((done) => setTimeout(done, 2000))
  expect((await fetch(brief)).status).toBe(400)
  expect((await fetch(`${town.backendUrl}/storage/v1/object/public/tavro-heritage/${shown}`)).status).toBe(
    400,
  )
})
