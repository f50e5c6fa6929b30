import { PGlite, protocol } from '@electric-sql/pglite'
import { pgcrypto } from '@electric-sql/pglite/contrib/pgcrypto'
import { uuid_ossp } from '@electric-sql/pglite/contrib/uuid_ossp'
import { claimFolder } from './folder.ts'
import { type Row, readerOf, type Session, type Sessions, type Statement, toText } from './session.ts'

const { serialize } = protocol

/** PostgreSQL inside this process. It has one session, so transactions wait for each other. */
export async function openEmbedded(dataDir: string, template?: Blob): Promise<Sessions> {
  const unusable = (error: Error) => {
    throw new Error(`The data folder "${dataDir}" cannot be used: ${error.message}`, { cause: error })
  }
  const folder = dataDir === 'memory' ? undefined : await claimFolder(dataDir).catch(unusable)
  const engine = await start(folder?.path, template).catch(async (error) => {
    await folder?.release()
    return unusable(error)
  })
  await folder?.finished()

  const session: Session = {
    async send(statements) {
      const { messages } = await engine.execProtocol(Buffer.concat(statements.flatMap(encode)))
      return rowsOf(messages)
    },
  }

  let last: Promise<unknown> = Promise.resolve()
  const inTurn = <T>(work: () => Promise<T>): Promise<T> => {
    const turn = last.then(work)
    last = turn.catch(() => {})
    return turn
  }

  return {
    use: (work) => inTurn(() => work(session)),
    requireRoom: folder?.requireRoom,
    copy: () =>
      inTurn(async () => {
        await engine.exec('checkpoint')
        return engine.dumpDataDir('gzip')
      }),
    close: () =>
      inTurn(async () => {
        await engine.close()
        await folder?.release()
      }),
  }
}

async function start(path: string | undefined, template: Blob | undefined): Promise<PGlite> {
  const engine = await PGlite.create({
    dataDir: path,
    extensions: { pgcrypto, uuid_ossp },
    // Four times the usual buffers take almost a second to make ready.
    startParams: [...PGlite.defaultStartParams, '-c', 'shared_buffers=32MB'],
    // A new log file is written whole: a small one makes a town and its copies lighter.
    initDbStartParams: ['--wal-segsize=1'],
    loadDataDir: template,
  })
  await giveOwnerItsName(engine)
  return engine
}

/**
 * On a hosted project `postgres` owns everything and is no superuser. Here it is the superuser's name at first, which
 * only another superuser may change.
 */
async function giveOwnerItsName(engine: PGlite) {
  const { rows } = await engine.query(`select 1 from pg_roles where rolname = 'supabase_admin'`)
  if (rows.length > 0) return
  await engine.exec(`
    begin;
    create role renamer superuser;
    set session authorization renamer;
    alter role postgres rename to supabase_admin;
    set session authorization supabase_admin;
    drop role renamer;
    commit`)
}

function encode({ text, values }: Statement, index: number, all: Statement[]): Uint8Array[] {
  if (!values) return [serialize.query(text)]
  const messages = [
    serialize.parse({ text }),
    serialize.bind({ values: values.map(toText) }),
    serialize.describe({ type: 'P' }),
    serialize.execute({}),
  ]
  const next = all[index + 1]
  return next?.values ? messages : [...messages, serialize.sync()]
}

type Messages = Awaited<ReturnType<PGlite['execProtocol']>>['messages']

/** The rows of the last statement that was answered. */
function rowsOf(messages: Messages): Row[] {
  let columns: { name: string; read: (text: string) => unknown }[] = []
  let rows: Row[] = []
  let complete = false
  for (const message of messages) {
    if (message.name === 'commandComplete') {
      complete = true
    } else if (complete && message.name !== 'readyForQuery') {
      columns = []
      rows = []
      complete = false
    }
    if (message.name === 'rowDescription') {
      columns = fieldsOf(message).map(({ name, dataTypeID }) => ({ name, read: readerOf(dataTypeID) }))
    } else if (message.name === 'dataRow') {
      const row: Row = {}
      const { fields } = message as unknown as { fields: (string | null)[] }
      columns.forEach(({ name, read }, i) => {
        const text = fields[i]
        row[name] = typeof text === 'string' ? read(text) : null
      })
      rows.push(row)
    }
  }
  return rows
}

const fieldsOf = (message: unknown) => (message as { fields: { name: string; dataTypeID: number }[] }).fields
