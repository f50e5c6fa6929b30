import pg from 'pg'
import { type Row, readerOf, type Session, type Sessions, toText } from './session.ts'

/** Whatever the database has not said itself is a fault of the line to it. */
function away(error: Error): never {
  if (error instanceof pg.DatabaseError) throw error
  const sentence = 'Database connection error. Retrying the connection.'
  throw Object.assign(new Error(sentence, { cause: error }), { code: '08006' })
}

/** A PostgreSQL server, spoken to over a pool of connections. */
export async function openServer(url: string): Promise<Sessions> {
  const pool = new pg.Pool({ connectionString: url, max: 10 })
  // A connection that breaks while idle is replaced at the next request.
  pool.on('error', () => {})
  await pool.query('select 1').catch(async (error: Error) => {
    await pool.end()
    throw new Error(`The database that DATABASE_URL names cannot be reached: ${error.message}`, {
      cause: error,
    })
  })

  const sessionOf = (client: pg.PoolClient, abandon: () => void): Session => ({
    abandon,
    async send(statements) {
      const results: Row[][] = []
      for (const { text, values } of statements) {
        const query = { text, values: values?.map(toText), types: { getTypeParser: readerOf } }
        const result = await client.query(query as pg.QueryConfig).catch(away)
        // Several statements in one text give a list of results.
        results.push(...[result].flat().map(({ rows }) => rows))
      }
      return results
    },
    leave: async () => void (await client.query('commit').catch(away)),
  })

  return {
    endsStatements: true,
    async use(work) {
      const client = await pool.connect().catch(away)
      let broken = false
      const breaks = () => {
        broken = true
      }
      client.on('error', breaks)
      try {
        return await work(sessionOf(client, breaks))
      } finally {
        client.off('error', breaks)
        client.release(broken)
      }
    },
    close: () => pool.end(),
  }
}
