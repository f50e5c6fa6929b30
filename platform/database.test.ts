/*
 * Tests the database through its public calls, first with the same suite for the embedded kind and
 * for a real PostgreSQL server, then for a lost server and for data kept in a folder. Within the
 * shared suite each kind has one database for all its tests, so rows and tables left by one test
 * are there for the next, and their order matters. The folder tests use real child processes,
 * because what they check depends on a process dying.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { requireUnused } from './database/folder.ts'
import { openDatabase } from './database.ts'
import type { Caller, Database } from './ground.ts'
import { asRestError } from './rest/errors.ts'
import { type PostgresServer, startPostgres } from './testing/postgres.ts'
import { soon } from './testing/soon.ts'

const member: Caller = {
  role: 'authenticated',
  claims: { role: 'authenticated', sub: '11111111-1111-4111-8111-111111111111' },
}

describe.each(['embedded', 'server'])('a database, %s', (kind) => {
  let server: PostgresServer | undefined
  let database: Database

  beforeAll(async () => {
    // Without a server the databaseUrl is undefined, which selects the embedded kind.
    server = kind === 'server' ? await startPostgres() : undefined
    database = await openDatabase({ dataDir: 'memory', databaseUrl: server?.url })
    await database.asService((query) =>
      query(
        'create table counters (name text primary key, value int); grant all on counters to authenticated',
      ),
    )
  })
  afterAll(async () => {
    // The question marks let the clean-up run even when the set-up failed halfway.
    await database?.close()
    await server?.stop()
  })

  it('reads back what it was given, whatever the type', async () => {
    // The values are picked to be awkward: quotes, a comma, a backslash and a null inside an
    // array, the largest integer a number holds exactly, and one beyond it that has to stay a
    // string to keep its last digit.
    const given = [
      ['a "b"', 'c,\\d', null],
      { a: [1, 'é'] },
      new Date('2026-01-01T00:00:00.123Z'),
      '2026-02-03',
      9007199254740991,
      '9007199254740993',
      true,
      Buffer.from([0, 255]),
    ]
    const [row] = await database.asService((query) =>
      query(
        `select $1::text[] as list, $2::jsonb as record, $3::timestamptz as time, $4::date as day,
          $5::bigint as number, $6::bigint as beyond, $7::boolean as yes, $8::bytea as bytes`,
        given,
      ),
    )
    // Object.values follows the order of the selected columns, so that order must match the list
    // above.
    expect(Object.values(row!)).toEqual(given)
  })

  it('speaks as the caller within a request and as nobody after it', async () => {
    const who = 'select current_user::text as role, auth.uid() as id'
    const asked = await database.asCaller(member, (query) => query(who))
    expect(asked).toEqual([{ role: 'authenticated', id: member.claims.sub }])
    expect(await database.asService((query) => query(who))).toEqual([{ role: expect.any(String), id: null }])
    // 22023 is PostgreSQL's code for an invalid parameter value, here a role that does not exist.
    await expect(
      database.asCaller({ role: 'nobody', claims: {} }, (query) => query(who)),
    ).rejects.toMatchObject({ code: '22023' })
  })

  it('keeps nothing of a transaction in which a statement failed, even if nobody heard of it', async () => {
    // The callback swallows the error of the division, so it ends as if all were well. PostgreSQL
    // has aborted the transaction by then, and the call has to reject all the same, or the caller
    // would take the lost row for written.
    const silent = database.asCaller(member, async (query) => {
      await query(`insert into counters values ('lost', 1)`, [])
      await query('select 1 / 0', []).catch(() => {})
    })
    await expect(silent).rejects.toThrow(/aborted/)
    await expect(
      database.asCaller(member, (query) => query(`insert into counters values ('lost', 1)`, []), {
        readOnly: true,
      }),
    ).rejects.toMatchObject({ code: '25006' })
    // Neither the aborted insert nor the one refused as read-only (25006) may have left a row.
    expect(await database.asService((query) => query('select * from counters'))).toEqual([])
  })

  // 54001 is a statement too complex, as when the stack runs out; 57014 is a statement that was
  // cancelled.
  it.each([
    ['100,000 nested brackets', `select (repeat('[', 100000) || repeat(']', 100000))::jsonb::text`, '54001'],
    ['a trigger that sets itself off', 'insert into echoes values (1)', '54001'],
    ['a function that calls itself', 'select echo(1)', '54001'],
    ['a loop without end', 'select hang()', '57014'],
  ])('refuses %s and goes on', async (_, statement, code) => {
    // There are two functions named echo: the one with a number calls itself, the one without
    // arguments is the trigger that inserts into its own table.
    await database.asService((query) =>
      query(`
        create table if not exists echoes (n int);
        create or replace function echo(n int) returns int language plpgsql as 'begin return echo(n + 1); end';
        create or replace function echo() returns trigger language plpgsql as
          'begin insert into echoes values (new.n + 1); return new; end';
        create or replace trigger echo after insert on echoes for each row execute function echo();
        create or replace function hang() returns int language plpgsql as 'begin loop end loop; end';
        grant all on echoes to anon`),
    )
    const visitor: Caller = { role: 'anon', claims: { role: 'anon' } }
    const asked = database.asCaller(visitor, (query) => query(statement, []))
    // Sent before the bad statement is awaited, so it shows that other work still gets its answer.
    // The count is 0 because the trigger's inserts are rolled back with the statement.
    const others = database.asService((query) => query('select count(*)::int as kept from echoes'))
    await expect(asked).rejects.toMatchObject({ code })
    expect(await others).toEqual([{ kept: 0 }])
  })

  it('tells its listeners of what was written, not of what was read', async () => {
    let told = 0
    database.onCommit(() => told++)
    await database.asCaller(member, (query) => query('select 1', []))
    expect(told).toBe(0)
    await database.asCaller(member, (query) => query(`insert into counters values ('kept', 0)`, []))
    expect(told).toBe(1)
  })

  it('runs many requests at once without losing a step', async () => {
    // The row lock makes the transactions take turns between reading and writing. Without it two
    // could both read 7 and both write 8, and a step would be lost. The row comes from the test
    // before, which left it at 0, so 40 steps must end at 40.
    const steps = Array.from({ length: 40 }, () =>
      database.asCaller(member, async (query) => {
        const [row] = await query<{ value: number }>(
          `select value from counters where name = 'kept' for update`,
          [],
        )
        await query(`update counters set value = $1 where name = 'kept'`, [row!.value + 1])
      }),
    )
    await Promise.all(steps)
    expect(await database.asService((query) => query('select value from counters'))).toEqual([{ value: 40 }])
  })

  it('hands on the changes of published tables, and of those alone', async () => {
    // All of it runs in one call, and the last statement takes the changes out as it reads them.
    // The second insert comes after the table has left the publication, so it must not show up.
    const taken = await database.asService(async (query) => {
      await query(`
        create table news (id int primary key, text text);
        alter publication supabase_realtime add table news;
        insert into news values (1, 'a'); update news set text = 'b'; delete from news;
        alter publication supabase_realtime drop table news;
        insert into news values (2, 'unheard')`)
      return query('delete from realtime.changes returning type, record, old_record')
    })
    expect(taken).toEqual([
      { type: 'INSERT', record: { id: 1, text: 'a' }, old_record: null },
      { type: 'UPDATE', record: { id: 1, text: 'b' }, old_record: { id: 1, text: 'a' } },
      { type: 'DELETE', record: null, old_record: { id: 1, text: 'b' } },
    ])
  })
})

it('a server that has gone is told as such', async () => {
  const server = await startPostgres()
  const database = await openDatabase({ dataDir: 'memory', databaseUrl: server.url })
  const ask = () =>
    database.asService((query) => query('select 1')).catch((error) => asRestError(error, false))
  await server.stop()
  // Asking twice shows that the attempt after the first failure is reported in the same way.
  expect([await ask(), await ask()]).toMatchObject([{ status: 503 }, { status: 503 }])
  await database.close()
})

describe('a kept database', () => {
  let dataDir: string
  beforeAll(async () => {
    dataDir = await mkdtemp(join(tmpdir(), 'tavro-data-'))
  })
  afterAll(() => rm(dataDir, { recursive: true, force: true }))

  it('has every answered write after its process was killed, and lets nobody else in meanwhile', async () => {
    // The writer prints a number only after its insert was answered, so each printed number stands
    // for a row that must survive.
    const script = `
      const { openDatabase } = await import(${JSON.stringify(join(import.meta.dirname, 'database.ts'))})
      const database = await openDatabase({ dataDir: ${JSON.stringify(dataDir)} })
      await database.asService((query) => query('create table written (id int primary key)'))
      for (let id = 1; ; id++) {
        await database.asService((query) => query('insert into written values ($1)', [id]))
        process.stdout.write(id + '\\n')
      }`
    const writer = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', script])
    let answered = 0
    // The loop ends when the killed process closes its output. Lines already in the pipe are still
    // read, so answered can end above 100.
    for await (const line of createInterface(writer.stdout)) {
      answered = Number(line)
      if (answered === 100) {
        // The writer is still running here, so opening the same folder must fail and name its
        // process.
        await expect(openDatabase({ dataDir })).rejects.toThrow(`process ${writer.pid} uses it`)
        writer.kill('SIGKILL')
      }
    }
    // The exit may have come during the loop, and waiting for an event that has passed would hang.
    if (writer.signalCode === null) await once(writer, 'exit')

    const database = await openDatabase({ dataDir })
    const [kept] = await database.asService((query) =>
      query<{ last: number }>('select max(id) as last from written'),
    )
    await database.close()
    expect(answered).toBeGreaterThanOrEqual(100)
    // The kill can fall between a commit and its printed line, so the table may be ahead of
    // answered, but never behind.
    expect(kept!.last).toBeGreaterThanOrEqual(answered)
  })

  // Only there a process tells whether it has ended.
  it.runIf(process.platform === 'linux')('is free when its process has ended, noticed or not', async () => {
    // Once the shell has become another program, nobody takes notice of its child.
    const parent = spawn('sh', ['-c', 'sleep 60 & echo $!; exec sleep 60'])
    // The shell prints the id of its background child.
    const [pid] = await once(parent.stdout, 'data')
    // The child may only be killed once exec has replaced the shell, since a shell would collect
    // its ended child.
    await soon(() => expect(readFileSync(`/proc/${parent.pid}/comm`, 'utf8')).toBe('sleep\n'))
    process.kill(Number(pid))
    await writeFile(join(dataDir, 'database.pid'), String(pid))
    try {
      await soon(() => requireUnused(dataDir))
      // Signal 0 sends nothing and only checks that the process id exists. It still does, as the
      // ended child is not collected, so this check alone would take the folder for used.
      expect(() => process.kill(Number(pid), 0)).not.toThrow()
    } finally {
      // Once the parent is gone, its ended child can be collected too.
      parent.kill()
    }
  })
})
