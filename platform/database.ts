import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { openEmbedded } from './database/embedded.ts'
import { openServer } from './database/server.ts'
import type { Session, Statement, Use } from './database/session.ts'
import { templateFor } from './database/template.ts'
import type { Caller, CallerOptions, Database, Query } from './ground.ts'

interface DatabaseOptions {
  /** Folder of the kept data, or `memory` to keep nothing. */
  dataDir: string
  /** Address of a PostgreSQL to use in place of the embedded one. */
  databaseUrl?: string
  /** Folder of a copy to start from, for an embedded database in memory. */
  template?: string
}

/** Opens the database and makes sure that it has what the hosted services bring along. */
export async function openDatabase({ dataDir, databaseUrl, template }: DatabaseOptions): Promise<Database> {
  const empty = dataDir === 'memory' && !databaseUrl && !template ? await templateFor() : undefined
  const sessions = databaseUrl
    ? await openServer(databaseUrl)
    : await openEmbedded(dataDir, template ?? empty?.copy)
  const listeners = new Set<() => void>()

  /** The opening travels with the first statement: one way less to the database. */
  async function transaction<T>(
    opening: Statement[],
    run: (query: Query) => Promise<T>,
    { readOnly = false, patient, timeLimit }: Use & { readOnly?: boolean } = {},
  ) {
    if (!readOnly) sessions.requireRoom?.()
    const { result, wrote } = await sessions.use(
      async (session) => {
        let waiting = opening
        const query = async (text: string, values?: unknown[]) => {
          const statements = [...waiting, { text, values }]
          waiting = []
          return (await session.send(statements)).at(-1) ?? []
        }
        try {
          const result = await run(query as Query)
          return { result, wrote: waiting.length === 0 && (await commit(session, readOnly)) }
        } catch (error) {
          if (waiting.length === 0) await session.send([{ text: 'rollback' }]).catch(() => session.abandon())
          throw error
        }
      },
      { patient, timeLimit },
    )
    if (wrote) for (const listener of listeners) listener()
    return result
  }

  const database: Database = {
    asService: (run, options) => transaction([{ text: 'begin' }], run, options),
    asCaller(caller, run, options = {}) {
      // As on the hosted service; the embedded database is slower, so visitors get more time there.
      const timeLimit = caller.role === 'anon' && sessions.endsStatements ? 3000 : 8000
      const opening = openingFor(caller, options, sessions.endsStatements ? timeLimit : 0)
      return transaction(opening, run, { ...options, timeLimit })
    },
    onCommit: (listener) => void listeners.add(listener),
    copyTo: sessions.copyTo,
    close: () => sessions.close(),
  }

  try {
    await bootstrap(database)
    await empty?.keep(database)
  } catch (error) {
    await database.close()
    throw error
  }
  return database
}

/** Tells whether something was written. Fails when a statement had failed, even if nobody heard of it. */
async function commit(session: Session, readOnly: boolean) {
  if (readOnly) {
    await session.leave()
    return false
  }
  const [told] = await session.send([
    { text: 'select pg_current_xact_id_if_assigned() is not null as wrote', values: [] },
    { text: 'commit', values: [] },
  ])
  return told?.[0]?.wrote === true
}

const callerSettings = `select
  set_config('search_path', quote_ident($1) || ', public, extensions', true),
  set_config('request.jwt.claims', $2, true),
  set_config('request.method', $3, true),
  set_config('request.path', $4, true),
  set_config('request.headers', $5, true),
  set_config('statement_timeout', $6, true),
  set_config('role', $7, true)`

function openingFor(
  { role, claims }: Caller,
  { readOnly, schema = 'public', request }: CallerOptions,
  timeLimit: number,
): Statement[] {
  return [
    { text: readOnly ? 'begin read only' : 'begin', values: [] },
    {
      text: callerSettings,
      values: [
        schema,
        JSON.stringify(claims),
        request?.method ?? '',
        request?.path ?? '',
        JSON.stringify(request?.headers ?? {}),
        timeLimit,
        role,
      ],
    },
  ]
}

async function bootstrap(database: Database) {
  const script = await readFile(new URL('./bootstrap.sql', import.meta.url), 'utf8')
  const mark = `bootstrap ${createHash('sha256').update(script).digest('hex').slice(0, 16)}`
  await database.asService(async (query) => {
    const [found] = await query(`select obj_description(to_regnamespace('auth'), 'pg_namespace') as mark`)
    if (found?.mark === mark) return
    await query(script)
    await query(`comment on schema auth is '${mark}'`)
  })
}
