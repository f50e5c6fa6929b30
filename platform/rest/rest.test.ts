/*
 * Drives the REST service from outside, over HTTP, mostly through the Supabase client and by
 * hand-written requests where the client would not do. One database, filled from the fixtures, and
 * one server are opened before the tests and shared by them, so the tests run against the same
 * rows and their order matters. The groups go from reading through writing and remote functions to
 * the generated types and refusals. Requests are a visitor's unless a token is sent.
 */
import { readFile } from 'node:fs/promises'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { serve } from '@hono/node-server'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { Hono } from 'hono'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { openDatabase } from '../database.ts'
import type { Database, Ground } from '../ground.ts'
import { applyMigrations } from '../migrations.ts'
import { callerOf, projectKeys, signToken } from '../tokens.ts'
import { typesText } from '../types.ts'
import type { Database as Library } from './fixtures/database.types.ts'
import { restService } from './service.ts'

/**
 * Signs the project keys, checks callers and makes the tokens further down, so a token signed with
 * another text must fail.
 */
const jwtSecret = 'a secret of the tests alone, long enough'
const member = '11111111-1111-4111-8111-111111111111'

/**
 * Filled in `beforeAll`. Code that runs while the tests are being collected still finds these
 * undefined, which is why the tables of cases below hold functions and not finished queries.
 */
let database: Database
let url: string
let key: string
let close: () => void

beforeAll(async () => {
  database = await openDatabase({ dataDir: 'memory' })
  await applyMigrations(database, join(import.meta.dirname, 'fixtures'))
  const keys = projectKeys(jwtSecret)
  key = keys.anonKey
  // The cap is 3 because the fixture has 4 books: a full list is cut by exactly one row, and an
  // exact count can differ from what is sent.
  const settings = { schemas: ['public'], visitorRole: 'anon', maxRows: 3, jwtSecret, ...keys }
  const ground = {
    database,
    settings,
    caller: (token: string) => callerOf(jwtSecret, token),
  } as unknown as Ground
  // The prefix is the one the Supabase client adds to its base address by itself.
  const app = new Hono().route('/rest/v1', restService(ground))
  // Port 0 lets the system pick a free one, so the address can be read only after listening has
  // begun. `opened` may be used in the callback because that runs after `serve` has returned.
  const server = await new Promise<ReturnType<typeof serve>>((ready) => {
    const opened = serve({ fetch: app.fetch, hostname: '127.0.0.1', port: 0 }, () => ready(opened))
  })
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  close = () => server.close()
})

afterAll(async () => {
  // The question marks matter when `beforeAll` failed halfway: the cleanup still runs, and must
  // not hide the first error behind one of its own.
  close?.()
  await database?.close()
})

/**
 * A new client for each call, with no session kept between them. The `x-from` header comes back in
 * the answer of `who`, which shows that a function can see the headers of the request.
 */
const client = () =>
  // biome-ignore lint/suspicious/noExplicitAny: the fixture has no written types
  createClient<any>(url, key, {
    auth: { persistSession: false },
    db: { retry: false } as never,
    realtime: { transport: WebSocket as never },
    global: { headers: { 'x-from': 'test' } },
  })

/** A request as somebody would write it by hand. */
const raw = (path: string, init: RequestInit = {}) =>
  fetch(`${url}/rest/v1${path}`, { ...init, headers: { apikey: key, ...init.headers } })

