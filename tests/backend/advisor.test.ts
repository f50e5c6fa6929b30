/*
 * Asks the catalogue of one freshly opened town, a query per case, which objects of the schema
 * break a rule, and passes when nothing comes back. The queries only read, so the cases share the
 * town and their order does not matter. A new rule is a new pair of title and query in the table,
 * where the query returns the offenders in a column `name`.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTown, type Town } from './town.ts'

let town: Town
beforeAll(async () => {
  town = await openTown()
})
afterAll(() => town.close())

// The hosted project's own advisor complains of the first three to the owner. The others say what no server checks.
test.each([
  [
    'foreign key without an index',
    `select conrelid::regclass || ': ' || conname as name from pg_constraint
     where contype = 'f' and connamespace in ('public'::regnamespace, 'app'::regnamespace) and not exists (
       select from pg_index
       where indrelid = conrelid and (string_to_array(indkey::text, ' ')::int2[])[:cardinality(conkey)] = conkey)`,
  ],
  [
    'policy that asks for each row who calls',
    `select tablename || ': ' || policyname as name from pg_policies
     where concat(qual, with_check) ~* '(?<!select [^ ]*)auth\\.(uid|jwt|role|email)\\(\\)'`,
  ],
  [
    'view that reads with the rights of its owner',
    `select relname as name from pg_class
     where relnamespace = 'public'::regnamespace and relkind = 'v'
       and coalesce(reloptions::text, '') !~ 'security_invoker=(true|on)'`,
  ],
  [
    'function marked immutable that calls one which is not',
    `select proname || ' calls ' || called[1] as name
     from pg_proc, regexp_matches(prosrc, '([a-z_]+)\\(', 'g') called
     where pronamespace in ('public'::regnamespace, 'app'::regnamespace) and provolatile = 'i'
       and 'i' <> all (select provolatile from pg_proc other where other.proname = called[1])
       and exists (select from pg_proc other where other.proname = called[1])`,
  ],
  [
    'function with the rights of its owner that looks into temporary tables first',
    `select proname as name from pg_proc
     where pronamespace in ('public'::regnamespace, 'app'::regnamespace) and prosecdef
       and ('search_path=""' = any (proconfig) or proconfig::text ~ 'pg_temp') is not true`,
  ],
])('there is no %s', async (_, question) => {
  // Comparing with an empty list, instead of counting, makes a failure print the offenders
  // themselves, such as `table: constraint` for a foreign key that has no index.
  expect(await town.sql(question)).toEqual([])
})
