/*
 * Holds the Whot rules in the database against the page's rules, then plays at online tables as
 * members do. The first group hands finished rounds straight to the SQL function and compares what
 * comes back, for the shared cases and for whole rounds played by the bot. The second group goes
 * through the public call with signed-in clients, and uses direct SQL to look at the stored round
 * or to move its clocks back. Both share one database that is opened once, so rooms of earlier
 * tests may still be there.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { type DatabaseTown, openTown } from '../../../tests/support/database.ts'
import { seeded } from '../../lib/random'
import { CASES, moveOf, roundOf, summary } from './cases'
import { action, botMove, type Card, type Round, start } from './rules'

/**
 * Set before the first test runs, so helpers may read it inside a test but not while the groups
 * are being declared.
 */
let town: DatabaseTown
beforeAll(async () => {
  town = await openTown()
})
// The arrow puts off reading `town` until the end; handing over `town.close` itself would read it
// before it is set.
afterAll(() => town.close())

describe('rules', () => {
  interface Step {
    round: Round
    /**
     * The seat that moves, which need not be the seat whose turn it is.
     */
    who: number
    type: string
    /**
     * The card's id, not its index in the hand. Undefined is dropped by `JSON.stringify`, so the
     * SQL function then receives null.
     */
    card?: number
    call?: string
  }

  /** The same moves in the database, all in one go: the rounds that came out, or the refusals. */
  async function inDatabase(steps: Step[]): Promise<(Round | string)[]> {
    // The page keeps players as plain names, the database as objects. The seat number serves as
    // `uid` here, and the names are taken out again at the end.
    const sent = steps.map((step) => ({
      ...step,
      round: { ...step.round, players: step.round.players.map((name, uid) => ({ uid, name, active: true })) },
    }))
    // A function in `pg_temp` belongs to one database session, so creating, using and dropping it
    // all go through the same `query`.
    const rows = await town.ground.database.asService(async (query) => {
      // The exception block turns a refusal into a JSON string, so one refused step does not abort
      // the whole batch. It catches what `raise exception` throws by default; another error, such
      // as a failed cast, still fails the test.
      await query(`
        create function pg_temp.tried(step jsonb) returns jsonb language plpgsql as $$
        begin
          return app.whot_action(step->'round', (step->>'who')::int, step->>'type', step->'card', step->>'call');
        exception when raise_exception then
          return to_jsonb(sqlerrm);
        end $$`)
      // The ordinality keeps the answers in the order in which the steps were sent, and both tests
      // match them by position.
      const after = await query<{
        after: string | (Omit<Round, 'players'> & { players: { name: string }[] })
      }>(
        `select pg_temp.tried(step) as after
         from jsonb_array_elements($1::jsonb) with ordinality as sent (step, place) order by place`,
        [JSON.stringify(sent)],
      )
      // Lets the next call create the function under the same name, should it get the same
      // session.
      await query('drop function pg_temp.tried')
      return after
    })
    return rows.map(({ after }) =>
      typeof after === 'string' ? after : { ...after, players: after.players.map(({ name }) => name) },
    )
  }

  test('the database plays by the same table of cases as the page', async () => {
    const results = await inDatabase(
      CASES.map((given) => {
        const { type, card, call } = moveOf(given)
        // Ade moves in each case, so the one with `turn: 1` is refused for being out of turn.
        return { round: roundOf(given), who: 0, type, card: card?.id, call }
      }),
    )
    const found = results.map((after) => (typeof after === 'string' ? after : summary(after)))
    // A refusal must agree word for word; a round is checked for the fields that the case names.
    expect(found).toEqual(
      CASES.map(({ gives }) => (typeof gives === 'string' ? gives : expect.objectContaining(gives))),
    )
  })

  // The page plays each round to its end first. The database then judges each step from the page's
  // round before it, not from its own last answer, so one difference does not spread to later
  // steps.
  test('whole rounds come out the same in the database and on the page', async () => {
    const steps: (Step & { after: Round })[] = []
    for (let seed = 1; seed <= 40; seed++) {
      // Settings, deal and later shuffles all draw from this one generator, so a seed repeats its
      // round exactly. One more call in between changes what follows.
      const rng = seeded(seed)
      const flag = () => rng() < 0.7
      // The second argument runs 2, 3, 1 for seeds 1, 2, 3 while the mode alternates, so six seeds
      // in a row cover each pairing. The seven flags are drawn before the deal.
      let round = start(rng, 1 + (seed % 3), {
        mode: seed % 2 ? 'quick' : 'tournament',
        win: { 1: flag(), 2: flag(), 5: flag(), 8: flag(), 14: flag() },
        defend: { 2: flag(), 5: flag() },
      })
      // The names appear in the messages, which are compared too.
      round.players = ['Ade', 'Bisi', 'Kemi', 'Tunde'].slice(0, round.hands.length)
      // The limit ends a round that does not finish by itself; its steps are compared all the
      // same.
      while (round.phase === 'playing' && round.moves < 200) {
        const { turn } = round
        const move = botMove(round)
        const [index, call] = move.type === 'play' ? [move.index, move.call] : []
        const after = action(round, turn, move.type, index, call, rng)
        // `round` is kept by reference, so the comparison relies on `action` leaving its argument
        // as it was. Without an index, `-1` finds no card and the id stays undefined.
        steps.push({
          round,
          who: turn,
          type: move.type,
          card: round.hands[turn]![index ?? -1]?.id,
          call,
          after,
        })
        round = after
      }
    }
    const results = (await inDatabase(steps)) as Round[]
    for (const [i, { round, after }] of steps.entries()) {
      // Each side shuffles for itself, so after a new market only the numbers of cards can agree.
      const reshuffled = after.stock.length + 1 > round.stock.length && after.discard.length === 1
      // Drawing from 30 cards to 29 gives 29 + 1 > 30, which is false. With an empty market and
      // nine played cards, eight are shuffled and one drawn: 7 + 1 > 0, a new market. `moves` is
      // left out of the comparison.
      const { moves: _, ...expected } = reshuffled ? counted(after) : after
      expect(reshuffled ? counted(results[i]!) : results[i], after.message).toMatchObject(expected)
    }
    // Keeps the comparison from passing on a handful of steps: 40 seeds must yield more than 25 on
    // average.
    expect(steps.length).toBeGreaterThan(1_000)
  })

  const counted = (round: Round) => ({ ...summary(round), stock: round.stock.length })
})