describe('reading', () => {
  // Shortens a result to first letters: Hills and Rivers become `HR`. The order of the letters is
  // checked along with the rows; a null result gives undefined and so fails the comparison.
  const titles = (rows: { title: string }[] | null) => rows?.map(({ title }) => title[0]).join('')
  // In order of id the books read H, R, S, N, which is the order to expect below unless a case
  // sorts otherwise.
  const books = () => client().from('books').select('title').order('id')

  // Some cases rest on SQL's handling of null. Book N has no author, so `neq` 1 gives S alone, as
  // a comparison with null is not true. In `not or`, H and R have at least 200 pages and both
  // carry the tag `land`, so they pass both conditions. With nulls last, N falls behind the cap of
  // 3; with nulls first it would lead the list.
  it.each([
    ['eq', () => books().eq('title', 'Songs, new'), 'S'],
    ['neq leaves null out', () => books().neq('author_id', 1), 'S'],
    ['in with quotes and commas', () => books().in('title', ['Songs, new', 'Hills']), 'HS'],
    ['is null', () => books().is('author_id', null), 'N'],
    ['not is null', () => books().not('author_id', 'is', null), 'HRS'],
    ['ilike', () => books().ilike('title', '%I%S%'), 'HR'],
    ['like with a star', () => books().like('title', '*s'), 'HRN'],
    ['contains', () => books().contains('tags', ['land', 'old']), 'H'],
    ['contains JSON', () => books().contains('facts', { color: 'blue' }), 'R'],
    ['overlaps', () => books().overlaps('tags', ['old', 'music']), 'HS'],
    ['a step into JSON', () => books().eq('facts->size->>w', '10'), 'H'],
    ['or', () => books().or('title.eq."Songs, new",and(pages.gt.250,author_id.in.(1,2))'), 'HS'],
    ['not or', () => books().not('pages', 'lt', 200).or('author_id.eq.2,tags.cs.{land}'), 'HR'],
    ['blanks between', () => books().or('pages.gt.250, and ( author_id.eq.2 , pages.in.( 150, 9 ) )'), 'HS'],
    ['an empty list', () => books().filter('id', 'in', '( )'), ''],
    ['a table that only decides', () => books().select('title, cards!inner()'), 'H'],
    ['two on one column', () => books().gte('pages', 150).lt('pages', 300), 'RS'],
    ['like any', () => books().likeAnyOf('title', ['H%', 'S%']), 'HS'],
    ['text search', () => books().textSearch('title', 'river'), 'R'],
    [
      'order with nulls last',
      () => client().from('books').select('title').order('pages', { ascending: false, nullsFirst: false }),
      'HRS',
    ],
    ['range', () => books().range(1, 2), 'RS'],
  ])('%s', async (_, query, expected) => {
    const { data, error } = await query()
    // Checked before the rows, so that a refused query shows its error and not merely a missing
    // result.
    expect(error).toBeNull()
    expect(titles(data as never)).toBe(expected)
  })

  it('reads quotes within quotes', async () => {
    // The comma inside the quotes must not split the list, and the escaped quotes must not end the
    // value. No author has id 9, so the one row can come only from the name.
    const { data } = await client().from('authors').select('id').or('name.eq."Chollom \\"C\\", poet",id.eq.9')
    expect(data).toEqual([{ id: 3 }])
  })

  it('gives values as the database writes them, under the names asked for', async () => {
    // One request for the ways to name a column: an alias, a cast, steps into JSON, and a step
    // into a list by its index. One arrow keeps the JSON type, so `w` is the number 10, while two
    // arrows give text.
    const response = await raw(
      '/books?select=no:id,price,added_at,pages::text,facts->size->w,c:facts->>color,facts->isbn->1&id=lt.3&order=id',
    )
    // The price is swapped for a word in the raw text because `JSON.parse` would round it:
    // 9007199254740993 is 2 to the 53rd plus 1, which a JavaScript number cannot hold. Finding the
    // digits in the text proves that they travelled unharmed.
    expect(JSON.parse((await response.text()).replace('9007199254740993.10', '"exact"'))).toEqual([
      {
        no: 1,
        price: 12.5,
        added_at: '2026-01-01T00:00:00.123456+00:00',
        pages: '300',
        w: 10,
        c: 'red',
        isbn: 2,
      },
      {
        no: 2,
        price: 'exact',
        added_at: '2026-01-01T00:00:00.123456+00:00',
        pages: '200',
        w: null,
        c: 'blue',
        isbn: null,
      },
    ])
  })

  // Two keys lead from books to authors, so one is named by its key and the other by its column.
  // Topics are reached through the joining table. A card is an object and not a list, because its
  // key to the book is unique.
  it('embeds by foreign key from either side', async () => {
    const { data, error } = await client()
      .from('books')
      .select(
        'id, author:authors!books_author_id_fkey(name), editor_id(name), topics(name), cards(shelf), book_topics(count)',
      )
      .order('id')
      .order('name', { referencedTable: 'topics' })
      .in('id', [1, 4])
    expect(error).toBeNull()
    // Book 4 shows the empty forms: null where at most one row can belong, an empty list where
    // several can, and a count of 0 in place of no row.
    expect(data).toEqual([
      {
        id: 1,
        author: { name: 'Amina' },
        editor_id: { name: 'Bitrus' },
        topics: [{ name: 'art' }, { name: 'nature' }],
        cards: { shelf: 'A1' },
        book_topics: [{ count: 2 }],
      },
      { id: 4, author: null, editor_id: null, topics: [], cards: null, book_topics: [{ count: 0 }] },
    ])
  })

  // The table's own name means the rows that point here, so remark -1 finds its two answers, with
  // or without a hint. The column alone goes the other way, to the remark being answered, and -1
  // answers none.
  it.each([
    ['its name', 'remarks(body)', [{ body: 'Yes' }, { body: 'No' }]],
    ['the column', 'remarks!answers_to(body)', [{ body: 'Yes' }, { body: 'No' }]],
    ['the key', 'remarks!remarks_answers_to_fkey(body)', [{ body: 'Yes' }, { body: 'No' }]],
    ['the column alone', 'remarks:answers_to(body)', null],
  ])('embeds rows of the same table by %s', async (_, embedded, expected) => {
    const { data } = await client().from('remarks').select(embedded).eq('id', -1).single()
    expect(data).toEqual({ remarks: expected })
  })

  // The pieces call themselves for what is nested, as `asksFor` does, so depth costs stack. The
  // request must end as an ordinary 400 and not as an overflow.
  it.each([
    ['filters', () => books().or(`${'and('.repeat(1000)}id.eq.1${')'.repeat(1000)}`)],
    [
      'tables',
      () =>
        client()
          .from('remarks')
          .select(`${'remarks('.repeat(1000)}id${')'.repeat(1000)}`),
    ],
  ])('refuses %s within each other by the thousand', async (_, ask) => {
    expect(await ask()).toMatchObject({ status: 400, error: { code: 'PGRST100' } })
  })

  // An empty select means all columns, but empty brackets after a table mean none: the join still
  // decides which rows stay, and no `books` key appears in them.
  it('gives all columns where none are named, and no key for a table without any', async () => {
    expect((await client().from('cards').select('')).data).toEqual([{ book_id: 1, shelf: 'A1' }])
    expect((await client().from('cards').select('shelf, books!inner()')).data).toEqual([{ shelf: 'A1' }])
  })

  // With `inner` the filter on pages also decides which authors stay, so the count is 2. The limit
  // of 1 holds for each author: of Hills and Rivers, the descending order leaves Rivers to Amina.
  it('filters, limits and orders what is embedded, and by it', async () => {
    const { data, count } = await client()
      .from('authors')
      .select('name, books!books_author_id_fkey!inner(title)', { count: 'exact' })
      .gt('books.pages', 100)
      .order('title', { referencedTable: 'books', ascending: false })
      .limit(1, { referencedTable: 'books' })
      .order('id')
    expect(count).toBe(2)
    expect(data).toEqual([
      { name: 'Amina', books: [{ title: 'Rivers' }] },
      { name: 'Bitrus', books: [{ title: 'Songs, new' }] },
    ])
    // The three dots lift the author's name into the book's own row. The filter on `authors` drops
    // the book without one, and id settles the order of Amina's two.
    const ordered = await raw(
      '/books?select=title,...authors!author_id(name)&authors=not.is.null&order=authors(name).desc,id',
    )
    expect(await ordered.json()).toEqual([
      { title: 'Songs, new', name: 'Bitrus' },
      { title: 'Hills', name: 'Amina' },
      { title: 'Rivers', name: 'Amina' },
    ])
  })

  // A list cut short answers 206 and still counts all 4 books.
  it('cuts every list at the cap, counts it whole and tells where it stands', async () => {
    const { data, count, status } = await client().from('books').select('id', { count: 'exact' })
    expect([data?.length, count, status]).toEqual([3, 4, 206])
    const head = await client().from('books').select('*', { count: 'exact', head: true }).gt('id', 1)
    expect([head.data, head.count]).toEqual([null, 3])
    // The JSON step and the order decide nothing here and must not disturb the count. The
    // embedding must stay, since `a` is tested for null: two books are by Amina.
    const deep = client()
      .from('books')
      .select('facts->size, a:author_id(name)', { count: 'exact', head: true })
    expect((await deep.eq('a.name', 'Amina').order('facts->size').not('a', 'is', null)).count).toBe(2)
    // Offset 1 and limit 2 are rows 1 to 2 counted from zero; the star stands for a total that was
    // not asked for.
    expect((await raw('/books?select=id&offset=1&limit=2')).headers.get('content-range')).toBe('1-2/*')
    expect((await client().from('books').select('id', { count: 'exact' }).range(9, 10)).error?.code).toBe(
      'PGRST103',
    )
    // The cap holds for functions that return plain values too, and the range becomes a limit and
    // an offset on their list.
    expect((await client().rpc('titles')).data).toHaveLength(3)
    expect((await client().rpc('titles').range(1, 1)).data).toEqual(['Rivers'])
  })

  // No row is an error for `single`, but plain null for `maybeSingle`.
  it('gives one row as an object or refuses', async () => {
    expect((await client().from('books').select('id').eq('id', 1).single()).data).toEqual({ id: 1 })
    expect((await client().from('books').select('id').eq('id', 99).maybeSingle()).data).toBeNull()
    expect(await client().from('books').select('id').eq('id', 99).single()).toMatchObject({
      status: 406,
      error: {
        code: 'PGRST116',
        message: 'Cannot coerce the result to a single JSON object',
        details: 'The result contains 0 rows',
      },
    })
  })
})

