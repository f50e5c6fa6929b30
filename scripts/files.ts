import { existsSync } from 'node:fs'
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createClient } from '@supabase/supabase-js'
import { WebSocket } from 'ws'

/**
 * The stored files of a hosted project, which no backup of its database holds. `npm run files save <folder>` fetches
 * those that the folder does not have yet; `npm run files load <folder>` gives a project whose rows were loaded the files
 * that they name.
 */
const [what, folder] = process.argv.slice(3)
const { SUPABASE_URL, SUPABASE_SERVICE_ROLE_KEY } = process.env
if (!folder || (what !== 'save' && what !== 'load')) {
  stop('Say what to do: npm run files save <folder>, or npm run files load <folder>.')
}
if (!SUPABASE_URL || !SUPABASE_SERVICE_ROLE_KEY) {
  stop('Name the project in SUPABASE_URL, and its service key in SUPABASE_SERVICE_ROLE_KEY.')
}
const { storage } = createClient(SUPABASE_URL, SUPABASE_SERVICE_ROLE_KEY, {
  auth: { persistSession: false },
  realtime: { transport: WebSocket as never },
})

const PAGE = 1000
interface Stored {
  bucket: string
  name: string
  type: string
  cacheControl: string
}

const { data: buckets, error } = await storage.listBuckets()
if (error) stop(`The project does not list its files: ${error.message}`)
const files = allFiles(buckets.map(({ id }) => id))
const step = what === 'save' ? save : load
let done = 0
const failed: string[] = []
await Promise.all(Array.from({ length: 8 }, work))

console.log(`${done} files ${what === 'save' ? 'fetched' : 'stored'}.`)
if (failed.length)
  stop(`${failed.length} failed; run it again. The first of them:\n${failed.slice(0, 20).join('\n')}`)

async function work(): Promise<void> {
  for await (const file of files) {
    await step(file).catch((error) => failed.push(`${file.bucket}/${file.name}: ${error.message}`))
  }
}

async function* allFiles(buckets: string[]): AsyncGenerator<Stored> {
  for (const bucket of buckets) yield* filesIn(bucket, '')
}

async function* filesIn(bucket: string, folder: string): AsyncGenerator<Stored> {
  for (let offset = 0; ; offset += PAGE) {
    const { data, error } = await storage.from(bucket).list(folder, { limit: PAGE, offset })
    if (error) throw error
    for (const { id, name, metadata } of data) {
      const path = folder ? `${folder}/${name}` : name
      if (!id) yield* filesIn(bucket, path)
      else yield { bucket, name: path, type: metadata!.mimetype, cacheControl: metadata!.cacheControl }
    }
    if (data.length < PAGE) return
  }
}

/** One folder a bucket: the slashes of a name become a part of it. */
function placeOf({ bucket, name }: Stored): string {
  return join(folder!, bucket, encodeURIComponent(name))
}

async function save(file: Stored): Promise<void> {
  const place = placeOf(file)
  // A stored file never changes.
  if (existsSync(place)) return
  const { data, error } = await storage.from(file.bucket).download(file.name)
  if (error) throw error
  await mkdir(join(folder!, file.bucket), { recursive: true })
  await writeFile(`${place}.part`, Buffer.from(await data.arrayBuffer()))
  await rename(`${place}.part`, place)
  done++
}

async function load(file: Stored): Promise<void> {
  const bucket = storage.from(file.bucket)
  // A run that broke off has stored it. Only its first bytes tell: the row came with the backup.
  const { data: stored } = await bucket.download(file.name).asStream()
  if (stored) return stored.cancel()
  const { error } = await bucket.upload(file.name, await readFile(placeOf(file)), {
    contentType: file.type,
    cacheControl: file.cacheControl.replace('max-age=', ''),
    upsert: true,
  })
  if (error) throw error
  done++
}

function stop(sentence: string): never {
  console.error(sentence)
  process.exit(1)
}
