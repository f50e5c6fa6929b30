import { afterAll, beforeAll, expect, test } from 'vitest'
import { LONGEST, MOST_BYTES, MOST_MEDIA } from '../../src/core/backend/limits.ts'
import { openTown, signedIn, type Town } from './town.ts'

let town: Town
beforeAll(async () => {
  town = await openTown()
})
afterAll(() => town.close())

// Each statement writes a text, or names pictures, of the size that is its third value.
const text = `repeat('x', $3::int)`
const pictures = `array(select $1 || '/picture' || n || '.jpg' from generate_series(1, $3::int) n)`
const inserts: [what: string, most: number, into: string, values: string][] = [
  ['a title', LONGEST.title, 'threads (title, body)', `${text}, 'Hello'`],
  ['a post', LONGEST.post, 'threads (title, body)', `'Daily update', ${text}`],
  ['a comment', LONGEST.comment, 'replies (thread_id, body)', `$2::uuid, ${text}`],
  ['the pictures of a post', MOST_MEDIA.post, 'threads (title, images)', `'Daily update', ${pictures}`],
  ['the pictures of a comment', MOST_MEDIA.comment, 'replies (thread_id, images)', `$2::uuid, ${pictures}`],
  [
    'a report',
    LONGEST.report,
    'reports (target_type, target_id, reason, details)',
    `'thread', $2::uuid, 'spam', ${text}`,
  ],
  ['a warning', LONGEST.sanction, 'warnings (user_id, message)', `$4::uuid, ${text}`],
  ['a suspension', LONGEST.sanction, 'bans (user_id, reason)', `$4::uuid, ${text}`],
  ['a word of the filter', LONGEST.word, 'blocked_words (word)', text],
]

test.each(inserts)('page and database agree how long %s may be', async (_, most, into, values) => {
  const { id } = await town.member({ moderator: true })
  const { id: other } = await town.member()
  const [post] = await town.sql<{ id: string }>(
    `insert into threads (title, body, author_id) values ('Daily update', 'Hello', $1) returning id`,
    [id],
  )
  const write = (size: number) =>
    town.try(
      signedIn(id, 'aal2'),
      `insert into ${into} select ${values} from (select $1::text, $2::text, $4::text) used`,
      [id, post!.id, size, other],
    )
  expect(await write(most)).toEqual([])
  expect(await write(most + 1)).toBeTypeOf('string')
})

// Every `rules.ts` that says how long a form's texts may be names the table that keeps them.
interface Limits {
  LONGEST?: Record<string, number | Record<string, number>>
  KEPT_IN?: string | Record<string, string>
}
const rules = import.meta.glob<Limits>('../../src/**/rules.ts', { eager: true })
type Form = [table: string | undefined, file: string, longest: object]
const forms = Object.entries(rules).flatMap(([file, { LONGEST: longest, KEPT_IN: tables }]): Form[] => {
  if (typeof longest !== 'object') return []
  if (typeof tables !== 'object') return [[tables, file, longest]]
  return Object.entries(longest).map(([form, texts]) => [tables[form], file, texts as object])
})

test.each(forms)('%s keeps as much as the form of %s lets members write', async (table, _, longest) => {
  const checks = await town.sql<{ rule: string }>(
    `select pg_get_constraintdef(oid) as rule from pg_constraint where contype = 'c' and conrelid = $1::regclass`,
    [table],
  )
  const kept = checks.flatMap(({ rule }) => [...rule.matchAll(/char_length\((\w+)\) <= (\d+)/g)])
  const most = Object.fromEntries(kept.map(([, column, size]) => [column, Number(size)]))
  expect(most).toMatchObject(longest)
})

// Other limits stand in a function. Whoever takes a feature out need not come here.
type Numbers = Record<string, number & Record<string, number>>
const conditions: [name: string, feature: string, holds: (limits: Numbers) => string[]][] = [
  ['app.amount_due', 'trade/payments', ({ LIMITS }) => [`< ${LIMITS!.least} `, `> ${LIMITS!.most} `]],
  ['app.check_video', 'creators/videos', ({ MOST }) => [`> ${MOST!.seconds! + 1} `, `> ${MOST!.caption} `]],
  ['public.tav_viveverove_save', 'creators/music', ({ MOST_OWN }) => [`>= ${MOST_OWN} `]],
]
const known = conditions.flatMap(([name, feature, holds]) => {
  const limits = rules[`../../src/${feature}/rules.ts`]
  return limits ? [[name, holds(limits as Numbers)] as const] : []
})

test.each(known)('%s holds to the limits that the page tells: %j', async (name, holds) => {
  const [row] = await town.sql<{ text: string }>(
    'select prosrc as text from pg_proc where oid = $1::regproc',
    [name],
  )
  for (const condition of holds) expect(row!.text).toContain(condition)
})

test('the largest clip of the page fits into the bucket', async () => {
  const [bucket] = await town.sql(
    `select file_size_limit::int as most from storage.buckets where id = 'photos'`,
  )
  expect(bucket).toEqual({ most: MOST_BYTES.clip })
})
