import { afterAll, beforeAll, expect, test } from 'vitest'
import { LONGEST as ABROAD } from '../../src/community/abroad/rules.ts'
import { LONGEST as EVENT } from '../../src/community/calendar/rules.ts'
import { LONGEST as HERITAGE } from '../../src/community/heritage/rules.ts'
import { LONGEST, MOST_BYTES, MOST_MEDIA } from '../../src/core/backend/limits.ts'
import { LONGEST as CLASSROOM } from '../../src/learning/classroom/rules.ts'
import { LONGEST as SESSION } from '../../src/live/rules.ts'
import { LONGEST as CHALLENGE } from '../../src/moderation/challenges/rules.ts'
import { LONGEST as ENQUIRY } from '../../src/moderation/sponsors/rules.ts'
import { LONGEST as ARTISAN } from '../../src/trade/artisans/rules.ts'
import { LONGEST as LISTING } from '../../src/trade/market/rules.ts'
import { LONGEST as SHOP } from '../../src/trade/shop/rules.ts'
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

test.each([
  ['app.artisans', ARTISAN],
  ['tav_market_items', LISTING],
  ['town_events', EVENT],
  ['ad_requests', ENQUIRY],
  ['live_sessions', SESSION],
  ['challenges', CHALLENGE],
  ['app.shops', SHOP.shop],
  ['app.shop_branches', SHOP.branch],
  ['app.shop_items', SHOP.item],
  ['app.heritage_entries', HERITAGE],
  ['app.home_abroad_members', ABROAD],
  ['dc_classes', CLASSROOM.class],
  ['dc_materials', CLASSROOM.lesson],
  ['dc_assignments', CLASSROOM.homework],
  ['dc_submissions', CLASSROOM.answer],
  ['dc_quizzes', CLASSROOM.quiz],
  ['dc_announcements', CLASSROOM.notice],
  ['dc_posts', CLASSROOM.post],
  ['dc_events', CLASSROOM.entry],
])('the form for %s lets members write as much as the database keeps', async (table, longest) => {
  const checks = await town.sql<{ rule: string }>(
    `select pg_get_constraintdef(oid) as rule from pg_constraint where contype = 'c' and conrelid = $1::regclass`,
    [table],
  )
  const kept = checks.flatMap(({ rule }) => [...rule.matchAll(/char_length\((\w+)\) <= (\d+)/g)])
  const most = Object.fromEntries(kept.map(([, column, size]) => [column, Number(size)]))
  expect(most).toMatchObject(longest)
})

test('the largest clip of the page fits into the bucket', async () => {
  const [bucket] = await town.sql(
    `select file_size_limit::int as most from storage.buckets where id = 'photos'`,
  )
  expect(bucket).toEqual({ most: MOST_BYTES.clip })
})
