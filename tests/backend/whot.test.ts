/*
 * Plays the same Whot moves through the TypeScript rules and through the SQL function from the
 * migration, and expects equal results. One in-memory database is prepared before the tests and
 * closed after them. Both tests hand their moves to one helper, which plays them in a single query
 * and returns rounds or error texts in the order sent. The first test takes its expectations from
 * the table of cases, the second from rounds that the bot plays out in TypeScript.
 */
import { readFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openDatabase } from '../../platform/database.ts'
import type { Database } from '../../platform/ground.ts'
import { CASES, moveOf, roundOf, summary } from '../../src/games/whot/cases'
import { action, botMove, type Round, start } from '../../src/games/whot/rules'
import { seeded } from '../../src/lib/random'

let database: Database
beforeAll(async () => {
  database = await openDatabase({ dataDir: 'memory' })
  await database.asService(async (query) => {
    // The migration is loaded here on its own, so the schema that holds its function has to be
    // there first.
    await query('create schema app')
    await query(await readFile('supabase/migrations/20270101001010_whot.sql', 'utf8'))
  })
})
afterAll(() => database.close())

/** The same moves in the database, all in one go. */
async function inDatabase(moves: { round: Round; type: string; card?: number; call?: string }[]) {
  // The TypeScript round keeps players as plain names, while the SQL side gets objects with a name
  // and an active flag. The names are taken out again below, so that both sides can be compared.
  const sent = moves.map((move) => ({
    ...move,
    round: { ...move.round, players: move.round.players.map((name) => ({ name, active: true })) },
  }))
  // The position from "with ordinality" sorts the rows, so answer i belongs to move i. Both tests
  // compare by position and rely on this.
  const rows = await database.asService((query) =>
    query<{ after: Record<string, unknown> & { players: { name: string }[] } }>(
      `select app.whot_action(move->'round', (move->>'who')::int, move->>'type', (move->>'card')::int, move->>'call') as after
       from jsonb_array_elements($1::jsonb) with ordinality as sent (move, place) order by place`,
      [JSON.stringify(sent)],
    ),
  )
  return rows.map(({ after }) =>
    after.error
      ? String(after.error)
      : ({ ...after, players: after.players.map(({ name }) => name) } as unknown as Round),
  )
}

test('the database plays by the same table of cases as the page', async () => {
  const results = await inDatabase(
    CASES.map((given) => {
      // A move without a card leaves its id undefined, which JSON.stringify drops, so the database
      // reads null.
      const { type, card, call } = moveOf(given)
      return { round: roundOf(given), who: 0, type, card: card?.id, call }
    }),
  )
  const found = results.map((after) => (typeof after === 'string' ? after : summary(after)))
  expect(found).toEqual(
    CASES.map(({ gives }) => (typeof gives === 'string' ? gives : expect.objectContaining(gives))),
  )
})

test('whole rounds come out the same in the database and on the page', async () => {
  const steps: { round: Round; who: number; type: string; card?: number; call?: string; after: Round }[] = []
  for (let seed = 1; seed <= 40; seed++) {
    // The seed fixes deal, options and later draws, so a failure can be repeated. Seed 3 passes 1
    // and "quick" to start, seed 4 passes 2 and "tournament".
    const rng = seeded(seed)
    const flag = () => rng() < 0.7
    let round = start(rng, 1 + (seed % 3), {
      mode: seed % 2 ? 'quick' : 'tournament',
      win: { 1: flag(), 2: flag(), 5: flag(), 8: flag(), 14: flag() },
      defend: { 2: flag(), 5: flag() },
    })
    round.players = ['Ade', 'Bisi', 'Kemi', 'Tunde'].slice(0, round.hands.length)
    // The limit of 200 moves ends a round that the bot would otherwise keep going.
    while (round.phase === 'playing' && round.moves < 200) {
      const { turn } = round
      const move = botMove(round)
      const [index, call] = move.type === 'play' ? [move.index, move.call] : []
      const after = action(round, turn, move.type, index, call, rng)
      // The bot names a place in the hand, the database wants the card's id. It must be read from
      // the round before the move; without an index, place -1 gives undefined.
      const card = round.hands[turn]![index ?? -1]?.id
      steps.push({ round, who: turn, type: move.type, card, call, after })
      round = after
    }
  }
  const results = (await inDatabase(steps)) as Round[]
  for (const [i, { round, after }] of steps.entries()) {
    // Each side shuffles for itself, so after a new market only the numbers of cards can agree.
    const reshuffled = after.stock.length + 1 > round.stock.length && after.discard.length === 1
    // Drawing one card from 10 leaves 9, and 9 + 1 is not above 10, so that is compared in full. A
    // refilled stock is larger than that and leaves one discard.
    const { moves: _, ...expected } = reshuffled ? counted(after) : after
    expect(reshuffled ? counted(results[i]!) : results[i], after.message).toMatchObject(expected)
  }
  // Without this, rounds that broke off early would pass with hardly anything compared.
  expect(steps.length).toBeGreaterThan(1_000)
})

const counted = (round: Round) => ({ ...summary(round), stock: round.stock.length })
