import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Caller } from '../../platform/ground.ts'
import { openTown, signedIn, type Town, visitor } from './town.ts'

let town: Town
let people: Record<string, Caller>
const ids: Record<string, string> = {}

const save = (who: string, names: Record<string, string>, discoverable = true) =>
  town.as(
    people[who]!,
    `insert into family_profiles (user_id, ${Object.keys(names).join()}, discoverable)
     values ('${ids[who]}', ${Object.values(names).map((name) => `'${name}'`)}, ${discoverable})
     on conflict (user_id) do update set discoverable = excluded.discoverable returning user_id`,
  )
const matches = (who: string) =>
  town.as<{ relative_id: string; country: string | null; match_score: number }>(
    people[who]!,
    'select * from find_family_matches()',
  )
const connect = (who: string, relative: string) =>
  `insert into family_relationships (requester_id, relative_id) values ('${ids[who]}', '${relative}') returning id`

beforeAll(async () => {
  town = await openTown()
  for (const name of ['ada', 'bola', 'chidi', 'hidden']) ids[name] = (await town.member()).id
  ids.moderator = (await town.member({ moderator: true })).id
  people = {
    visitor,
    ...Object.fromEntries(Object.entries(ids).map(([name, id]) => [name, signedIn(id)])),
    moderator: signedIn(ids.moderator!, 'aal2'),
  }
  await save('ada', {
    family_surname: 'Adéyẹmọ',
    ancestral_quarter: 'Soriba',
    country_of_residence: 'Nigeria',
  })
  await save('bola', { family_surname: ' adeyemo ', grandfather_name: 'Ojo', country_of_residence: 'Canada' })
  await save('chidi', { family_surname: 'Okorie', country_of_residence: 'Canada' })
  await save('hidden', { family_surname: 'Adeyemo' }, false)
})
afterAll(() => town.close())

test('names match without their accents, and a match tells a score and no name', async () => {
  const [match, ...others] = await matches('ada')
  // The surname, out of surname, quarter and grandfather.
  expect(match).toMatchObject({ country: 'Canada', match_score: 33 })
  expect(others).toEqual([])
  expect(Object.values(ids)).not.toContain(match!.relative_id)
  expect(await matches('ada')).toEqual([match])
  expect([await matches('chidi'), await matches('hidden')]).toEqual([[], []])
})

test.each([
  [
    'read what a member knows of the family',
    `select from family_profiles where family_surname = 'Adéyẹmọ'`,
    'ada',
  ],
  ['ask a member by their public id', () => connect('ada', ids.bola!), ''],
  [
    'ask with what only another member was told',
    async () => connect('chidi', (await matches('ada'))[0]!.relative_id),
    '',
  ],
  ['ask with a possible relative', async () => connect('ada', (await matches('ada'))[0]!.relative_id), 'ada'],
])('%s', async (_, statement, who) => {
  const text = typeof statement === 'string' ? statement : await statement()
  expect(await town.whoMay(people, text)).toBe(who)
})

test('no name before both have agreed, and nothing ever for anybody else', async () => {
  const ask = connect('ada', (await matches('ada'))[0]!.relative_id)
  const back = connect('bola', (await matches('bola'))[0]!.relative_id)
  const [request] = await town.as<{ id: string }>(people.ada!, ask)
  for (const again of [ask, back]) {
    const who = again === ask ? people.ada! : people.bola!
    expect(await town.try(who, again)).toMatch(/duplicate/)
  }
  expect(await matches('ada')).toEqual([])

  const requests = (who: string) => town.as(people[who]!, 'select * from family_requests()')
  const sent = { direction: 'outgoing', other_id: null, other_name: 'Possible relative' }
  expect(await requests('ada')).toEqual([{ id: request!.id, ...sent }])
  expect(await requests('bola')).toMatchObject([{ direction: 'incoming', other_id: ids.ada }])

  const all = 'from family_relationships'
  expect(await town.whoMay(people, `select id ${all}`)).toBe('ada, bola')
  expect(await town.whoMay(people, `select relative_id ${all}`)).toBe('')
  const accept = `update family_relationships set status = 'accepted' where id = '${request!.id}' returning id`
  expect(await town.whoMay(people, accept)).toBe('bola')
  await town.as(people.bola!, accept)
  for (const [who, other] of [
    ['ada', 'bola'],
    ['bola', 'ada'],
  ]) {
    const family = await town.as(people[who!]!, 'select other_id from family_connections()')
    expect(family).toEqual([{ other_id: ids[other!] }])
  }
  expect(await town.whoMay(people, 'select from family_connections()')).toBe('ada, bola')
  expect(await town.whoMay(people, `delete ${all} where id = '${request!.id}' returning id`)).toBe(
    'ada, bola',
  )
})

test('whoever may not take part is not found, and can always stop being found', async () => {
  const { id } = await town.member()
  const suspended = signedIn(id)
  const share = (discoverable: boolean) =>
    `insert into family_profiles (user_id, family_surname, discoverable) values ('${id}', 'Okorie', ${discoverable})
     on conflict (user_id) do update set discoverable = excluded.discoverable returning discoverable`
  await town.as(suspended, share(true))
  await town.sql(`insert into bans (user_id, reason) values ('${id}', 'Insults')`)
  expect(await town.try(suspended, share(true))).toContain('suspended')
  expect(await town.as(suspended, share(false))).toEqual([{ discoverable: false }])
})

test('who was declined does not ask again, and not with a new profile either', async () => {
  await town.sql(`update family_relationships set status = 'declined'`)
  await town.sql(`
    create table kept as select * from profiles where id = '${ids.ada}';
    create table names as select * from family_profiles where user_id = '${ids.ada}';
    delete from profiles where id = '${ids.ada}';
    insert into profiles select * from kept;
    insert into family_profiles select * from names`)
  expect(await town.whoMay(people, `delete from family_relationships where true returning id`)).toBe('bola')
  expect(await matches('ada')).toEqual([])
})
