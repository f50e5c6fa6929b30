import { expect, it } from 'vitest'
import { soon } from '../../platform/testing/soon.ts'
import { wanted } from './wanted'

it('asks once for all that was wanted in one moment, and again for what had no answer', async () => {
  const asked: string[][] = []
  let answers = true
  const things = wanted(async (ids) => {
    asked.push(ids)
    return answers
  })
  for (const id of ['a', 'b', 'a']) expect(things.want(id)).toBe(false)
  await soon(() => expect(things.isHere('a') && things.isHere('b')).toBe(true))
  things.want('b')

  answers = false
  things.forget(['b'])
  things.want('b')
  await soon(() => expect(asked).toHaveLength(2))
  await Promise.resolve()
  answers = true
  expect(things.want('b')).toBe(false)
  await soon(() => expect(things.isHere('b')).toBe(true))
  expect(asked).toEqual([['a', 'b'], ['b'], ['b']])
})
