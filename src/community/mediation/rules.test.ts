/*
 * Checks the pure rules for rooms, codes and invitations with plain values, without a page or a
 * backend. The table test lays a few fields over one untouched room and puts the result to both
 * `stepOf` and `nextStep`, so the step number and the advice are held together. The other tests
 * give pasted text, dates and address queries to one function each.
 */
import { expect, test } from 'vitest'
import { cleanCode, invitationIn, isExpired, nextStep, type Room, type Side, stepOf } from './rules.ts'

const side: Side = { account: 'It rained.', points: ['It rained', '', ''], wanted: 'A roof' }
/**
 * Holds the fields that the step rules read. The double cast lets the rest, such as `id` or
 * `review_a`, stay absent, so a rule that begins to read one of them gets undefined here without a
 * type error.
 */
const opened = {
  status: 'open',
  role: 'a',
  confirmed: false,
  person_b: '',
  submitted_a: false,
  submitted_b: false,
  side_a: null,
  side_b: null,
  plan: '',
  accept_a: false,
  accept_b: false,
} as Partial<Room> as Room
const told = {
  confirmed: true,
  person_b: 'Bola O.',
  submitted_a: true,
  submitted_b: true,
  side_a: side,
  side_b: side,
}

test.each<[more: Partial<Room>, step: number, text: RegExp, target?: string]>([
  [{}, 1, /^Copy the code/],
  [{ person_b: 'Bola O.' }, 1, /^Check that the person/],
  [{ person_b: 'Bola O.', role: 'b' }, 1, /^Wait for the person/],
  [{ confirmed: true }, 2, /^Tell your side/, 'groundStatement'],
  [{ confirmed: true, submitted_a: true, side_a: side }, 2, /^Your side is saved/],
  [told, 3, /^Read both sides/, 'groundAccounts'],
  [{ ...told, plan: 'A roof' }, 4, /^Read the latest plan/, 'groundPlanSection'],
  [{ ...told, plan: 'A roof', accept_a: true }, 4, /^You have accepted/, 'groundPlanSection'],
  [{ ...told, plan: 'A roof', accept_a: true, role: 'b' }, 4, /^Read the latest plan/, 'groundPlanSection'],
  [
    { ...told, plan: 'A roof', accept_a: true, role: 'mediator' },
    4,
    /^Read the latest plan/,
    'groundPlanSection',
  ],
  [{ status: 'withdrawn' }, 1, /^This discussion is closed/],
])('%j is step %i', (more, step, text, target) => {
  const room = { ...opened, ...more }
  expect(stepOf(room)).toBe(step)
  // A row without a target spreads undefined, which adds no key, so an answer that does carry a
  // target fails there.
  expect(nextStep(room)).toEqual({ text: expect.stringMatching(text), ...(target && { target }) })
})

test('a pasted code loses blanks, hyphens and capitals, and anything else stays to be seen', () => {
  expect(cleanCode(' AB12-cd 34\n')).toBe('ab12cd34')
  expect(cleanCode('Code: AB12')).toBe('Code: AB12')
})

test('an invitation ends by one date, an accepted one by the other', () => {
  const [past, future] = ['2026-01-01T00:00:00Z', '2126-01-01T00:00:00Z']
  const record = { is_a: false, is_b: false, can_propose: false }
  expect(isExpired({ ...record, status: 'ready', expires_at: past, access_until: future })).toBe(true)
  expect(isExpired({ ...record, status: 'accepted', expires_at: past, access_until: future })).toBe(false)
  // Neither date is present, and a missing end counts as not ended.
  expect(isExpired({ ...record, status: 'pending' })).toBe(false)
})

test('only a whole id in the address is an invitation', () => {
  // Capitals pass; in the second id the x and y are not hexadecimal, which is enough for an empty
  // answer.
  expect(invitationIn('?ref=1&review=95000000-0000-4000-8000-0000000000AB')).toMatch(/AB$/)
  expect(invitationIn('?review=95000000-0000-4000-8000-0000000000xy')).toBe('')
})
