import { expect, test } from 'vitest'
import { type Artisan, experienceOf, toSave, typedOf, workOf } from './rules'

const artisan = (more: object) => more as unknown as Artisan

test.each([
  [0, 'Just starting'],
  [1, '1 year'],
  [12, '12 years'],
  [null, ''],
])('%s years', (years, line) => expect(experienceOf(artisan({ experience_years: years }))).toBe(line))

test('work that no list names goes by its own name, and only then', () => {
  const repairer = { ...typedOf(null), trade: 'Other work', other_work: 'Bicycle repair' }
  expect(workOf(artisan({ trade: 'Other trade', other_work: 'Bicycle repair' }))).toBe('Bicycle repair')
  expect(toSave(repairer, '', false)).toMatchObject({ other_work: 'Bicycle repair' })
  expect(toSave({ ...repairer, trade: 'Tailor' }, '', true)).not.toHaveProperty('other_work')
})