describe('writing', () => {
  it('adds, changes and removes rows', async () => {
    const authors = () => client().from('authors')
    expect(await authors().insert({ id: 10, name: 'Dung' })).toMatchObject({
      status: 201,
      data: null,
      error: null,
    })
    // The two rows differ in their keys, which `postedRows` allows only with a `columns`
    // parameter; the client sends one for a list. The left-out `born` becomes null.
    const added = await authors()
      .insert([
        { id: 11, name: 'E' },
        { id: 12, name: 'F', born: '2000-01-02' },
      ])
      .select('id, born')
    expect(added.data).toEqual([
      { id: 11, born: null },
      { id: 12, born: '2000-01-02' },
    ])
    expect((await authors().update({ name: 'Ene' }).eq('id', 11).select().single()).data).toMatchObject({
      name: 'Ene',
    })
    expect(await authors().update({ name: 'x' }).eq('id', 99).select()).toMatchObject({
      status: 200,
      data: [],
    })
    // The count covers ids 10, 11 and 12, so this both tests the removal and leaves the authors as
    // they were.
    expect(await authors().delete({ count: 'exact' }).gte('id', 10)).toMatchObject({ status: 204, count: 3 })
  })

  it('tells added rows from changed ones in an upsert', async () => {
    // Despite its name this asks the `cards` table, where `book_id` tells a duplicate.
    const topics = () => client().from('cards')
    const rows = [{ book_id: 2, shelf: 'B' }]
    // A new row answers 201 and a changed one 200, though both are the same kind of request. The
    // difference comes from the counter that the conflict clause raises.
    expect(await topics().upsert(rows).select()).toMatchObject({ status: 201, data: rows })
    expect(
      await topics().upsert({ book_id: 2, shelf: 'C' }, { onConflict: 'book_id' }).select('shelf'),
    ).toMatchObject({
      status: 200,
      data: [{ shelf: 'C' }],
    })
    // An ignored duplicate is neither added nor changed, so `returning` does not give it and the
    // list is empty.
    const ignored = await topics().upsert({ book_id: 2, shelf: 'D' }, { ignoreDuplicates: true }).select()
    expect(ignored.data).toEqual([])
    // Later tests expect book 1 to be the one book with a shelf, so this card has to go.
    await topics().delete().eq('book_id', 2)
  })

  it('fills left-out columns with their defaults when asked to', async () => {
    // Only the second row has `pages`. The first must get the column's default of 100, and not the
    // null that it would get without `defaultToNull: false`.
    const rows = [{ title: 'One' }, { title: 'Two', pages: 7 }]
    const { data, error } = await client()
      .from('books')
      .insert(rows, { defaultToNull: false })
      .select('pages, tags')
    expect(error).toBeNull()
    expect(data).toEqual([
      { pages: 100, tags: [] },
      { pages: 7, tags: [] },
    ])
    await client().from('books').delete().in('title', ['One', 'Two'])
  })

  it.each([{}, [{}, {}], [{}]])('adds %j with nothing but defaults', async (rows) => {
    const remarks = () => client().from('remarks')
    expect(await remarks().insert(rows)).toMatchObject({ status: 201, error: null })
    // Removes what was just added and reads it in the same step. The remarks of the fixture have
    // no ids above 0, so they are neither touched nor counted.
    const added = await remarks().delete().gt('id', 0).select('body')
    // `flat` turns a lone object and a list alike into a list, one expected remark for each posted
    // row.
    expect(added.data).toEqual([rows].flat().map(() => ({ body: 'Well said' })))
  })

  it.each([
    ['none', 99],
    ['several', 1],
  ])('changes nothing when one row is expected and %s match', async (_, author) => {
    // Author 99 has no books and author 1 has two. Either way the update has already run in the
    // database when the number of rows turns out wrong, so the refusal must also undo it.
    const change = client().from('books').update({ pages: 1 }).eq('author_id', author).single()
    expect(await change).toMatchObject({ status: 406, error: { code: 'PGRST116' } })
    expect((await client().from('books').select('id').eq('pages', 1)).data).toEqual([])
  })

  it('embeds in what comes back, and keeps nothing when it refuses the answer', async () => {
    const { data } = await client()
      .from('books')
      .insert({ title: 'New', author_id: 2 })
      .select('title, author:author_id(name)')
      .single()
    expect(data).toEqual({ title: 'New', author: { name: 'Bitrus' } })
    // The book added above is author 2's second, which is what makes this update match several
    // rows. The count of 0 afterwards shows that it was rolled back.
    const several = await client().from('books').update({ pages: 1 }).eq('author_id', 2).select('id').single()
    expect(several.error?.code).toBe('PGRST116')
    const kept = await client().from('books').select('pages', { count: 'exact', head: true }).eq('pages', 1)
    expect(kept.count).toBe(0)
    await client().from('books').delete().eq('title', 'New')
  })

  it('lets policies and column rights decide', async () => {
    const notes = () => client().from('notes')
    expect((await notes().select('id, body')).data).toEqual([{ id: 1, body: 'shown' }])
    expect((await notes().insert({ id: 3, body: 'c' }).select('id').single()).data).toEqual({ id: 3 })
    // Without a select the statement returns the constant 1 and reads nothing, so a hidden note
    // can be added. Asking for the id of such a note, as in the next line, makes the write fail
    // with 42501.
    expect((await notes().insert({ id: 4, hidden: true })).error).toBeNull()
    expect((await notes().insert({ id: 5, hidden: true }).select('id')).error?.code).toBe('42501')
    expect(await notes().insert({ id: 100 })).toMatchObject({
      status: 401,
      error: { code: '42501', message: 'new row violates row-level security policy for table "notes"' },
    })
    // Asking for all columns fails although `id` and `body` are readable, because a star needs the
    // right to the whole table.
    expect((await notes().select()).error?.message).toBe('permission denied for table notes')
    // A row that the policies hide is not an error for an update: nothing matches, and the list is
    // empty.
    expect((await notes().update({ body: 'x' }).eq('id', 2).select('id')).data).toEqual([])
  })
})

