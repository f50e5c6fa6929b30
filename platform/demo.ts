import { existsSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import type { Ground } from './ground.ts'
import { storeFile } from './storage/service.ts'

const types: Record<string, string> = {
  '.jpg': 'image/jpeg',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mp3': 'audio/mpeg',
  '.pdf': 'application/pdf',
}

/**
 * Puts `demo/<bucket>/<member id>/<name>` into storage, once, as if each member had uploaded the files of their folder.
 * A start that was cut short is made up for by the next.
 */
export async function storeDemoFiles(ground: Ground): Promise<void> {
  const { database } = ground
  const stored = await database.asService(async (query) => {
    const [complete] = await query(
      `select from supabase_migrations.schema_migrations where version = 'seed-files'`,
    )
    if (complete) return undefined
    const files = await query<{ path: string }>(
      `select bucket_id || '/' || name as path from storage.objects`,
    )
    return new Set(files.map(({ path }) => path))
  })
  if (!stored) return

  for (const [bucket, folder] of await foldersIn(join(ground.settings.project, 'demo'))) {
    for (const [member, files] of await foldersIn(folder)) {
      for (const name of await readdir(files)) {
        const type = types[extname(name)]
        if (!type) throw new Error(`${join(files, name)} is of no type that the demo town knows.`)
        if (stored.has(`${bucket}/${member}/${name}`)) continue
        await storeFile(ground, bucket, `${member}/${name}`, await readFile(join(files, name)), type, member)
      }
    }
  }
  await database.asService((query) =>
    query(
      `insert into supabase_migrations.schema_migrations (version, name, checksum) values ('seed-files', 'demo', '')`,
    ),
  )
}

async function foldersIn(folder: string): Promise<[name: string, path: string][]> {
  if (!existsSync(folder)) return []
  const entries = await readdir(folder, { withFileTypes: true })
  return entries
    .filter((entry) => entry.isDirectory())
    .map(({ name }): [string, string] => [name, join(folder, name)])
}
