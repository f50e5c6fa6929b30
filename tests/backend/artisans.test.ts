/*
 * Lists, finds, reports and hides the work of artisans by calling the SQL functions as different
 * callers, and compares what they get back. One town and one listing with a photo, saved by
 * `artisan` at the start, serve all the tests. They run in order, and later ones expect that
 * listing to be alone in the directory, so a test that adds listings deletes them again and the
 * one that hides it restores it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Caller } from '../../platform/ground.ts'
import { KINDS_OF_WORK, REPORT_REASONS } from '../../src/trade/artisans/rules.ts'
import { openTown, signedIn, type Town, visitor } from './town.ts'

let town: Town
let people: Record<string, Caller>
let artisan: string
/**
 * A function, because `artisan` has no value until `beforeAll` has run. The path starts with the
 * id of the owner; `another/photo.jpg` is refused further down.
 */
const photo = () => `${artisan}/00000000-0000-4000-8000-000000000001.jpg`

const work = {
  business_name: 'Ada Sews',
  trade: 'Tailor',
  experience_years: '5',
  address: 'Soriba road',
  phone: '',
  description: 'School uniforms and repairs',
  availability: '',
  photo_path: '',
  consent: true,
}
/**
 * The JSON stands between single quotes in the statement, so no value in `work` or `more` may
 * contain an apostrophe.
 */
const save = (more: object = {}) => `select tav_artisan_save('${JSON.stringify({ ...work, ...more })}')`
/**
 * `more` is put directly behind the id and must bring its own comma: `", 'Wrong details'"` becomes
 * the third argument.
 */
const action = (name: string, more = '') => `select tav_artisan_action('${name}', '${artisan}'${more})`

interface Directory {
  rows: { user_id: string; reports: number | null }[]
  mine: { moderation_note: string } | null
  admin: boolean
  total: number
}
/**
 * Writes as many placeholders as there are search values: two values give `$1,$2`, none gives
 * empty brackets. Arguments left out at the end fall back to the defaults of the SQL function.
 */
const directory = async (who: string, ...search: unknown[]) => {
  const places = search.map((_, index) => `$${index + 1}`).join()
  const [row] = await town.as<{ found: Directory }>(
    people[who]!,
    `select tav_artisan_directory(${places}) as found`,
    search,
  )
  return row!.found
}

beforeAll(async () => {
  town = await openTown()
  artisan = (await town.member({ firstName: 'Ada' })).id
  const admin = await town.member({ moderator: true })
  // The lists of names expected further down follow the order of these keys.
  people = {
    visitor,
    newcomer: await town.caller({ photo: false }),
    artisan: signedIn(artisan),
    member: await town.caller(),
    suspended: await town.caller({ suspended: true }),
    moderator: await town.caller({ moderator: true }),
    admin: signedIn(admin.id, 'aal2'),
  }
  // A row in `storage.objects` is enough of a photo here, since the tests select the row and never
  // fetch a file.
  await town.sql(`
    insert into staff_roles values ('${admin.id}', 'admin');
    insert into storage.objects (bucket_id, name) values ('artisan-work', '${photo()}')`)
  await town.as(people.artisan!, save({ photo_path: photo() }))
})
afterAll(() => town.close())

test('the page offers the kinds of work, and reasons to report one, that the database knows', async () => {
  expect(
    await town.sql('select app.kinds_of_work() as kinds, app.artisan_report_reasons() as reasons'),
  ).toEqual([{ kinds: KINDS_OF_WORK, reasons: REPORT_REASONS }])
})

// The statements are functions because this table is built while the file loads, before
// `beforeAll` has set `artisan`.
test.each<[what: string, statement: () => string, who: string]>([
  ['search', () => 'select tav_artisan_directory()', 'artisan, member, suspended, moderator, admin'],
  ['list their work', () => save(), 'artisan, member, moderator, admin'],
  ['report', () => action('report', ", 'Wrong details'"), 'member, suspended, moderator, admin'],
  ['hide a listing', () => action('admin-hide'), 'admin'],
  ['read reports', () => `select tav_artisan_report_details('${artisan}')`, 'admin'],
  [
    'see a photo of work',
    () => `select from storage.objects where name = '${photo()}'`,
    'artisan, member, suspended, moderator, admin',
  ],
])('who may %s', async (_, statement, who) => {
  expect(await town.whoMay(people, statement())).toBe(who)
})

