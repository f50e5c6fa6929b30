import { afterAll, beforeAll, expect, test } from 'vitest'
import { type PostgresServer, startPostgres } from '../../platform/testing/postgres.ts'
import { openTown, signedIn, type Town } from './town.ts'

// Whoever sends a book where a line belongs keeps nobody waiting: its length is tested before anything reads it. Functions
// and columns are collected here, so that new ones are tested with the others.

let server: PostgresServer
let town: Town
let member: string
let moderator: string

beforeAll(async () => {
  server = await startPostgres()
  town = await openTown({ databaseUrl: server.url, demo: true })
  const found = await town.sql<{ id: string }>(
    `select id from auth.users where email in ('member@arkelo.example', 'moderator@arkelo.example') order by email`,
  )
  ;[member, moderator] = found.map(({ id }) => id) as [string, string]
  await town.sql(
    `insert into threads (title, body, author_id)
     select 'Market day ' || n, repeat('Come early, everybody. ', 20) || n, $1 from generate_series(1, 3000) n`,
    [moderator],
  )
  // Tries each statement, undoes it and gives the first few that work longer than a tenth of a second, however often they
  // are tried. The server's own process is asked how long it worked: what else the machine does is none of the statement's
  // doing. On a busy one it is told too much now and then.
  await town.sql(`
    create function public.worked() returns numeric language sql volatile security definer as
      $$ select split_part(pg_read_file('/proc/self/schedstat', 0, 60), ' ', 1)::numeric / 1e6 $$;
    create function public.slow(p_statements text[], p_book text) returns setof text
    language plpgsql as $$
    declare
      statement text;
      began numeric;
      took numeric;
      found int := 0;
    begin
      foreach statement in array p_statements loop
        for time in 1..8 loop
          began := public.worked();
          begin
            execute statement using p_book;
            raise exception 'undo';
          exception when others then
            took := public.worked() - began;
          end;
          exit when took <= 100;
        end loop;
        if took > 100 then
          return next round(took) || ' ms: ' || statement;
          found := found + 1;
        end if;
        exit when found = 3;
      end loop;
    end $$;
    grant execute on function public.slow, public.worked to authenticated`)
})
afterAll(async () => {
  await town?.close()
  await server?.stop()
})

const book = 'Bola is here '.repeat(80_000)
async function slow(person: string, groups: string[][]): Promise<unknown[]> {
  const found: unknown[] = []
  for (const statements of groups) {
    const late = town.as(signedIn(person, 'aal2'), 'select slow($1, $2)', [statements, book])
    found.push(...(await late.catch(({ message }) => [`${message}: ${statements[0]}`])))
  }
  return found
}

test('no function that visitors or members may call reads a book', async () => {
  const functions = await town.sql<{
    name: string
    body: string
    names: string[]
    types: string[]
    needed: number
  }>(
    `select proname as name, prosrc as body, proargnames[1:pronargs] as names, types, pronargs - pronargdefaults as needed
     from pg_proc, lateral (
       select array(select type::regtype::text from unnest(proargtypes) with ordinality a (type, n) order by n) as types
     ) said
     where pronamespace = 'public'::regnamespace and types && '{text,text[]}' and proname <> 'slow'
       and has_function_privilege('authenticated', oid, 'execute')`,
  )
  const ids = await idsOf(moderator)
  const others: Record<string, string> = {
    boolean: 'true',
    numeric: '1',
    integer: '1',
    bigint: '1',
    jsonb: `'{}'`,
  }

  const statements = functions.map(({ name, body, names, types, needed }) => {
    // The words that a function knows stand in its body. Without one, what may be left out is left out.
    const words = ['', ...new Set([...body.matchAll(/'([a-z][a-z_-]+)'/g)].map(([, word]) => word!))]
    const call = (long: number, word: string, id: string) => {
      const values = types.map((type, n) => {
        if (n === long) return type === 'text' ? '$1' : 'array[$1]'
        if (!word && n >= needed) return ''
        return { text: `'${word}'`, uuid: `'${id}'`, ...others }[type] ?? 'null'
      })
      return `select ${name}(${values.flatMap((value, n) => (value ? `${names[n]} => ${value}` : [])).join(', ')})`
    }
    const texts = types.flatMap((type, n) => (/^text/.test(type) ? n : []))
    return texts.flatMap((long) =>
      (texts.length > 1 ? words : ['']).flatMap((word) =>
        (types.includes('uuid') ? ids : ['']).map((id) => call(long, word, id)),
      ),
    )
  })
  expect(statements.flat().length).toBeGreaterThan(1000)
  expect(await slow(moderator, statements)).toEqual([])
})

test('no table reads a book before it is refused', async () => {
  const columns = await town.sql<{ table: string; column: string; type: string; inserts: string | null }>(
    `select relname as table, attname as column, atttypid::regtype as type, (
       select string_agg(attname, ', ') from pg_attribute
       where attrelid = c.oid and attnum > 0 and has_column_privilege('authenticated', attrelid, attnum, 'insert')
     ) as inserts
     from pg_class c join pg_attribute on attrelid = c.oid
     where relnamespace = 'public'::regnamespace and relkind = 'r' and attnum > 0 and atttypid::regtype in ('text', 'text[]')
       and has_column_privilege('authenticated', c.oid, attnum, 'insert, update')`,
  )
  const statements = await Promise.all(
    columns.map(async ({ table, column, type, inserts }) => {
      const long = type === 'text' ? '$1' : 'array[$1]'
      const [row] = await town.sql<{ row: object }>(`select to_jsonb(one) as row from ${table} one limit 1`)
      const like = `'${JSON.stringify(row?.row ?? {}).replaceAll("'", "''")}'`
      // The book itself goes past the JSON, which would have to read it.
      const values = inserts?.split(', ').map((name) => (name === column ? long : name))
      return [
        `update ${table} set ${column} = ${long} where true`,
        `insert into ${table} (${inserts}) select ${values} from jsonb_populate_record(null::${table}, ${like})`,
      ]
    }),
  )
  expect(statements.length).toBeGreaterThan(50)
  for (const person of [member, moderator]) expect(await slow(person, statements)).toEqual([])
})

/** What somebody has a part in: posts, chats, events, one of each kind. */
async function idsOf(person: string): Promise<string[]> {
  const tables = await town.sql<{ table: string; column: string }>(
    `select distinct on (conrelid) conrelid::regclass as table, attname as column
     from pg_constraint join pg_attribute on attrelid = conrelid and attnum = conkey[1]
     where contype = 'f' and confrelid in ('auth.users'::regclass, 'profiles'::regclass)
       and exists (select from pg_attribute where attrelid = conrelid and attname = 'id' and atttypid = 'uuid'::regtype)`,
  )
  const found = await Promise.all([
    ...tables.map(({ table, column }) =>
      town.sql<{ id: string }>(`select id from ${table} where ${column} = $1 limit 1`, [person]),
    ),
    town.sql<{ id: string }>(
      `select distinct on (pair is null) id from app.chats join app.chat_places on chat_id = id
       where member_id = $1 and status = 'joined'`,
      [person],
    ),
  ])
  return found.flat().map(({ id }) => id)
}