describe('remote functions', () => {
  // The first case leaves `b` out and still gets 11, so its default of 10 was used; arguments must
  // be passed by name for that to work. A function without a result and a JSON null both arrive as
  // null, not as an empty text.
  it.each([
    ['a value', 'add_up', { a: 1 }, 11],
    ['a value, named in any order', 'add_up', { b: 2, a: 1 }, 3],
    ['nothing', 'nothing_back', { p_body: 'x' }, null],
    ['a JSON null', 'record_or_null', { p_given: null }, null],
    ['a record', 'record_or_null', { p_given: { a: [1, { b: 2 }] } }, { a: [1, { b: 2 }] }],
    ['a list given', 'sum_of', { p_list: [1, 2, 3] }, 6],
    [
      'a table',
      'shelf_list',
      {},
      [
        { title: 'Hills', shelf: 'A1' },
        { title: 'Rivers', shelf: null },
        { title: 'Songs, new', shelf: null },
      ],
    ],
    ['the caller and the request', 'who', {}, 'anon POST /rpc/who test'],
  ])('%s', async (_, name, given, expected) => {
    const { data, error } = await client().rpc(name, given)
    expect(error).toBeNull()
    expect(data).toEqual(expected)
  })

  it('selects, filters and embeds in the rows of a table', async () => {
    // The author goes in as an argument, while the select and the filter work on the rows that
    // come out. Of Amina's two books only Hills has more than 250 pages, and the count follows the
    // filter.
    const { data, count } = await client()
      .rpc('books_by', { p_author: 1 }, { count: 'exact' })
      .select('title, authors!author_id(name)')
      .gt('pages', 250)
    expect([data, count]).toEqual([[{ title: 'Hills', authors: { name: 'Amina' } }], 1])
    expect(await client().rpc('one_book', { p_id: 1 }, { count: 'exact' })).toMatchObject({
      count: 1,
      data: { title: 'Hills' },
    })
    expect((await client().rpc('add_up', { a: 1 }, { count: 'exact' })).count).toBe(1)
    // A function that returns one row and not a set gives a row even when it finds nothing, so the
    // title is null where the whole answer might be expected to be.
    expect((await client().rpc('one_book', { p_id: 99 })).data).toMatchObject({ title: null })
    // By GET the argument and the filter share the address. `p_author` is taken because the
    // function knows it, and `id` stays a filter.
    expect((await client().rpc('books_by', { p_author: 1 }, { get: true }).eq('id', 2)).data).toHaveLength(1)
  })
})

