// PostgreSQL in a thread of its own: the town goes on while it works, and a statement that never ends can be ended.
import { parentPort, workerData } from 'node:worker_threads'
import { PGlite } from '@electric-sql/pglite'
import { pg_trgm } from '@electric-sql/pglite/contrib/pg_trgm'
import { pgcrypto } from '@electric-sql/pglite/contrib/pgcrypto'
import { uuid_ossp } from '@electric-sql/pglite/contrib/uuid_ossp'

const engine = await PGlite.create({
  dataDir: workerData,
  extensions: { pg_trgm, pgcrypto, uuid_ossp },
  // Four times the usual buffers take almost a second to make ready.
  startParams: [...PGlite.defaultStartParams, '-c', 'shared_buffers=32MB'],
  // A new log file is written whole: a small one makes a town and its copies lighter.
  initDbStartParams: ['--wal-segsize=1'],
})

// A refusal reaches its program as an exception with this status. After any other, nothing in its memory can be relied on.
const refusal = 100
const program = engine.Module
const step = program._PostgresMainLoopOnce
program._PostgresMainLoopOnce = () => {
  try {
    return step()
  } catch (error) {
    if (error?.status === refusal) throw error
    console.error('The database broke off:', error)
    process.exit(1)
  }
}

parentPort.on('message', async (asked) => {
  if (asked === 'close') {
    await engine.close()
    process.exit(0)
  }
  const pieces = []
  await engine.execProtocolRawStream(asked, { onRawData: (bytes) => pieces.push(bytes.slice()) })
  const answer = new Uint8Array(Buffer.concat(pieces))
  parentPort.postMessage(answer, [answer.buffer])
})
parentPort.postMessage('ready')
