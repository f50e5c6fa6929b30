import { createHash } from 'node:crypto'
import { readdir, readFile, rename, writeFile } from 'node:fs/promises'
import { basename, join, relative } from 'node:path'
import { requireUnused } from './database/folder.ts'
import type { Database, Query } from './ground.ts'

/** What stands in the way of the project's SQL, in words for whoever starts the site. */
export class MigrationError extends Error {}

/**
 * Brings the database up to date with `migrations/` of the project: each file once, in order, whole or not at all.
 * With `seed` also the demo town, once: `seed.sql`, then the part of each feature in `seeds/`. Gives the names of the files
 * that ran.
 */
export async function applyMigrations(database: Database, project: string, { seed = false } = {}) {
  const files = await migrationFiles(join(project, 'migrations'))
  const known = await database.asService(appliedSoFar)
  for (const { path, version, checksum } of files) {
    if (known.has(version) && known.get(version) !== checksum) throw changed(path, database)
  }

  const waiting = files.filter(({ version }) => !known.has(version))
  if (seed) waiting.push(...(await seedFiles(project)).filter(({ version }) => !known.has(version)))
  for (const file of waiting) await apply(database, file)
  return waiting.map(({ path }) => relative(project, path))
}

/** The migrations that a live town has, by name, with what each of them did there. */
const RELEASED = 'released.json'

/** Writes down that a live town has all migrations of the project. Gives their number. */
export async function release(project: string): Promise<number> {
  const files = await migrationFiles(join(project, 'migrations'))
  const released = Object.fromEntries(files.map(({ path, checksum }) => [basename(path), checksum]))
  await writeFile(join(project, RELEASED), `${JSON.stringify(released, null, 2)}\n`)
  return files.length
}

/**
 * What a live town would never get, for the hosted service knows the migrations that it has by their numbers alone, and
 * takes only those that come after them; and what could hold it up. Whoever reads a table for long, as a backup does,
 * keeps a change of it waiting, and everybody else waits behind that.
 */
export async function unfitForTown(project: string): Promise<string[]> {
  const released: Record<string, string> = JSON.parse(await readFile(join(project, RELEASED), 'utf8'))
  const last = Object.keys(released).sort().at(-1)
  if (!last) return []
  const files = await migrationFiles(join(project, 'migrations'))
  const now = new Map(files.map(({ path, checksum }) => [basename(path), checksum]))
  const added = files.filter(({ path }) => !released[basename(path)])
  return [
    ...Object.entries(released)
      .filter(([name, checksum]) => now.get(name) !== checksum)
      .map(([name]) => `${name} is released: put the change into a new file.`),
    ...added
      .filter(({ path }) => basename(path) < last)
      .map(({ path }) => `${basename(path)} is new: give it a number after ${last}.`),
    ...added
      .filter(({ text }) => !/^set lock_timeout\b/i.test(withoutComments(text)))
      .map(({ path }) => `${basename(path)} is new: begin it with "set lock_timeout = '2s';".`),
  ]
}

/** Puts the kept data aside, so that the next start begins with an empty database. Gives the new name. */
export async function startAfresh(dataDir: string): Promise<string | undefined> {
  await requireUnused(dataDir).catch((error: Error) => {
    throw new Error(`The data folder "${dataDir}" cannot be put aside: ${error.message}`, { cause: error })
  })
  const stamp = new Date().toISOString().slice(0, 19).replace(/\D/g, '')
  const aside = `${dataDir.replace(/[\\/]+$/, '')}-${stamp}`
  try {
    await rename(dataDir, aside)
    return aside
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}

interface SqlFile {
  path: string
  /** The digits that the name begins with. */
  version: string
  text: string
  checksum: string
}

/** The names of the SQL files in a folder, in order; none when there is no such folder. */
async function sqlIn(folder: string): Promise<string[]> {
  const names = await readdir(folder).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return []
    throw error
  })
  return names.filter((name) => name.endsWith('.sql')).sort()
}

async function migrationFiles(folder: string): Promise<SqlFile[]> {
  const files: SqlFile[] = []
  for (const name of await sqlIn(folder)) {
    const file = await readSql(join(folder, name), /^\d+/.exec(name)?.[0] ?? name)
    const twin = files.find(({ version }) => version === file.version)
    if (twin) throw new MigrationError(`${here(twin.path)} and ${here(file.path)} have the same number.`)
    files.push(file)
  }
  return files
}

async function seedFiles(project: string): Promise<SqlFile[]> {
  const town = (await sqlIn(project)).filter((name) => name === 'seed.sql')
  const features = await sqlIn(join(project, 'seeds'))
  return Promise.all([
    ...town.map((name) => readSql(join(project, name), 'seed')),
    ...features.map((name) => readSql(join(project, 'seeds', name), `seed ${name}`)),
  ])
}

async function readSql(path: string, version: string): Promise<SqlFile> {
  const text = await readFile(path, 'utf8')
  return { path, version, text, checksum: createHash('sha256').update(withoutComments(text)).digest('hex') }
}

/** A migration is what it does: comments, blank lines and how its lines are set in may change at any time. */
const withoutComments = (text: string) =>
  text
    .match(/\be'(?:[^'\\]|\\.|'')*'|'[^']*'|"[^"]*"|--[^\n]*|\/\*.*?\*\/|[\w$]+|\S/gis)
    ?.filter((piece) => !/^(--|\/\*)/.test(piece))
    .join(' ') ?? ''

async function appliedSoFar(query: Query) {
  await query(`
    create schema if not exists supabase_migrations;
    create table if not exists supabase_migrations.schema_migrations (
      version    text primary key,
      name       text not null,
      checksum   text not null,
      applied_at timestamptz not null default now()
    )`)
  const rows = await query<{ version: string; checksum: string }>(
    'select version, checksum from supabase_migrations.schema_migrations',
  )
  return new Map(rows.map(({ version, checksum }) => [version, checksum]))
}

