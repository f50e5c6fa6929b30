import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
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
    ...names.map((name) => join(migrations, name)),
  ]
  const hash = createHash('sha256').update(names.join('\n'))
  for (const source of sources) hash.update(await readFile(source))
  return join(folder, `${hash.digest('hex').slice(0, 24)}.tar.gz`)
}

export async function readTemplate(file: string): Promise<Blob | undefined> {
  if (!existsSync(file)) return undefined
  return new Blob([await readFile(file)], { type: 'application/gzip' })
}

/** Keeps a copy for the next town; those of an hour ago belong to SQL that has changed since. */
export async function keepTemplate(file: string, database: Database): Promise<void> {
  const copy = await database.copy?.()
  if (!copy) return
  await mkdir(folder, { recursive: true })
  for (const name of await readdir(folder)) {
    const made = await stat(join(folder, name)).catch(() => undefined)
    if (made && Date.now() - made.mtimeMs > 3600 * 1000) await rm(join(folder, name), { force: true })
  }
  await writeFile(`${file}.${process.pid}`, Buffer.from(await copy.arrayBuffer()))
  await rename(`${file}.${process.pid}`, file)
}