// The block has to outlast the profile. The profile is copied, deleted and put back, and then its
// owner saves the listing again; it must still be blocked and carry the note of the admin.
test('a hidden listing does not come back with new details', async () => {
  const { id } = await town.member()
  await town.as(signedIn(id), save())
  await town.as(people.admin!, `select tav_artisan_action('admin-hide', $1, '', 'No such workshop')`, [id])
  await town.sql(`create table kept as select * from profiles where id = '${id}'`)
  await town.sql(`delete from profiles where id = '${id}'`)
  await town.sql('insert into profiles select * from kept; drop table kept')
  await town.as(signedIn(id), save())
  expect(
    await town.sql('select blocked, moderation_note from app.artisans where user_id = $1', [id]),
  ).toEqual([{ blocked: true, moderation_note: 'No such workshop' }])
  // The tests below count listings, so this one may not stay.
  await town.sql('delete from app.artisans where user_id = $1', [id])
})

// Each case changes one field of the valid `work`, so the refusal can come from that field alone.
// The 81 years are one more than the highest number allowed.
test.each<[more: object, refused: string]>([
  [{ consent: false }, 'Please agree to show your details to members.'],
  [{ trade: 'Other work' }, 'Your kind of work must have at least 2 characters.'],
  [{ description: 'Call me on 0803 123 4567' }, 'Please keep phone numbers in the phone field.'],
  [{ business_name: 'Idiots and sons' }, 'Please keep it respectful: the town filters some of these words.'],
  [{ experience_years: '81' }, 'Please enter your years of experience, from 0 to 80.'],
  [{ photo_path: 'another/photo.jpg' }, 'Choose a photo of your own.'],
])('a listing with %j is refused', async (more, refused) => {
  expect(await town.try(people.member!, save(more))).toBe(refused)
})

test('members find the work they need, and page through it', async () => {
  // Gives everybody except the artisan the same painter's listing, so that a search has something
  // to leave out.
  await town.sql(`
    insert into app.artisans (user_id, business_name, trade, address, experience_years, description)
    select id, 'Workshop', 'Painter', 'Ferun', 1, 'Walls inside and out' from profiles where id <> '${artisan}'`)
  expect((await directory('member', 'uniforms', 'Tailor', 'SORIBA')).rows).toMatchObject([
    { user_id: artisan },
  ])
  // All terms must fit the same listing: the word is found at the tailor's, but not among
  // painters.
  expect(await directory('member', 'uniforms', 'Painter')).toMatchObject({ rows: [], total: 0 })
  const all = await directory('member')
  // The fourth value skips rows. With a total of 7 it skips 6 and one row is left, while `total`
  // still counts all 7.
  expect(await directory('member', '', '', '', all.total - 1)).toMatchObject({ total: all.total, rows: [{}] })
  await town.sql(`delete from app.artisans where user_id <> '${artisan}'`)
})

test('a hidden listing is gone for members with its photo, and its owner reads why', async () => {
  await town.as(people.member!, action('report', ", 'Suspected scam', 'Took my money'"))
  await town.as(people.admin!, action('admin-hide', ", '', 'Please call us'"))
  expect((await directory('member')).rows).toEqual([])
  // An empty list, not a message: the row of the photo is filtered out without an error.
  expect(await town.try(people.member!, `select from storage.objects where name = '${photo()}'`)).toEqual([])
  expect((await directory('artisan')).mine).toMatchObject({
    blocked: true,
    moderation_note: 'Please call us',
  })
  expect(await town.try(people.artisan!, save())).toContain('An admin has hidden your listing.')
  // The same last argument, `true`, gives a member nothing and an admin the hidden listing with
  // its count of reports.
  expect((await directory('member', '', '', '', 0, true)).rows).toEqual([])
  expect((await directory('admin', '', '', '', 0, true)).rows).toMatchObject([
    { user_id: artisan, reports: 1 },
  ])
  await town.as(people.admin!, action('admin-restore'))
  expect((await directory('member')).rows).toHaveLength(1)
})
