/*
 * Plays a challenge through against a real database: the schedule it accepts, entries, votes,
 * reports, the close and the confirmed winners, and then a poll. One town with two challenges
 * serves the whole file, so the tests build on each other's state and their order counts. Time is
 * never faked: `move` shifts a challenge's opening and closing around the present, and the
 * database then decides what is allowed. Statements run as a named person through `town.as`,
 * `town.try` or `town.whoMay`, while `town.sql` prepares the ground and looks at the outcome.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Caller } from '../../platform/ground.ts'
import { openTown, signedIn, type Town, visitor } from './town.ts'

const CONTEST = '32000000-0000-4000-8000-000000000001'
const POLL = '32000000-0000-4000-8000-000000000002'
/**
 * The number fills the last digit of the id, so only 0 to 9 give a valid uuid.
 */
const entry = (n: number) => `32100000-0000-4000-8000-00000000000${n}`

let town: Town
let people: Record<string, Caller>
let ids: Record<string, string>

/** Times in days from now. */
const move = (id: string, opens: number, closes: number) =>
  town.sql(`update challenges set opens_at = now() + interval '${opens} days', closes_at = now() + interval '${closes} days'
    where id = '${id}'`)

// The names are entered in the order in which `whoMay` later lists them, visitor first and
// moderator last. An expected text such as 'dayo, moderator' depends on that order.
beforeAll(async () => {
  town = await openTown()
  ids = {}
  for (const name of ['ada', 'bola', 'chidi', 'dayo']) ids[name] = (await town.member()).id
  ids.moderator = (await town.member({ moderator: true })).id
  people = {
    visitor,
    ...Object.fromEntries(
      Object.entries(ids).map(([name, id]) => [name, signedIn(id, name === 'moderator' ? 'aal2' : 'aal1')]),
    ),
  }
  // Only the days are given here. The first test reads the exact times the database has worked out
  // from them, so it has to run before `move` overwrites those times.
  await town.sql(`
    insert into challenges (id, title, entry_type, poll_options, starts_on, ends_on) values
      ('${CONTEST}', 'Best story', 'text', '{}', '2027-03-01', '2027-03-07'),
      ('${POLL}', 'Yam or rice?', 'poll', '{Yam,Rice}', '2027-03-01', '2027-03-07')`)
})
afterAll(() => town.close())

const enter = (id: string, challenge = CONTEST, columns = 'body', values = `'My grandmother’s story'`) =>
  `insert into challenge_entries (id, challenge_id, ${columns}) values ('${id}', '${challenge}', ${values}) returning id, status`
const vote = (
  id: string,
) => `insert into challenge_votes (challenge_id, entry_id) values ('${CONTEST}', '${id}')
  on conflict (challenge_id, voter_id) do update set entry_id = excluded.entry_id returning entry_id`

test('a challenge opens at eight on its Monday and closes at nine on its Sunday, in Nigeria', async () => {
  // Nigeria is one hour ahead of UTC the whole year, so 07:00Z is eight in the morning there and
  // 20:00Z is nine in the evening.
  expect(await town.sql(`select opens_at, closes_at from challenges where id = '${CONTEST}'`)).toMatchObject([
    { opens_at: new Date('2027-03-01T07:00Z'), closes_at: new Date('2027-03-07T20:00Z') },
  ])
  // The answer is the text of the refusal or, when the insert is accepted, the rows. That is why
  // the good case is checked by its length.
  const schedule = (starts: string, ends: string, answers = '{}', type = 'text') =>
    town.try(
      people.moderator!,
      `insert into challenges (title, entry_type, poll_options, starts_on, ends_on)
       values ('Next', '${type}', '${answers}', '${starts}', '${ends}') returning id`,
    )
  // Each refused case breaks one rule alone: 2 January 2040 is a Monday and the 8th a Sunday, so
  // the 3rd is a wrong start and the 9th a wrong end.
  expect(await schedule('2040-01-03', '2040-01-08')).toMatch('starts on a Monday')
  expect(await schedule('2040-01-02', '2040-01-09')).toMatch('ends on a Sunday')
  expect(await schedule('2020-01-06', '2020-01-12')).toMatch('This week is over')
  expect(await schedule('2040-01-02', '2040-01-08', '{One}', 'poll')).toMatch('2 to 6 answers')
  expect(await schedule('2040-01-02', '2040-01-08')).toHaveLength(1)
})

