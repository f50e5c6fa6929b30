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

// Whoever takes a feature out need not come here.
const rules = import.meta.glob<{ LONGEST: Record<string, unknown> }>('../../src/*/**/rules.ts')
const rulesOf = (feature: string) => rules[`../../src/${feature}/rules.ts`]

test.each(
  [
    ['app.artisans', 'trade/artisans'],
    ['tav_market_items', 'trade/market'],
    ['town_events', 'community/calendar'],
    ['ad_requests', 'moderation/sponsors'],
    ['live_sessions', 'live'],
    ['challenges', 'moderation/challenges'],
    ['app.shops', 'trade/shop', 'shop'],
    ['app.shop_branches', 'trade/shop', 'branch'],
    ['app.shop_items', 'trade/shop', 'item'],
    ['app.heritage_entries', 'community/heritage'],
    ['app.home_abroad_members', 'community/abroad'],
    ['dc_classes', 'learning/classroom', 'class'],
    ['dc_materials', 'learning/classroom', 'lesson'],
    ['dc_assignments', 'learning/classroom', 'homework'],
    ['dc_submissions', 'learning/classroom', 'answer'],
    ['dc_quizzes', 'learning/classroom', 'quiz'],
    ['dc_announcements', 'learning/classroom', 'notice'],
    ['dc_posts', 'learning/classroom', 'post'],
    ['dc_events', 'learning/classroom', 'entry'],
  ].filter(([, feature]) => rulesOf(feature!)),
)('the form for %s lets members write as much as the database keeps', async (table, feature, form) => {
  const { LONGEST: all } = await rulesOf(feature!)!()
  const longest = form ? all[form] : all
  const checks = await town.sql<{ rule: string }>(
    `select pg_get_constraintdef(oid) as rule from pg_constraint where contype = 'c' and conrelid = $1::regclass`,
    [table],
  )
  const kept = checks.flatMap(({ rule }) => [...rule.matchAll(/char_length\((\w+)\) <= (\d+)/g)])
  const most = Object.fromEntries(kept.map(([, column, size]) => [column, Number(size)]))
  expect(most).toMatchObject(longest as object)
})

test('the largest clip of the page fits into the bucket', async () => {
  const [bucket] = await town.sql(
    `select file_size_limit::int as most from storage.buckets where id = 'photos'`,
  )
  expect(bucket).toEqual({ most: MOST_BYTES.clip })
})
