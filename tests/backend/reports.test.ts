import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTown, type Town } from './town.ts'

let town: Town
beforeAll(async () => {
  town = await openTown()
})
afterAll(() => town.close())

test('who reports somebody again after a moderator has closed it is heard again', async () => {
  const [child, moderator, man] = [
    await town.caller({ born: '2013-01-31' }),
    await town.caller({ moderator: true }),
    (await town.member()).id,
  ]
  const report = (reason: string, words: string) =>
    town.as(child, 'insert into reports (target_type, target_id, reason, details) values ($1, $2, $3, $4)', [
      'member',
      man,
      reason,
      words,
    ])
  const open = () =>
    town.as(moderator, 'select reason, details from reports where resolved_at is null and target_id = $1', [
      man,
    ])

  await report('insult', 'He calls me names')
  await expect(report('insult', 'He calls me names')).rejects.toMatchObject({ code: '23505' })
  await town.as(moderator, 'update reports set resolved_at = now() where target_id = $1', [man])
  expect(await open()).toEqual([])
  await report('threat', 'He waits for me after school')
  expect(await open()).toEqual([{ reason: 'threat', details: 'He waits for me after school' }])
})

test('who has reported a private message can still tell the moderators in their own words', async () => {
  const [girl, man, moderator] = [
    await town.caller(),
    await town.caller(),
    await town.caller({ moderator: true }),
  ]
  const chat = await town.ask(man, `tav_chat_direct_action('request', $1)`, girl.claims.sub)
  await town.ask(girl, `tav_chat_direct_action('accept', thread => $1)`, chat)
  const message = await town.ask(man, `tav_chat_send('direct', $1, 'You will be sorry')`, chat)
  await town.ask(girl, `tav_chat_message_action('report', $1)`, message)
  const tell = () =>
    town.as(
      girl,
      `insert into reports (target_type, target_id, reason, details) values ('member', $1, 'threat', 'He knows my way home')`,
      [man.claims.sub],
    )
  await tell()
  expect(
    await town.as(moderator, 'select reason, details from reports where target_id = $1', [man.claims.sub]),
  ).toEqual([
    {
      reason: 'threat',
      details: expect.stringMatching(/^He knows my way home\nA message in a private conversation\./),
    },
  ])
  await expect(tell()).rejects.toMatchObject({ code: '23505' })
})
