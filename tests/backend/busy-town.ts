import { afterAll, beforeAll } from 'vitest'
import { type PostgresServer, startPostgres } from '../../platform/testing/postgres.ts'
import { openTown, type Town } from './town.ts'

/**
 * Open for each test file that imports it, on a PostgreSQL server: the embedded database has one connection, so nothing
 * happens there at the same time.
 */
export let town: Town

let server: PostgresServer
beforeAll(async () => {
  server = await startPostgres()
  town = await openTown({ databaseUrl: server.url })
})
afterAll(async () => {
  await town?.close()
  await server?.stop()
})

/** How many of those who tried at once had their way. */
export const won = async (attempts: Promise<unknown>[]) =>
  (await Promise.allSettled(attempts)).filter(({ status }) => status === 'fulfilled').length