test('a whole week: entries, votes that move, results after the close, winners once', async () => {
  await move(CONTEST, 1, 8)
  expect(await town.try(people.ada!, enter(entry(1)))).toMatch('not open yet')
  expect(await town.whoMay(people, `update challenges set title = 'Changed' where true returning id`)).toBe(
    'moderator',
  )

  // Once the challenge is open, its title is fixed for the moderator too; an empty text from
  // `whoMay` means nobody.
  await move(CONTEST, -1, 6)
  expect(
    await town.whoMay(people, `update challenges set title = 'Changed' where id = '${CONTEST}' returning id`),
  ).toBe('')
  // The index starts at 0, so Ada gets entry 1, Bola entry 2 and Chidi entry 3.
  for (const [n, name] of ['ada', 'bola', 'chidi'].entries())
    await town.as(people[name]!, enter(entry(n + 1)))
  // Id 5 is unused, so the duplicate is not the id: it is Ada's second entry in the same
  // challenge.
  expect(await town.try(people.ada!, enter(entry(5)))).toMatch('duplicate key')
  // A phone number does not make the insert fail. The entry is stored as held, and only its author
  // and the moderator can see it.
  const held = enter(entry(4), CONTEST, 'body', `'Call 0803 123 4567'`)
  expect(await town.as(people.dayo!, held)).toMatchObject([{ status: 'held' }])
  expect(await town.whoMay(people, `select from challenge_entries where id = '${entry(4)}'`)).toBe(
    'dayo, moderator',
  )
  expect(await town.whoMay(people, `select from challenge_entries where id = '${entry(1)}'`)).not.toMatch(
    'visitor',
  )

  // The vote moves in one write; a refused move leaves the old one.
  await town.as(people.ada!, vote(entry(3)))
  // This runs into the conflict on challenge and voter and moves Ada's vote from entry 3 to entry
  // 2. The two refused votes that follow must leave it there.
  await town.as(people.ada!, vote(entry(2)))
  expect(await town.try(people.ada!, vote(entry(1)))).toMatch('your own entry')
  expect(await town.try(people.ada!, vote(entry(4)))).toMatch('no longer here')
  await town.as(people.dayo!, vote(entry(2)))
  await town.as(people.bola!, vote(entry(1)))
  // Ada and Dayo stand on entry 2 and Bola on entry 1. The result would differ if a refused vote
  // had removed or moved Ada's.
  expect(await town.sql('select entry_id from challenge_votes order by 1')).toEqual(
    [1, 2, 2].map((n) => ({ entry_id: entry(n) })),
  )
  // Three votes are stored, but Bola is shown only his own.
  expect(await town.as(people.bola!, 'select entry_id from challenge_votes')).toHaveLength(1)

  // Hiding an entry answers the reports about it.
  await town.as(
    people.ada!,
    `insert into reports (target_type, target_id, reason) values ('challenge_entry', '${entry(3)}', 'spam')`,
  )
  expect(
    await town.try(
      people.ada!,
      `insert into reports (target_type, target_id, reason) values ('challenge_entry', '${entry(4)}', 'spam')`,
    ),
  ).toMatch('no longer here')
  // The entry is made visible again because the results below count it. The report stays resolved
  // by the moderator after that.
  for (const status of ['hidden', 'visible']) {
    await town.as(
      people.moderator!,
      `update challenge_entries set status = '${status}' where id = '${entry(3)}'`,
    )
  }
  expect(await town.sql('select resolved_by from reports')).toEqual([{ resolved_by: ids.moderator }])

  const results = `select challenge_results('${CONTEST}') as results`
  expect(await town.whoMay(people, results)).toBe('moderator')
  const confirm = `select confirm_challenge_winners('${CONTEST}') as result`
  expect(await town.try(people.moderator!, confirm)).toMatch('still open')

  // The challenge now closed yesterday, so votes are refused and the results are open to Ada as
  // well.
  await move(CONTEST, -8, -1)
  expect(await town.try(people.dayo!, vote(entry(1)))).toMatch('closed')
  // The delete is not refused with a message; it simply finds no row that Ada may remove.
  expect(await town.try(people.ada!, `delete from challenge_entries where true returning id`)).toEqual([])
  expect(await town.as(people.ada!, results)).toEqual([
    {
      results: [
        { entry_id: entry(2), votes: 2, rank: 1 },
        { entry_id: entry(1), votes: 1, rank: 2 },
        { entry_id: entry(3), votes: 0, rank: 3 },
      ],
    },
  ])
  // `whoMay` must leave nothing behind, since the winners are confirmed in earnest only in the
  // next step, and once more is refused.
  expect(await town.whoMay(people, confirm)).toBe('moderator')
  await town.as(people.moderator!, confirm)
  expect(await town.try(people.moderator!, confirm)).toMatch('confirmed already')
  // Chidi's entry ranks third in the results but has no votes, so the award has place 0 and 3
  // points. Dayo's held entry earns nothing.
  expect(await town.sql('select user_id, place, points from challenge_awards order by points desc')).toEqual([
    { user_id: ids.bola, place: 1, points: 30 },
    { user_id: ids.ada, place: 2, points: 20 },
    { user_id: ids.chidi, place: 0, points: 3 },
  ])
  expect(await town.sql(`select body from threads where title = 'Challenge winners'`)).toHaveLength(1)
})

test('nobody can count the answers to a poll before it closes', async () => {
  await move(POLL, -1, 6)
  for (const [name, choice] of [
    ['ada', 0],
    ['bola', 1],
    ['chidi', 1],
  ] as const) {
    // The sum gives Ada entry 6, Bola 6 + 1 = 7 and Chidi 6 + 2 = 8, so that the ids do not clash.
    await town.as(
      people[name]!,
      enter(entry(6 + choice * (name === 'bola' ? 1 : 2)), POLL, 'poll_choice', `${choice}`),
    )
  }
  // Answers are counted from 0. With Yam and Rice, 1 is the last valid choice and 2 is refused.
  expect(await town.try(people.dayo!, enter(entry(9), POLL, 'poll_choice', '2'))).toMatch('Choose one')
  const answers = `select * from challenge_entries where challenge_id = '${POLL}'`
  // While the poll is open, people see just their own answer. The number of answers is open to
  // Dayo, but not how they are divided.
  expect(await town.as(people.ada!, answers)).toHaveLength(1)
  expect(await town.as(people.dayo!, answers)).toHaveLength(0)
  expect(await town.as(people.dayo!, `select challenge_entry_count('${POLL}') as count`)).toEqual([
    { count: 3 },
  ])
  const results = `select * from challenge_poll_results('${POLL}')`
  expect(await town.whoMay(people, results)).toBe('moderator')

  await move(POLL, -8, -1)
  expect(await town.as(people.dayo!, results)).toEqual([
    { choice: 0, answers: 1 },
    { choice: 1, answers: 2 },
  ])
  // A poll can be confirmed like a contest, but it gives no winners.
  const confirm = `select confirm_challenge_winners('${POLL}') as result`
  expect(await town.as(people.moderator!, confirm)).toEqual([{ result: { winners: null } }])
})