it('fits the types that are written from the database', async () => {
  // The comparison is exact, so a change to the fixture's tables needs this text written anew. The
  // table `fresh`, made in a later test, is not dropped again, so this test should stay ahead of
  // it.
  const written = await readFile(join(import.meta.dirname, 'fixtures/database.types.ts'), 'utf8')
  expect(await typesText(database)).toBe(written)

  // From here on the type checker does half of the testing. The lines must compile against the
  // written types, and the misspelt column at the end must not; that last call resolves with an
  // error instead of throwing, so it does no harm when run.
  const typed: SupabaseClient<Library> = client()
  const { data } = await typed
    .from('books')
    .select('title, author:authors!books_author_id_fkey(born), topics(name), cards(shelf)')
    .eq('id', 1)
    .single()
  // The written-out type is the test: the assignment compiles only if the client infers a single
  // author or null, and a list of topics.
  const known: { title: string; author: { born: string | null } | null; topics: { name: string }[] } | null =
    data
  expect(known?.author?.born).toBe('1950-02-01')
  const { data: sum } = await typed.rpc('add_up', { a: 1 })
  expect((sum ?? 0) + 1).toBe(12)
  const { data: shelves } = await typed.rpc('shelf_list')
  expect(shelves?.[0]?.shelf.toLowerCase()).toBe('a1')
  // @ts-expect-error the table has no such column
  await typed.from('cards').update({ shelff: 'x' }).eq('book_id', 0)
})

