import { readdir, readFile } from 'node:fs/promises'
import { extname, join, sep } from 'node:path'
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
 * Puts `demo/<bucket>/…/<member id>/…` into storage, once, as if each member had uploaded the files of their folder.
 * A start that was cut short is made up for by the next. Files of a feature that was taken out stay where they are.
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
    const buckets = await query<{ id: string }>('select id from storage.buckets')
    return { files: new Set(files.map(({ path }) => path)), buckets: buckets.map(({ id }) => id) }
  })
  if (!stored) return

  const folder = join(ground.settings.project, 'demo')
  // A photo's smaller one comes before it, and has the longer name.
  const files = (await readdir(folder, { recursive: true })).sort((a, b) => b.length - a.length)
  for (const file of files) {
    const [, bucket, path, member] =
      /^([^/]+)\/((?:[a-z]+\/)?([0-9a-f-]{36})\/.+\..+)$/.exec(file.replaceAll(sep, '/')) ?? []
    if (!bucket || !stored.buckets.includes(bucket) || stored.files.has(`${bucket}/${path}`)) continue
    const type = types[extname(file)]
    if (!type) throw new Error(`${join(folder, file)} is of no type that the demo town knows.`)
    await storeFile(ground, bucket, path!, await readFile(join(folder, file)), type, member!)
  }
  await database.asService((query) =>
    query(
      `insert into supabase_migrations.schema_migrations (version, name, checksum) values ('seed-files', 'demo', '')`,
    ),
  )
}
