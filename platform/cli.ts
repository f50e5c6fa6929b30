/*
 * Starts the town from the command line, with settings from the environment and the arguments dev
 * and --fresh. With --fresh the old data are set aside before the town opens them; then its
 * addresses are printed and the signal handlers put in place. A failure on the way is printed and
 * ends the process with code 1.
 */
import { resolve } from 'node:path'
import { startTown, type Town } from './index.ts'
import { MigrationError, startAfresh } from './migrations.ts'
import { buildSite } from './site.ts'

const { PORT, BACKEND_PORT, DATA_DIR, DEMO, DATABASE_URL } = process.env
/**
 * Unset or empty means .local in the working directory. The word memory is passed on as it is,
 * since resolving it would make it a folder.
 */
const dataDir = !DATA_DIR ? resolve('.local') : DATA_DIR === 'memory' ? 'memory' : resolve(DATA_DIR)
const dev = process.argv.includes('dev')

try {
  const fresh = process.argv.includes('--fresh')
  if (fresh && DATABASE_URL) {
    throw new Error(
      '--fresh leaves a PostgreSQL server as it is. ' +
        'Start afresh with an empty database in DATABASE_URL and an empty folder in DATA_DIR.',
    )
  }
  if (fresh && dataDir !== 'memory') {
    const aside = await startAfresh(dataDir)
    if (aside) console.log(`The old data are kept in ${aside}.`)
  }
  const town = await startTown({
    port: portOf(PORT, 3000),
    backendPort: portOf(BACKEND_PORT, 54321),
    dataDir,
    databaseUrl: DATABASE_URL,
    demo: DEMO !== '0',
    site: dev ? 'sources' : await buildSite(),
  })
  await greet(town)
  stopCleanly(town)
} catch (error) {
  // Plain errors and failed migrations show their message alone; others, such as a TypeError, are
  // printed whole with their stack.
  const expected = error instanceof MigrationError || (error as Error).name === 'Error'
  console.error(expected ? (error as Error).message : error)
  process.exit(1)
}

function portOf(text: string | undefined, usual: number) {
  // Unset and empty both take the usual port. abc becomes NaN and 70000 is out of range, so both
  // are refused.
  const port = Number(text || usual)
  if (Number.isInteger(port) && port >= 0 && port < 65536) return port
  throw new Error(`"${text}" is no port: choose a number from 1 to 65535.`)
}

async function greet(town: Town) {
  const accounts = await town.sql<{ email: string }>(
    `select email from auth.users where email like '%@arkelo.example' and split_part(email, '@', 1) = any ($1)
     order by email`,
    [['member', 'moderator', 'owner']],
  )
  const signIn = accounts.map(({ email }) => `    ${email}`).join('\n')
  // Without such accounts signIn is an empty string, which the filter below drops.
  const lines = [
    `The town is open:    ${town.siteUrl}`,
    signIn && `Sign in as any of these:\n${signIn}`,
    `Sign-in e-mails and the digits of the authenticator apps are at  ${town.backendUrl}/outbox`,
    `Ctrl+C closes the town. ${dataDir === 'memory' ? 'It keeps nothing.' : `Its data stay in ${dataDir}.`}`,
  ]
  console.log(`\n${lines.filter(Boolean).join('\n\n')}\n`)
}

/** Everything that was answered is on the disk already; this lets requests under way end. */
function stopCleanly(town: Town) {
  // A second Ctrl+C during closing is ignored, so close is called once.
  let stopping = false
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.on(signal, async () => {
      if (stopping) return
      stopping = true
      await town.close()
      process.exit(0)
    })
  }
}