describe('rooms', () => {
  // What one member is told: the own hand in full, of the others just the number of cards. A
  // refusal or a notice comes without the remaining fields.
  interface View {
    code: string
    version: number
    phase: string
    seat: number
    turn: number
    hand: Card[]
    top: Card | null
    stockCount: number
    players: { uid: string; name: string; active: boolean; cards: number }[]
    /**
     * A member's `uid`, where the round itself holds a seat number.
     */
    winner: string | null
    message: string
    public: boolean
    error?: string
    notice?: string
  }

  /** A member at the online tables. Keeps the latest view, as the page does. */
  async function player(firstName: string) {
    const member = await town.member({ firstName })
    const client = await town.as(member)
    const one = {
      ...member,
      view: { code: '', version: 0 } as View,
      async ask(action: string, data: object = {}, code?: string): Promise<View> {
        // The version goes first so that `data` can replace it, which is how a test repeats an old
        // request.
        const answer = await ask(client, action, code ?? one.view.code, {
          version: one.view.version,
          ...data,
        })
        // Refusals and notices carry no code and leave the last view in place, so the next request
        // still knows its room.
        if (answer.code) one.view = answer
        return answer
      },
    }
    return one
  }
  type Player = Awaited<ReturnType<typeof player>>

  async function ask(client: SupabaseClient, action: string, code: string, data: object): Promise<View> {
    const { data: answer, error } = await client.rpc('tavro_whot', {
      p_action: action,
      p_code: code,
      p_data: data,
    })
    // Refusals by the rules travel inside the answer; an error here means that the call itself
    // failed.
    expect(error).toBeNull()
    return answer as View
  }

  async function table(...names: string[]): Promise<Player[]> {
    const players = await Promise.all(names.map(player))
    const { code } = await players[0]!.ask('create')
    // Guests join one after another, so seats follow the order of the names. The lower-case code
    // shows that case does not matter.
    for (const guest of players.slice(1)) await guest.ask('join', {}, code.toLowerCase())
    return players
  }

  const state = (code: string) =>
    town
      .sql<{ state: Round }>('select state from app.game_rooms where code = $1', [code])
      .then(([row]) => row!.state)

  test('the host deals, and each member sees the own five cards alone', async () => {
    const [ada, bola] = (await table('Ada', 'Bola')) as [Player, Player]
    expect(await bola.ask('start')).toEqual({ error: 'Only the host can start the game.' })
    await ada.ask('start')
    await bola.ask('state')
    const { hands, stock, discard } = await state(ada.view.code)
    expect([ada.view.hand, bola.view.hand]).toEqual(hands)
    // 5 + 5 cards in hand, 43 in the market and 1 on top make 54, each id once.
    expect(new Set([...hands.flat(), ...stock, ...discard].map(({ id }) => id)).size).toBe(54)
    expect(ada.view).toMatchObject({
      phase: 'playing',
      seat: 0,
      turn: 0,
      top: discard[0],
      stockCount: 43,
      players: [
        { uid: ada.id, name: ada.name, active: true, cards: 5 },
        { uid: bola.id, cards: 5 },
      ],
    })
    expect(bola.view.seat).toBe(1)
    // Searches the whole answer for card ids, wherever they might stand. The quote before `id`
    // keeps `uid` from matching.
    const cardsIn = (view: View) =>
      [...JSON.stringify(view).matchAll(/"id": ?(\d+)/g)].map(([, id]) => Number(id))
    expect(cardsIn(bola.view).sort()).toEqual([...hands[1]!, discard[0]!].map(({ id }) => id).sort())
  })

  test('turns, cards and repeated requests are judged by the database', async () => {
    const [ada, bola] = (await table('Ada', 'Bola')) as [Player, Player]
    await ada.ask('start')
    await bola.ask('state')
    expect(await bola.ask('draw')).toEqual({ error: 'Wait for your turn.' })
    expect(await ada.ask('play', { card: bola.view.hand[0]!.id })).toEqual({
      error: 'Match the active shape or number.',
    })
    expect(await ada.ask('play', { card: { id: 1 } })).toEqual({ error: 'Match the active shape or number.' })
    const before = ada.view.version
    await ada.ask('draw')
    expect(ada.view).toMatchObject({ turn: 1, version: before + 1 })
    // The same request once more, as a phone sends it when the first answer was lost.
    await ada.ask('draw', { version: before })
    expect(ada.view).toMatchObject({ turn: 1, version: before + 1 })
    expect(ada.view.hand).toHaveLength(6)
    expect(await ada.ask('skip')).toEqual({
      error: 'This turn can be skipped after two minutes without action.',
    })
    // Moves the clock back instead of waiting. The skip then draws for Bola, from 5 cards to 6.
    await town.sql(`update app.game_rooms set acted_at = now() - interval '2 minutes' where code = $1`, [
      ada.view.code,
    ])
    await ada.ask('skip')
    expect(ada.view).toMatchObject({ turn: 0, players: [{ cards: 6 }, { cards: 6 }] })
  })

  test('nobody keeps a card by playing it in a list, or the turn by calling again and again', async () => {
    const [ada, bola] = (await table('Ada', 'Bola')) as [Player, Player]
    const { code } = await ada.ask('start')
    const hand = [
      { id: 5, shape: 'Circle', n: 7 },
      { id: 6, shape: 'Circle', n: 8 },
    ]
    // With Circle active either card could be played alone, so the refusal below comes from
    // sending a list.
    await town.sql(
      `update app.game_rooms set acted_at = now() - interval '2 minutes',
         state = jsonb_set(state, '{hands,0}', $2) || '{"shape": "Circle"}' where code = $1`,
      [code, JSON.stringify(hand)],
    )
    expect(await ada.ask('play', { card: [6, 5] })).toEqual({ error: 'Match the active shape or number.' })
    expect((await ada.ask('lastcard')).hand).toEqual(hand)
    await bola.ask('state')
    // Succeeds because the Last card call did not restart the two minutes.
    expect(await bola.ask('skip')).toMatchObject({ turn: 1 })
  })

  test('only members with a seat learn anything of a room', async () => {
    const [ada] = (await table('Ada')) as [Player]
    const [{ code }, stranger] = [ada.view, await player('Efe')]
    for (const action of ['state', 'start', 'draw', 'invite', 'skip']) {
      expect(await stranger.ask(action, {}, code)).toEqual({ error: 'Room not found or expired.' })
    }
    await (await player('Bola')).ask('join', {}, code)
    await ada.ask('start', {}, code)
    expect(await stranger.ask('join', {}, code)).toEqual({ error: 'This game has already started.' })
    const unfinished = await town.as(await town.member({ photo: false }))
    for (const client of [town.visitor, unfinished]) {
      expect(await ask(client, 'join', code, {})).toEqual({
        error: 'Sign in and complete registration to play online.',
      })
    }
  })

  test('the last member left wins, and whoever left may go in peace', async () => {
    const [ada, bola, chidi] = (await table('Ada', 'Bola', 'Chidi')) as [Player, Player, Player]
    const { code } = await ada.ask('start')
    expect(await ada.ask('resign')).toEqual({ notice: 'You left the room.' })
    expect(await ada.ask('state')).toEqual({ error: 'You left this game.' })
    await bola.ask('state')
    expect(bola.view).toMatchObject({ turn: 1, players: [{ active: false, cards: 0 }, {}, {}] })
    const { hands, stock, discard } = await state(code)
    // Ada's five cards went under the played ones: 10 + 38 + 6 is still 54.
    expect([hands.flat().length, stock.length, discard.length]).toEqual([10, 38, 6])
    await chidi.ask('resign')
    await bola.ask('state')
    expect(bola.view).toMatchObject({ phase: 'finished', winner: bola.id })

    await town.sql(`update app.game_rooms set opened_at = now() - interval '1 day' where code = $1`, [code])
    expect(await bola.ask('state')).toEqual({ error: 'Room not found or expired.' })
    // Leaving an expired room gives an empty finished view, not an error.
    expect(await bola.ask('resign')).toMatchObject({ code, phase: 'finished', players: [], hand: [] })
  })

  test('members who look for a public match meet at one table', async () => {
    const [ada, bola, late] = await Promise.all([player('Ada'), player('Bola'), player('Chidi')])
    // Both search at the same moment, and a code left over from elsewhere must not matter.
    await Promise.all([ada.ask('public', {}, 'OLD'), bola.ask('public', {}, '')])
    expect(ada.view).toMatchObject({ public: true, code: bola.view.code })
    expect((await ada.ask('public')).players).toHaveLength(2)
    // Without a condition this ages all rooms, so a newcomer finds none of them to join.
    await town.sql(`update app.game_rooms set seen_at = now() - interval '2 minutes'`)
    expect((await late.ask('public')).code).not.toBe(ada.view.code)
    expect((await bola.ask('start')).phase).toBe('playing')
  })

  test('an invitation does not tell who is a member', async () => {
    const [ada, chidi] = [await player('Ada'), await player('Chidi')]
    const { code } = await ada.ask('create')
    const known = await ada.ask('invite', { email: chidi.email })
    // The answer must equal the one for a known member; the outbox shows the difference.
    expect(await ada.ask('invite', { email: 'nobody@arkelo.test' })).toEqual(known)
    const mails = JSON.stringify(await town.sql('select to_jsonb(m) as mail from app.mail_outbox m'))
    expect(mails).toContain(`enter room code ${code}`)
    expect(mails).not.toContain('nobody@')
  })
})