describe('refusals', () => {
  const table = (name: string) => client().from(name)
  // A case holds the query, the status, the code and the message. Codes of five characters come
  // from Postgres, and those that begin with PGRST are the service's own. The names of the unknown
  // function's arguments are expected sorted, `c` before `x`, whatever order they were sent in.
  it.each([
    ['a raised sentence', () => client().rpc('refuse'), 400, 'P0001', 'Sign in first.'],
    ['a duplicate', () => table('authors').insert({ id: 1, name: 'x' }), 409, '23505', /duplicate key/],
    [
      'a missing row behind a key',
      () => table('cards').insert({ book_id: 999 }),
      409,
      '23503',
      /foreign key/,
    ],
    ['a check', () => table('books').insert({ title: '' }), 400, '23514', /check constraint/],
    ['a bad value', () => table('books').select().eq('id', 'x'), 400, '22P02', /invalid input syntax/],
    ['a write while reading', () => client().rpc('write_while_reading'), 405, '25006', /read-only/],
    [
      'no right to a table',
      () => table('secrets').select(),
      401,
      '42501',
      'permission denied for table secrets',
    ],
    [
      'no such table',
      () => table('nope').select(),
      404,
      'PGRST205',
      "Could not find the table 'public.nope' in the schema cache",
    ],
    ['no such column', () => table('books').select('nope'), 400, '42703', 'column books.nope does not exist'],
    [
      'no such column in a body',
      () => table('books').insert({ nope: 1 }),
      400,
      'PGRST204',
      "Could not find the 'nope' column of 'books' in the schema cache",
    ],
    [
      'no such function',
      () => client().rpc('add_up', { x: 1, c: 2 }),
      404,
      'PGRST202',
      'Could not find the function public.add_up(c, x) in the schema cache',
    ],
    [
      'no such function without arguments',
      () => client().rpc('nope'),
      404,
      'PGRST202',
      'Could not find the function public.nope without parameters in the schema cache',
    ],
    [
      'no way to embed',
      () => table('authors').select('topics(*)'),
      400,
      'PGRST200',
      "Could not find a relationship between 'authors' and 'topics' in the schema cache",
    ],
    [
      'two ways to embed',
      () => table('books').select('authors(*)'),
      300,
      'PGRST201',
      /more than one relationship/,
    ],
    [
      'a table embedded twice under one name',
      () => table('books').select('topics(name), topics(name)'),
      400,
      '42712',
      'table name "topics" specified more than once',
    ],
    ['no filter on a removal', () => table('books').delete(), 400, '21000', 'DELETE requires a WHERE clause'],
  ])('%s', async (_, query, status, code, message) => {
    const answer = await query()
    expect(answer).toMatchObject({ status, error: { code } })
    // A plain string needs only to be contained in the message, while a pattern leaves room for
    // wording that belongs to the database.
    expect(answer.error?.message).toMatch(message)
  })

  it('carries detail and hint of a raised sentence', async () => {
    expect((await client().rpc('refuse')).error).toMatchObject({ details: 'No member', hint: 'Use the code' })
  })

  // Written by hand, since the client would not produce most of these. They break at different
  // stages: the JSON text, the shape of the body, the grammar of the address, and names or values
  // with a zero byte, which Postgres text cannot hold.
  it.each([
    ['JSON cut off', '/authors', { method: 'POST', body: '{"id": 1' }],
    ['a list of numbers', '/authors', { method: 'POST', body: '[1]' }],
    ['no operator', '/books?id=1', {}],
    ['an open bracket', '/books?select=id,authors(name', {}],
    ['a limit of words', '/books?limit=1;drop', {}],
    ['a filter that tries to be SQL', '/books?id=eq.1;drop table books;--', {}],
    ['a column that tries to be SQL', '/books?select=id"";drop table books;--', {}],
    ['a type that tries to be SQL', '/books?select=id::text;drop', {}],
    ['a zero byte in a name', '/books?select=id%00', {}],
    ['a zero byte in a value', '/books?title=eq.a%00b', {}],
  ])('answers 400 to %s', async (_, path, init) => {
    const response = await raw(path, init)
    // Checked ahead of the status, so that a failure shows the body. It must be JSON with a
    // message even for input that could not be read.
    expect(await response.json()).toMatchObject({ message: expect.any(String) })
    expect(response.status).toBe(400)
  })

  // The values hold quotes that would end a literal if they were pasted into the statement. An
  // empty list without an error shows that they were compared as they stand; the last case puts
  // quotes into a JSON key as well.
  it.each([
    ["x' or '1'='1", 'title'],
    ["'; drop table books; --", 'title'],
    ['"; drop table books; --', 'facts->>a"\'b'],
  ])('compares with %s as a mere text', async (value, column) => {
    expect(await client().from('books').select('id').eq(column, value)).toMatchObject({
      data: [],
      error: null,
    })
  })

  it('refuses a bad or expired token and knows a member by a good one', async () => {
    // Sends the token by hand and returns status and body together. There is no `x-from` header
    // here, so the answer of `who` ends after the path.
    const who = async (token: string) => {
      const response = await raw('/rpc/who', { headers: { authorization: `Bearer ${token}` } })
      return [response.status, await response.json()]
    }
    const claims = { role: 'authenticated', sub: member }
    expect(await who('nonsense')).toMatchObject([401, { code: 'PGRST301' }])
    expect(await who(await signToken('another secret', claims, 60))).toMatchObject([
      401,
      { code: 'PGRST301' },
    ])
    // A negative lifetime makes a token that has already run out. It is signed correctly and gets
    // a code of its own, so a client can tell expiry from a bad signature.
    expect(await who(await signToken(jwtSecret, claims, -60))).toMatchObject([401, { code: 'PGRST303' }])
    expect(await who(await signToken(jwtSecret, claims, 60))).toEqual([
      200,
      `authenticated ${member} GET /rpc/who`,
    ])
  })

  it('sees tables and columns that were made a moment ago', async () => {
    // Asking first matters: the service has now looked for the table and not found it, so a
    // remembered schema would keep answering 404 after the table is made.
    expect((await client().from('fresh').select()).status).toBe(404)
    await database.asService((query) =>
      query('create table fresh (id int); grant select, insert on fresh to anon'),
    )
    expect((await client().from('fresh').select()).data).toEqual([])
    // The same for a column. With an old catalogue the insert below would be refused by `columnOf`
    // before it reached the database.
    await database.asService((query) => query('alter table fresh add column more text'))
    expect((await client().from('fresh').insert({ id: 1, more: 'x' })).error).toBeNull()
  })
})
