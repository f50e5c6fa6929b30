import { expect, test } from 'vitest'
import { type Competition, clockLine, clockOf, type Player, resultsPost, secondsLeft, whoWon } from './rules'
import { WORDS } from './words'

const player = (user_id: string, team: Player['team'], score = 0): Player => ({
  user_id,
  name: user_id.toUpperCase(),
  team,
  turns: 1,
  score,
})
const competition = (more: Partial<Competition['session']> = {}): Competition => ({
  session: {
    id: 'x',
    kind: 'debate',
    status: 'running',
    title: 'Skills',
    host_id: 'h',
    current_id: 'a',
    deadline: null,
    paused_seconds: null,
    winners: [],
    ...more,
  },
  players: [player('a', 'For', 20), player('b', 'Against', 20), player('c', 'For')],
  can_manage: false,
})

test.each([
  [{}, '—', 'Time remaining'],
  [{ deadline: '2027-01-01T10:01:04.200Z' }, '1:05', 'Time remaining'],
  [{ deadline: '2027-01-01T09:59:00Z' }, '0:00', 'Time is up · host records the score'],
  [{ paused_seconds: 12 }, '0:12', 'Timer paused'],
  [{ paused_seconds: 0 }, '0:00', 'Time is up · host records the score'],
])('the clock of %j shows %s, %s', (more, clock, line) => {
  const one = competition(more)
  const seconds = secondsLeft(one, Date.parse('2027-01-01T10:00:00Z'))
  expect([clockOf(seconds), clockLine(one, seconds)]).toEqual([clock, line])
})

test.each([
  ['debate', ['a', 'c'], 'For'],
  ['debate', ['a', 'b', 'c'], 'For & Against'],
  ['spelling', ['a', 'b'], 'A, B'],
] as const)('winners of a %s: %j', (kind, winners, said) => {
  expect(whoWon(competition({ kind, winners: [...winners] }))).toBe(said)
})

test('the results as a post', () => {
  const { title, body } = resultsPost(competition({ winners: ['a', 'c'] }), 'https://arkelo.example/#arena-x')
  expect(title).toBe('[Student Arena] Debate: Skills')
  expect(body.split('\n')).toEqual([
    ...['Host-confirmed Debate results', 'Skills', 'Winners: A, C', ''],
    ...['A (For): 20 points', 'B (Against): 20 points', 'C (For): 0 points', ''],
    'View the competition: https://arkelo.example/#arena-x',
  ])
})

test('each word of the practice misses one to three vowels', () => {
  expect(new Set(WORDS.map(({ word }) => word)).size).toBe(20)
  for (const { word, gaps } of WORDS) {
    const missing = [...gaps].flatMap((letter, place) => (letter === '_' ? word[place]! : []))
    expect(missing.join('')).toMatch(/^[aeiou]{1,3}$/)
    expect(word).toMatch(new RegExp(`^${gaps.replaceAll('_', '.')}$`))
  }
})
