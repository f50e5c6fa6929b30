import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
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
    ...names.map((name) => join(migrations, name)),
  ]
  const hash = createHash('sha256').update(names.join('\n'))
  for (const source of sources) hash.update(await readFile(source))
  return join(folder, `${hash.digest('hex').slice(0, 24)}.tar`)
}

export const readTemplate = async (file: string) =>
  existsSync(file) ? new Blob([await readFile(file)]) : undefined

/** Keeps a copy for the next town, and removes those that nobody has made for a day. */
export async function keepTemplate(file: string, database: Database): Promise<void> {
  const copy = await database.copy?.()
  if (!copy) return
  await mkdir(dirname(file), { recursive: true })
  for (const name of await readdir(folder)) {
    const old = await stat(join(folder, name)).catch(() => undefined)
    if (old && Date.now() - old.mtimeMs > 24 * 3600 * 1000) await rm(join(folder, name), { force: true })
  }
  await writeFile(`${file}.${process.pid}`, Buffer.from(await copy.arrayBuffer()))
  await rename(`${file}.${process.pid}`, file)
}
