import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Caller } from '../../platform/ground.ts'
import { openTown, signedIn, type Town, visitor } from './town.ts'

let town: Town
let people: Record<string, Caller>
const ids: Record<string, string> = {}

const INTRODUCTION = {
  enabled: true,
  side: 'abroad',
  circle: 'heritage',
  introduction: 'I bake.',
  country: 'Canada',
}
const save = (more: object = {}) =>
  `select home_abroad_save('${JSON.stringify({ ...INTRODUCTION, ...more }).replaceAll("'", "''")}')`
const inGroup = (action: string, data: object = {}, group = 'heritage') =>
  `select home_abroad_circle('${action}', '${group}', '${JSON.stringify(data)}') as view`

interface View {
  messages: { id: string; body: string; display_name: string; reported: boolean; reports: number }[]
  people: { side: string }[]
  known: object
}
const view = async (who: string, statement = inGroup('read')) =>
  (await town.as<{ view: View }>(people[who]!, statement))[0]!.view
const introductions = (who: string, ...asked: unknown[]) =>
  town.ask<{ rows: { display_name: string }[]; next: string | null }>(
    people[who]!,
    `home_abroad_people(${asked.map((_, place) => `$${place + 1}`)})`,
    ...asked,
  )

beforeAll(async () => {
  town = await openTown()
  for (const name of ['ada', 'bola', 'outsider', 'suspended', 'silenced'])
    ids[name] = (await town.member()).id
  ids.moderator = (await town.member({ moderator: true })).id
  people = {
    visitor,
    ...Object.fromEntries(Object.entries(ids).map(([name, id]) => [name, signedIn(id)])),
    moderator: signedIn(ids.moderator!, 'aal2'),
  }
  for (const who of ['ada', 'bola', 'suspended', 'silenced']) await town.as(people[who]!, save())
  await town.as(people.outsider!, save({ circle: 'technology' }))
  await town.sql('insert into bans (user_id, reason) values ($1, $2)', [ids.suspended, 'Rest'])
  await town.sql(`insert into app.member_limits (member_id, blocked, reason) values ($1, '{chat}', 'Rest')`, [
    ids.silenced,
  ])
})
afterAll(() => town.close())

test.each([
  [
    'read the introductions',
    'select home_abroad_data()',
    'ada, bola, outsider, suspended, silenced, moderator',
  ],
  ['introduce themselves', save(), 'ada, bola, outsider, silenced, moderator'],
  ['read a group', inGroup('read'), 'ada, bola, suspended, silenced'],
  ['write in a group', inGroup('send', { body: 'Hello' }), 'ada, bola'],
  [
    'leave',
    `select home_abroad_save('{"enabled": false}')`,
    'ada, bola, outsider, suspended, silenced, moderator',
  ],
])('who may %s', async (_, statement, who) => {
  expect(await town.whoMay(people, statement)).toBe(who)
})

test.each([
  [save({ side: '' }), 'Choose where you are joining from.'],
  [save({ circle: 'football' }), 'Choose your group.'],
  [
    save({ introduction: 'x'.repeat(281) }),
    'What you say about yourself can be at most 280 characters long.',
  ],
  [save({ teach: 'Baking, 0803 123 4567' }), 'Keep phone numbers out of your introduction.'],
  [inGroup('read', {}, 'technology'), 'Join this group to read and write in it.'],
  [inGroup('send', { body: 'x'.repeat(1001) }), 'A message can be at most 1000 characters long.'],
  [inGroup('send', { body: 'Call 0803 123 4567' }), 'Leave phone numbers out of group messages.'],
  [inGroup('remove', { message: 'x' }), 'Choose a message of this group.'],
])('%s is refused in words that the page shows', async (statement, refusal) => {
  expect(await town.try(people.ada!, statement)).toContain(refusal)
})

