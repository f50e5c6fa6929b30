import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, rename, rm, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Database } from '../ground.ts'

const folder = join(import.meta.dirname, '../../node_modules/.cache/town')

/**
 * Where a finished copy of the empty database lies, or will lie, for this state of the project's SQL. Towns in memory
 * start from it in a fraction of the time that making a database takes.
 */
export async function templateFor(project: string): Promise<string> {
  const migrations = join(project, 'migrations')
  const names = existsSync(migrations) ? (await readdir(migrations)).sort() : []
  const sources = [
    join(import.meta.dirname, '../../node_modules/@electric-sql/pglite/package.json'),
    join(import.meta.dirname, '../bootstrap.sql'),
    join(import.meta.dirname, 'embedded.ts'),
    join(import.meta.dirname, '../migrations.ts'),
    join(import.meta.dirname, 'engine.mjs'),
    ...names.map((name) => join(migrations, name)),
  ]
  const hash = createHash('sha256').update(names.join('\n'))
  for (const source of sources) hash.update(await readFile(source))
  return join(folder, hash.digest('hex').slice(0, 24))
}

/** Keeps a copy for the next town; those of an hour ago belong to SQL that has changed since. */
export async function keepTemplate(template: string, database: Database): Promise<void> {
  const fresh = `${template}.${process.pid}`
  await mkdir(folder, { recursive: true })
  for (const name of await readdir(folder)) {
    const made = await stat(join(folder, name)).catch(() => undefined)
    if (name === basename(template) || !made || Date.now() - made.mtimeMs < 3600 * 1000) continue
    await rm(join(folder, name), { recursive: true, force: true })
  }
  await database.copyTo?.(fresh)
  // Somebody else may have been faster.
  await rename(fresh, template).catch(() => rm(fresh, { recursive: true, force: true }))
}
