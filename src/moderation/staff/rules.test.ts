import { expect, test } from 'vitest'
import { givable, problemWithDuties, stage, tabsFor } from './rules'

test.each([
  [{}, 'member'],
  [{ manager: true, owner: true, needs_mfa: true }, 'two-step'],
  [{ assigned: true, needs_mfa: true }, 'two-step'],
  [{ assigned: true }, 'consent'],
  [{ assigned: true, accepted: true }, 'ended'],
  [{ assigned: true, accepted: true, active: true }, 'work'],
  [{ manager: true, accepted: true }, 'work'],
])('%o leads to "%s"', (access, expected) => {
  expect(stage(access)).toBe(expected)
})

test.each([
  [{ owner: true, manager: true, duties: ['content', 'team'] }, ['owner', 'team', 'content']],
  [{ manager: true, duties: ['team', 'live'] }, ['team', 'live']],
  [{ duties: ['website', 'content'] }, ['website', 'content']],
])('%o opens %o', (access, tabs) => {
  expect(tabsFor(access)).toEqual(tabs)
})

test('a manager without a full role gives only what may be handed on', () => {
  expect(givable({ full_moderator: true })).toHaveLength(8)
  expect(givable({ delegable: ['live', 'content'] })).toEqual(['content', 'live'])
})

test.each([
  [[], [], false],
  [['content'], [], true],
  [['content'], ['content'], false],
  [['content', 'team'], ['live'], false],
  [['content', 'team'], ['content'], true],
])('duties %o of which %o may be handed on: %s', (duties, delegable, isFine) => {
  expect(problemWithDuties(duties, delegable) === null).toBe(isFine)
})
