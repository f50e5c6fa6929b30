import { existsSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

/** A secret that the town makes at its first start and keeps with its data, so that what rests on it goes on working. */
export async function kept(dataDir: string, name: string, make: () => string): Promise<string> {
  if (dataDir === 'memory') return make()
  const file = join(dataDir, name)
  if (existsSync(file)) return (await readFile(file, 'utf8')).trim()
  const fresh = make()
  await mkdir(dataDir, { recursive: true })
  await writeFile(file, fresh, { mode: 0o600 })
  return fresh
}
