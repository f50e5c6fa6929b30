import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { openDatabase } from './database.ts'
import type { Database, Ground } from './ground.ts'
import { jobsOf, runJob } from './jobs.ts'
import {
  applyMigrations,
  refuseForEveryRow,
  release,
  startAfresh,
  statementsOf,
  unfitForTown,
} from './migrations.ts'
import { setUpProject } from './project.ts'
import { startPostgres } from './testing/postgres.ts'

describe('a project of SQL files', () => {
  let database: Database
  let project: string
  const write = (files: Record<string, string>) =>
    Promise.all(Object.entries(files).map(([name, text]) => writeFile(join(project, name), text)))
  const tables = async () => {
    const rows = await database.asService((query) =>
      query<{ name: string }>(
        `select tablename as name from pg_tables where schemaname = 'public' order by 1`,
      ),
    )
    return rows.map(({ name }) => name)
  }

  beforeAll(async () => {
    database = await openDatabase({ dataDir: 'memory' })
  })
  afterAll(() => database?.close())
  beforeEach(async () => {
    project = await mkdtemp(join(tmpdir(), 'tavro-project-'))
    await mkdir(join(project, 'migrations'))
    await mkdir(join(project, 'seeds'))
  })
  afterEach(async () => {
    await rm(project, { recursive: true })
    await database.asService((query) =>
      query(`
        truncate supabase_migrations.schema_migrations;
        drop schema public cascade; create schema public;
        grant all on schema public to postgres`),
    )
  })

  it('runs each file once, in order, and the seed when it is wanted', async () => {
    await write({
      'migrations/002_more.sql': 'alter table a add column b int',
      'migrations/001_first.sql': 'create extension if not exists pg_cron;\ncreate table a (id int)',
      'seeds/games.sql': 'insert into a select id + 1 from a',
      'seed.sql': 'insert into a values (1, 2)',
    })
    expect(await applyMigrations(database, project)).toEqual([
      'migrations/001_first.sql',
      'migrations/002_more.sql',
    ])
    expect(await applyMigrations(database, project, { seed: true })).toEqual(['seed.sql', 'seeds/games.sql'])
    expect(await applyMigrations(database, project, { seed: true })).toEqual([])
    expect(await database.asService((query) => query('select * from a'))).toEqual([
      { id: 1, b: 2 },
      { id: 2, b: null },
    ])
  })

  it.each([
    [
      'an unknown column',
      'create table b (id int);\n\nselect nope\nfrom a;',
      3,
      'column "nope" does not exist',
    ],
    [
      'a raised sentence',
      "create table b (id int); -- ;\ndo $$ begin\n  raise exception 'no; way';\nend $$;",
      2,
      'no; way',
    ],
    [
      'a duplicate',
      'create table b (id int);\ninsert into a values (1);\ninsert into a values (1);',
      3,
      'duplicate key',
    ],
  ])('tells file, line and reason of %s and leaves the data as they were', async (_, text, line, reason) => {
    await write({
      'migrations/001_a.sql': 'create table a (id int primary key)',
      'migrations/002_b.sql': text,
    })
    const failure = applyMigrations(database, project)
    await expect(failure).rejects.toThrow(`002_b.sql, line ${line}: `)
    await expect(failure).rejects.toThrow(reason)
    expect(await tables()).toEqual(['a'])
  })

  it('takes a dump of a hosted project, and forgets the settings it leaves behind', async () => {
    const dump = `
      select pg_catalog.set_config('search_path', '', false);
      create extension if not exists "pg_graphql" with schema "graphql";
      create extension if not exists "uuid-ossp" with schema "extensions";
      create table "public"."people" ("id" "uuid" primary key default "extensions"."uuid_generate_v4"());
      alter table "public"."people" owner to "postgres";
      alter table "public"."people" add foreign key ("id") references "auth"."users" ("id") on delete cascade;
      alter default privileges for role "postgres" in schema "public" grant all on tables to "anon";
      alter publication "supabase_realtime" add table only "public"."people";
      create function "public"."welcome"() returns trigger language plpgsql security definer as
        'begin insert into public.people values (new.id); return new; end';
      create trigger "welcome" after insert on "auth"."users" for each row execute function "public"."welcome"();
      create policy "faces" on "storage"."objects" for select using (("bucket_id" = 'faces'));
      insert into "storage"."buckets" ("id", "name") values ('faces', 'faces');`
    await write({
      'migrations/001_dump.sql': dump,
      'seed.sql': `insert into auth.users (id) values (gen_random_uuid())`,
    })
    await applyMigrations(database, project, { seed: true })
    expect(await database.asService((query) => query('select count(*) from people'))).toEqual([{ count: 1 }])
  })

  it('names the way out when an applied file has changed', async () => {
    await write({ 'migrations/001_a.sql': 'create table a (id int)' })
    await applyMigrations(database, project)
    await write({
      'migrations/001_a.sql': '-- What a holds.\ncreate table a (\n  id int /* its number */\n)',
    })
    expect(await applyMigrations(database, project)).toEqual([])
    await write({ 'migrations/001_a.sql': 'create table a (id bigint)' })
    await expect(applyMigrations(database, project)).rejects.toThrow(
      /001_a\.sql .*changed.* npm start -- --fresh/,
    )
  })

  it('keeps the old data beside the new when it starts afresh', async () => {
    const data = join(project, 'data')
    await mkdir(data)
    await writeFile(join(data, 'kept'), '')
    await writeFile(join(data, 'database.pid'), String(process.ppid))
    await expect(startAfresh(data)).rejects.toThrow(`process ${process.ppid} uses it`)
    await rm(join(data, 'database.pid'))
    const aside = await startAfresh(data)
    expect(await readdir(aside!)).toEqual(['kept'])
    expect(await startAfresh(data)).toBeUndefined()
  })
})

