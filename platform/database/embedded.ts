import { cpSync } from 'node:fs'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { protocol } from '@electric-sql/pglite'
import { letGo, passingFolder } from '../passing.ts'
import { claimFolder } from './folder.ts'
import { type Row, readerOf, type Session, type Sessions, type Statement, toText } from './session.ts'
import { takeTurns } from './turns.ts'

const { serialize } = protocol

/**
 * PostgreSQL without a server. It has one session, so transactions wait for each other. When it breaks off, or has to be
 * stopped, it starts again from its folder with all that was committed.
 */
export async function openEmbedded(dataDir: string, template?: string): Promise<Sessions> {
  const unusable = (error: Error) => {
    throw new Error(`The data folder "${dataDir}" cannot be used: ${error.message}`, { cause: error })
  }
  const folder =
    dataDir === 'memory' ? claimPassingFolder(template) : await claimFolder(dataDir).catch(unusable)
  const inTurn = takeTurns()

  let engine: Engine | undefined
  async function running(): Promise<Engine> {
    if (!engine?.alive()) engine = await startEngine(folder.path)
    return engine
  }

  // The end of a transaction that has only read travels with the next question: each way to the engine takes its time.
  let unsaid: Statement[] = []
  const sessionOf = (engine: Engine, timeLimit?: number): Session => ({
    async send(statements) {
      const all = [...unsaid, ...statements]
      const skipped = unsaid.length
      unsaid = []
      const answer = await engine.ask(Buffer.concat(all.flatMap(encode)), timeLimit)
      return resultsOf(answer).slice(skipped)
    },
    async leave() {
      unsaid = [{ text: 'commit', values: [] }]
    },
    abandon: () => void engine.stop(),
  })

  try {
    await giveOwnerItsName(sessionOf(await running()))
    await folder.finished()
  } catch (error) {
    await engine?.stop()
    await folder.release()
    return unusable(error as Error)
  }

  return {
    use: (work, { patient, timeLimit } = {}) =>
      inTurn(async () => work(sessionOf(await running(), timeLimit)), patient),
    requireRoom: folder.requireRoom,
    copyTo: (path) =>
      inTurn(async () => {
        await sessionOf(await running()).send([{ text: 'checkpoint' }])
        cpSync(folder.path, path, { recursive: true })
      }),
    close: () =>
      inTurn(async () => {
        // What goes with the town needs no order.
        await (dataDir === 'memory' ? engine?.stop() : engine?.close())
        await folder.release()
      }),
  }
}

/** For a town in memory. */
function claimPassingFolder(template?: string) {
  const path = passingFolder()
  if (template) cpSync(template, path, { recursive: true })
  return { path, requireRoom: undefined, async finished() {}, release: async () => letGo(path) }
}

type Engine = Awaited<ReturnType<typeof startEngine>>

async function startEngine(path: string) {
  const thread = new Worker(join(import.meta.dirname, 'engine.mjs'), {
    workerData: path,
    // Plain JavaScript: what this process was started with is of no use there.
    execArgv: [],
    // Enough for PostgreSQL's own guard to refuse what is nested too deeply, or calls itself for ever.
    resourceLimits: { stackSizeMb: 32 },
  })
  let alive = true
  let reason = failure('XX000', 'The database broke off and starts again')
  let waiting: { hear(answer: Uint8Array): void; fail(error: Error): void } | undefined
  const answer = () =>
    new Promise<Uint8Array>((hear, fail) => {
      waiting = { hear, fail }
    })

  thread.on('message', (message) => waiting?.hear(message))
  thread.once('error', (error) => {
    reason = Object.assign(error, { code: 'XX000' })
  })
  const ended = new Promise<void>((done) =>
    thread.once('exit', () => {
      alive = false
      waiting?.fail(reason)
      done()
    }),
  )
  await answer()
  // An idle database keeps no program from ending.
  thread.unref()

  async function stop(why = reason) {
    alive = false
    reason = why
    await thread.terminate()
  }

  return {
    alive: () => alive,
    async ask(bytes: Uint8Array, timeLimit?: number): Promise<Uint8Array> {
      if (!alive) throw reason
      let patience: NodeJS.Timeout | undefined
      let lastMoment: NodeJS.Immediate | undefined
      if (timeLimit) {
        patience = setTimeout(() => {
          // An answer that came while this thread was busy is heard first.
          lastMoment = setImmediate(() =>
            stop(failure('57014', 'canceling statement due to statement timeout')),
          )
        }, timeLimit)
      }
      thread.ref()
      thread.postMessage(bytes)
      try {
        return await answer()
      } finally {
        clearTimeout(patience)
        clearImmediate(lastMoment)
        thread.unref()
      }
    },
    stop,
    async close() {
      if (!alive) return
      thread.ref()
      thread.postMessage('close')
      await ended
    },
  }
}

const failure = (code: string, message: string) => Object.assign(new Error(message), { code })

/**
 * On a hosted project `postgres` owns everything and is no superuser. Here it is the superuser's name at first, which
 * only another superuser may change.
 */
async function giveOwnerItsName({ send }: Session) {
  const [found] = await send([{ text: `select 1 from pg_roles where rolname = 'supabase_admin'` }])
  if (found!.length > 0) return
  const text = `
    begin;
    create role renamer superuser;
    set session authorization renamer;
    alter role postgres rename to supabase_admin;
    set session authorization supabase_admin;
    drop role renamer;
    commit`
  await send([{ text }])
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

/** The rows of each statement; throws the first refusal. */
function resultsOf(answer: Uint8Array): Row[][] {
  const messages: { name: string }[] = []
  new protocol.Parser().parse(answer, (message) => messages.push(message))
  const refusal = messages.find((message) => message instanceof protocol.messages.DatabaseError)
  if (refusal) throw refusal

  const results: Row[][] = []
  let columns: { name: string; read: (text: string) => unknown }[] = []
  let rows: Row[] = []
  for (const message of messages) {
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
    } else if (message.name === 'commandComplete') {
      results.push(rows)
      rows = []
    }
  }
  return results
}

const fieldsOf = (message: unknown) => (message as { fields: { name: string; dataTypeID: number }[] }).fields