async function apply(database: Database, file: SqlFile) {
  const text = withoutBuiltIn(file.text)
  refuseForEveryRow(text, file.path)
  try {
    await database.asService(async (query) => {
      await asOwner(query)
      await query(text)
      // Settings that a dump leaves behind would otherwise hold for every later request.
      await query('reset role; reset all')
      await query(
        'insert into supabase_migrations.schema_migrations (version, name, checksum) values ($1, $2, $3)',
        [file.version, relative(join(file.path, '..'), file.path), file.checksum],
      )
    })
  } catch (error) {
    throw await failed(database, file.path, text, error as SqlError)
  }
}

/** The project's SQL runs as the role that owns a hosted project, which is no superuser. */
export const asOwner = (query: Query) =>
  query('set local role postgres; set local search_path = public, extensions')

/**
 * Timed jobs, requests and secrets come with the database here, and nothing rests on the other extensions that dumps of
 * a hosted project begin with. Blanks keep the line numbers.
 */
export const withoutBuiltIn = (text: string) =>
  text.replace(
    /^[ \t]*create\s+extension\s+(if\s+not\s+exists\s+)?"?(pg_cron|pg_net|supabase_vault|pg_graphql|pg_stat_statements|pgjwt|pgsodium)\b[^;]*;/gim,
    (statement) => statement.replace(/\S/g, ' '),
  )

/**
 * Sessions of the hosted service refuse to change every row of a table unless the statement says so, in the functions that
 * a member calls too. Here it is refused before it gets there: `where true` says so.
 */
export function refuseForEveryRow(script: string, path: string) {
  for (const { start, text } of statementsOf(script)) {
    if (!/^create\s+(or\s+replace\s+)?(function|procedure)\b/i.test(text)) continue
    const found = changeOfEveryRow(text)
    if (!found) continue
    const line = script.slice(0, start + found.index).split('\n').length
    throw new MigrationError(
      `${here(path)}, line ${line}: ${found.verb} requires a WHERE clause\n  Hint: "where true" means every row.`,
    )
  }
}

/** Reads from the innermost brackets outwards: what stands in them is a statement of its own. */
function changeOfEveryRow(code: string) {
  const blank = (text: string) => text.replace(/\S/g, ' ')
  let rest = code.replace(/--[^\n]*|\/\*.*?\*\/|'[^']*'/gs, blank)
  for (;;) {
    const inner = /\([^()]*\)/.exec(rest)
    const from = inner?.index ?? 0
    const change =
      /\b(delete(?=\s+from\b)|(?<!\b(?:for|key)\s+)update(?!\s+set\b))\b(?!((?!\bloop\b)[^;])*\bwhere\b)/i.exec(
        inner?.[0] ?? rest,
      )
    if (change) return { index: from + change.index, verb: change[1]!.toUpperCase() }
    if (!inner) return undefined
    rest = rest.slice(0, from) + blank(inner[0]) + rest.slice(from + inner[0].length)
  }
}

interface SqlError extends Error {
  /** Counted in characters, from 1. */
  position?: string
  detail?: string
  hint?: string
  where?: string
}

async function failed(database: Database, path: string, text: string, error: SqlError) {
  const before = error.position
    ? [...text].slice(0, Number(error.position) - 1).join('')
    : text.slice(0, await startOfFailure(database, text))
  const line = before.split('\n').length
  const lines = [
    `${here(path)}, line ${line}: ${error.message}`,
    `  ${line} | ${text.split('\n')[line - 1]?.trim()}`,
    error.detail && `  ${error.detail}`,
    error.hint && `  Hint: ${error.hint}`,
    error.where && `  ${error.where}`,
    'Nothing of this file was applied; the data are as they were.',
  ]
  return new MigrationError(lines.filter(Boolean).join('\n'), { cause: error })
}

/** The database does not always say where it stopped, so the statements run once more, one by one, and are undone. */
async function startOfFailure(database: Database, text: string) {
  let start = 0
  await database
    .asService(async (query) => {
      await asOwner(query)
      for (const statement of statementsOf(text)) {
        start = statement.start
        await query(statement.text)
      }
      throw new Error('undo')
    })
    .catch(() => {})
  return start
}

/** Cuts a script at its semicolons, leaving those in texts, names, comments and function bodies alone. */
export function statementsOf(script: string): { start: number; text: string }[] {
  const token =
    /\s+|--[^\n]*|\/\*.*?\*\/|\be'(?:[^'\\]|\\.|'')*'|'[^']*'|"[^"]*"|\$(\w*)\$.*?\$\1\$|\bbegin\s+atomic\b.*?\bend\s*(?=;)|[\w$]+|./gisy
  const statements: { start: number; text: string }[] = []
  let start = -1
  for (const match of script.matchAll(token)) {
    const [piece] = match
    if (start < 0 && /^(\s|--|\/\*)/.test(piece)) continue
    if (start < 0) start = match.index
    if (piece !== ';') continue
    statements.push({ start, text: script.slice(start, match.index) })
    start = -1
  }
  if (start >= 0) statements.push({ start, text: script.slice(start) })
  return statements
}

const changed = (path: string, { copyTo }: Database) =>
  new MigrationError(
    `${here(path)} was applied to this database and has changed since. ${
      copyTo
        ? 'Start afresh with: npm start -- --fresh (the old data are kept beside the new).'
        : 'Start afresh with an empty database in DATABASE_URL and an empty folder in DATA_DIR.'
    }`,
  )

const here = (path: string) => relative(process.cwd(), path) || path