it.each([
  ['language sql as $$ delete from a $$', 'DELETE'],
  [
    'language plpgsql as $$ begin\n  update a set b = (select 1 from c where d);\n  perform 1 where true; end $$',
    'UPDATE',
  ],
  ['language sql as $$ with gone as (delete from a returning *) select * from gone where b $$', 'DELETE'],
  [
    'language plpgsql as $$ begin for x in update a set b = 1 loop perform 1 where true; end loop; end $$',
    'UPDATE',
  ],
  ['language sql as $$ delete from a where true $$', undefined],
  [
    'language sql as $$ insert into a select b from c for update on conflict (b) do update set b = 1 $$',
    undefined,
  ],
])('a function that changes every row has to say so: %s', (body, refused) => {
  const refusal = () => refuseForEveryRow(`create function f() returns void ${body}`, 'a.sql')
  if (refused) expect(refusal).toThrow(`${refused} requires a WHERE clause`)
  else expect(refusal).not.toThrow()
})

describe('a live town', () => {
  it('gets every migration of this project', async () => {
    expect(await unfitForTown(join(import.meta.dirname, '../supabase'))).toEqual([])
  })

  it('would miss what changes in a released file or comes before it, and waits for no long reader', async () => {
    const project = await mkdtemp(join(tmpdir(), 'tavro-release-'))
    const write = (name: string, text: string) => writeFile(join(project, 'migrations', name), text)
    await mkdir(join(project, 'migrations'))
    await write('002_a.sql', 'create table a (id int)')
    await write('004_b.sql', 'create table b (id int)')
    await write('006_c.sql', 'create table c (id int)')
    expect(await release(project)).toBe(3)
    await write('002_a.sql', '-- A comment.\ncreate table a (id int)')
    await write('007_more.sql', `-- A name.\nset lock_timeout = '2s';\nalter table b add name text`)
    expect(await unfitForTown(project)).toEqual([])

    await write('004_b.sql', 'create table b (id int, name text)')
    await rm(join(project, 'migrations/006_c.sql'))
    await write('003_late.sql', 'create table d (id int)')
    expect(await unfitForTown(project)).toEqual([
      '004_b.sql is released: put the change into a new file.',
      '006_c.sql is released: put the change into a new file.',
      '003_late.sql is new: give it a number after 006_c.sql.',
      `003_late.sql is new: begin it with "set lock_timeout = '2s';".`,
    ])
    await rm(project, { recursive: true })
  })
})

it('cuts a script at the semicolons between statements alone', () => {
  const statements = [
    `select 'a;b', "c;d", e'\\';' /* ; */`,
    'do $x$ begin; end $x$',
    'create function f() returns int begin atomic select 1; end',
    'select 1 -- ;\n',
  ]
  expect(statementsOf(`-- ; \n${statements.join(';\n')}`).map(({ text }) => text)).toEqual(statements)
})

it('the project applies to PostgreSQL 17, as an owner who is no superuser', async () => {
  const server = await startPostgres()
  const database = await openDatabase({ dataDir: 'memory', databaseUrl: server.url })
  try {
    const project = join(import.meta.dirname, '../supabase')
    const files = await readdir(join(project, 'migrations'))
    expect(await applyMigrations(database, project)).toHaveLength(files.length)
    const [owner] = await database.asService((query) =>
      query(`
        select current_setting('server_version_num')::int / 10000 as version, rolname, rolsuper
        from pg_class join pg_roles r on r.oid = relowner where pg_class.oid = 'public.profiles'::regclass`),
    )
    expect(owner).toEqual({ version: 17, rolname: 'postgres', rolsuper: false })

    // What is run by hand on a hosted project, and may be run again there; then each job that it schedules.
    const settings = { project, backendUrl: 'http://127.0.0.1:9', siteUrl: '', serviceKey: 'a key' }
    for (let times = 0; times < 2; times++) await setUpProject({ database, settings } as Ground)
    const jobs = await jobsOf(database)
    expect(jobs.map(({ name }) => name)).toContain('send-mail')
    for (const { name } of jobs) await runJob(database, name)
  } finally {
    await database.close()
    await server.stop()
  }
})
