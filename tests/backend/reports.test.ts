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
