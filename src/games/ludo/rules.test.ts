/*
 * Tests the rules, the board's geometry and the reading of saved games. Single steps come from a
 * table of cases, whole games from seeded random play, and the remaining tests check fixed facts
 * about the track and a practice record sent through JSON.
 */
import { describe, expect, test } from 'vitest'
import { seeded } from '../../lib/random'
import { LANES, position, ROUTE, square } from './board'
import { gameOf, ludoCases } from './cases'
import { checkPractice, practiceState } from './practice'
import { firstDie, type LudoGame, legal, moved, pending, rolled } from './rules'

describe('one throw or move', () => {
  test.each(ludoCases)('$name', ({ step, after, refused, ...setting }) => {
    const game = gameOf(setting)
    const untouched = structuredClone(game)
    const act = () => ('roll' in step ? rolled(game, step.roll) : moved(game, step.move, step.die))
    if (refused) expect(act).toThrow(refused)
    else {
      const { tokens, ...fields } = after!
      const next = act()
      expect(next).toMatchObject({ ...fields, version: game.version + 1 })
      if (tokens) expect(next.players.map((player) => player.tokens)).toEqual(tokens)
    }
    // Holds for refused steps too: neither a throw nor a move may write into the game it was
    // given.
    expect(game).toEqual(untouched)
  })
})

test('10,000 games of chance come to a legal end', () => {
  // A fixed seed makes every run play the same games, so a failure can be repeated.
  const random = seeded(2027)
  const face = () => Math.floor(random() * 6) + 1
  for (let i = 0; i < 10_000; i++) {
    const start = practiceState()
    // Every tenth game seats four houses and the others two, which makes 1,000 and 9,000 games.
    let game: LudoGame = { ...start, players: start.players.slice(0, i % 10 ? 2 : 4) }
    while (game.phase === 'playing') {
      if (!game.dice) game = rolled(game, [face(), face()])
      else {
        const die = firstDie(game)
        const choices = legal(game.players[game.turn]!.tokens, pending(game)[die])
        game = moved(game, choices[Math.floor(random() * choices.length)]!, die)
      }
      if (game.version > 20_000) throw new Error(`Game ${i} never ends`)
    }
    const winners = game.players.filter(({ tokens }) => tokens.every((at) => at === 56))
    // Proves both that exactly one house is home and that it is the one named as winner.
    expect(winners.map(({ uid }) => uid)).toEqual([game.winner])
  }
})

test('the track is one closed way around the board, and each colour turns off into its own lane', () => {
  const near = (a: readonly number[], b: readonly number[]) =>
    Math.max(Math.abs(a[0]! - b[0]!), Math.abs(a[1]! - b[1]!)) === 1
  expect(new Set(ROUTE.map(String)).size).toBe(52)
  expect(ROUTE.every((cell, i) => near(cell, ROUTE[(i + 1) % 52]!))).toBe(true)
  expect(LANES.every((lane, colour) => near(position(colour, 50, 0), lane[0]!))).toBe(true)
  // Colour 1 starts where colour 0 stands after 13 steps, a quarter of the way round the 52
  // squares.
  expect(square(1, 0)).toBe(square(0, 13))
})

test('a saved practice game comes back as it was left; a damaged one does not', () => {
  const game = { ...rolled(practiceState(), [6, 2]), turnStarted: 0 }
  expect(checkPractice(JSON.parse(JSON.stringify(game)))).toMatchObject({
    ...game,
    turnStarted: expect.any(Number),
  })
  // Turn 4 lies past the last seat, 7 is no face, three players are too few and 57 is beyond home.
  const broken = [
    null,
    {},
    { ...game, turn: 4 },
    { ...game, remaining: [7, 1] },
    { ...game, players: game.players.slice(1) },
    { ...game, players: game.players.map((player) => ({ ...player, tokens: [0, 0, 0, 57] })) },
  ]
  for (const saved of broken) expect(checkPractice(saved)).toBeNull()
})
