import { expect, test } from 'vitest'
import { seeded, shuffle, throwDie } from './random'

test('the same seed gives the same numbers and the same order', () => {
  const draw = (seed: number) => Array.from({ length: 5 }, seeded(seed))
  expect(draw(7)).toEqual(draw(7))
  expect(draw(7)).not.toEqual(draw(8))
  expect(shuffle([1, 2, 3, 4, 5, 6, 7], seeded(3))).toEqual(shuffle([1, 2, 3, 4, 5, 6, 7], seeded(3)))
})

test('a shuffle keeps every entry and reaches every order about equally often', () => {
  const random = seeded(1)
  const seen = new Map<string, number>()
  for (let i = 0; i < 6000; i++) {
    const order = shuffle(['a', 'b', 'c'], random).join('')
    seen.set(order, (seen.get(order) ?? 0) + 1)
  }
  expect([...seen.keys()].sort()).toEqual(['abc', 'acb', 'bac', 'bca', 'cab', 'cba'])
  for (const times of seen.values()) expect(Math.abs(times - 1000)).toBeLessThan(150)
})

test('a die shows each of its six faces', () => {
  const faces = new Set(Array.from({ length: 500 }, throwDie))
  expect([...faces].sort()).toEqual([1, 2, 3, 4, 5, 6])
})
