import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { startTown, type Town } from '../../platform/index.ts'
import { gameOf, ludoCases } from '../../src/games/ludo/cases'
import { practiceState } from '../../src/games/ludo/practice'
import { firstDie, type LudoGame, legal, moved, pending, rolled } from '../../src/games/ludo/rules'
import { seeded } from '../../src/lib/random'

let town: Town
beforeAll(async () => {
  town = await startTown({ dataDir: 'memory' })
})
afterAll(() => town.close())

/** The same step by the rules of the database, or its refusal. */
async function inDatabase(game: LudoGame, step: { roll: number[] } | { move: number; die: number }) {
  const call = 'roll' in step ? 'ludo_rolled' : 'ludo_moved'
  const values = 'roll' in step ? step.roll : [step.move, step.die]
  const rows = await town.sql<{ game: LudoGame }>(`select app.${call}($1::jsonb, $2::int, $3::int) as game`, [
    JSON.stringify(game),
    ...values,
  ])
  // Rooms count their own versions.
  return { ...rows[0]!.game, version: game.version + 1 }
}

describe('the database plays by the table of cases', () => {
  test.each(ludoCases)('$name', async ({ step, after, refused, ...setting }) => {
    const result = inDatabase(gameOf(setting), step)
    if (refused) return expect(result).rejects.toThrow(refused)
    const { tokens, ...fields } = after!
    const next = await result
    expect(next).toMatchObject(fields)
    if (tokens) expect(next.players.map((player) => player.tokens)).toEqual(tokens)
  })
})

test('a whole game of chance goes the same way in the database and on the page', async () => {
  const random = seeded(5)
  const face = () => Math.floor(random() * 6) + 1
  let game: LudoGame = practiceState()
  while (game.phase === 'playing') {
    const die = firstDie(game)
    const choices = legal(game.players[game.turn]!.tokens, pending(game)[die])
    const step = game.dice
      ? { move: choices[Math.floor(random() * choices.length)]!, die }
      : { roll: [face(), face()] }
    const next = 'roll' in step ? rolled(game, step.roll!) : moved(game, step.move, step.die)
    expect(await inDatabase(game, step as never)).toEqual(next)
    game = next
  }
})
