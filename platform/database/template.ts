import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, rename, rm, stat, utimes } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Database } from '../ground.ts'

const folder = join(import.meta.dirname, '../../node_modules/.cache/town')

interface Template {
  /** Folder of a finished database, if there is one. */
  copy?: string
  /** Keeps a copy of this database for the next, unless there is one. */
  keep(database: Database): Promise<void>
}

/**
 * The database without any data, as it is before the first migration of a project or after the last. What is kept in
 * memory starts from it in a fraction of the time that making a database takes.
 */
export async function templateFor(project?: string): Promise<Template> {
  const copy = await copyOf(project)
  if (existsSync(copy)) {
    // Still in use.
    await utimes(copy, new Date(), new Date())
    return { copy, async keep() {} }
  }
  return {
    async keep(database) {
      // Somebody may have saved a migration while the others ran.
      if ((await copyOf(project)) === copy) await keep(copy, database)
    },
  }
}

/** Where the copy lies that belongs to the files as they are now. */
async function copyOf(project?: string): Promise<string> {
  const sources = ['../../node_modules/@electric-sql/pglite/package.json', '../bootstrap.sql']
  sources.push('embedded.ts', 'engine.mjs')
  const paths = sources.map((name) => join(import.meta.dirname, name))
  if (project) paths.push(join(import.meta.dirname, '../migrations.ts'), ...(await migrationsOf(project)))

  const hash = createHash('sha256').update(paths.map((path) => basename(path)).join('\n'))
  for (const path of paths) hash.update(await readFile(path))
  return join(folder, hash.digest('hex').slice(0, 24))
}

async function migrationsOf(project: string): Promise<string[]> {
  const migrations = join(project, 'migrations')
  const names = existsSync(migrations) ? await readdir(migrations) : []
  return names.sort().map((name) => join(migrations, name))
}

/** Copies that nobody has used for an hour belong to SQL that has changed since. */
async function keep(copy: string, database: Database) {
  const fresh = `${copy}.${process.pid}`
  await mkdir(folder, { recursive: true })
  for (const name of await readdir(folder)) {
    const used = await stat(join(folder, name)).catch(() => undefined)
    if (!used || Date.now() - used.mtimeMs < 3600 * 1000) continue
    await rm(join(folder, name), { recursive: true, force: true })
  }
  await database.copyTo?.(fresh)
  // Somebody else may have been faster.
  await rename(fresh, copy).catch(() => rm(fresh, { recursive: true, force: true }))
}