test('a message is read by its group alone, reported without its words, and leaves a notice behind', async () => {
  const { messages } = await view('ada', inGroup('send', { body: ' Ẹ káàárọ̀ ' }))
  const { id } = messages.at(-1)!
  expect((await view('bola')).messages.at(-1)).toMatchObject({ id, body: 'Ẹ káàárọ̀', reported: false })

  const reported = await view('bola', inGroup('report', { message: id }))
  expect(reported.messages.at(-1)).toMatchObject({ reported: true, reports: 1 })
  await view('bola', inGroup('report', { message: id }))
  const reports = await town.as<{ target_id: string; details: string }>(
    people.moderator!,
    'select target_id, details from reports',
  )
  expect(reports).toEqual([{ target_id: ids.ada, details: expect.not.stringContaining('káàárọ̀') }])

  expect(await town.try(people.bola!, inGroup('remove', { message: id }))).toMatch('Only the author')
  const removed = await view('ada', inGroup('remove', { message: id }))
  expect(removed.messages.at(-1)).toMatchObject({ id, body: 'Message removed' })
})

test('a page that is open is told only what is new', async () => {
  await view('ada', inGroup('send', { body: 'Old' }))
  const { known } = await view('bola')
  expect(await view('bola', inGroup('read', { known }))).toEqual({ known, messages: [] })
  const [old] = (await view('ada')).messages.slice(-1)
  await view('ada', inGroup('remove', { message: old!.id }))
  await view('ada', inGroup('send', { body: 'New' }))
  const news = await view('bola', inGroup('read', { known }))
  expect(news.messages.map(({ body }) => body)).toEqual(['Message removed', 'New'])
  expect(news).not.toHaveProperty('people')
})

test('a message whose answer was lost comes once', async () => {
  const again = `select home_abroad_circle('send', 'heritage', '{"body": "Once"}', '${crypto.randomUUID()}') as view`
  await view('ada', again)
  expect((await view('ada', again)).messages.filter(({ body }) => body === 'Once')).toHaveLength(1)
})

test('who hides an introduction leaves the list and the group, and finds the texts again', async () => {
  const before = await introductions('bola')
  await town.as(people.ada!, `select home_abroad_save('{"enabled": false}')`)
  const after = await introductions('bola')
  expect(after.rows).toHaveLength(before.rows.length - 1)
  expect(JSON.stringify(after)).not.toContain(ids.bola)
  const { mine } = await town.ask<{ mine: object }>(people.ada!, 'home_abroad_data()')
  expect(mine).toMatchObject({ enabled: false, introduction: 'I bake.' })
  expect(await town.try(people.ada!, inGroup('read'))).toMatch('Join this group')

  // Whoever has left says nothing to the group, however often they ask.
  const told = () => town.sql('select topics from tav_told where member_id = $1', [ids.bola])
  const heard = await told()
  await town.as(people.ada!, `select home_abroad_save('{"enabled": false}')`)
  expect(await told()).toEqual(heard)
})

test('introductions come sixty at a time, and a search passes all of them', async () => {
  const members = await Promise.all(Array.from({ length: 61 }, () => town.member({ firstName: 'Zikora' })))
  await town.sql(
    `insert into app.home_abroad_members (
       member_id, enabled, side, circle, introduction, country, teach, learn, timezone, availability, joined_at
     ) select id, true, 'abroad', 'technology', 'I weave.', '', case when n = 61 then 'Looms' else '' end, '', 'UTC', 'flexible',
       now() - n * interval '1 minute'
     from unnest($1::uuid[]) with ordinality one (id, n)`,
    [members.map(({ id }) => id)],
  )
  const first = await introductions('bola', 'zikora', 'abroad')
  const second = await introductions('bola', 'zikora', 'abroad', false, first.next)
  expect([first.rows.length, second.rows.length, second.next]).toEqual([60, 1, null])
  expect((await introductions('bola', 'WEAVE', 'all', true)).rows).toHaveLength(1)
  expect((await introductions('bola', 'weave', 'arkelo')).rows).toEqual([])
})
