/*
 * Takes a backup of stored files and brings it back into the same town, with the restore scripts
 * run on the database in between. The two tests run in order: the second needs the two members
 * whom the first leaves behind, and deletes them halfway.
 */
import { execFile } from 'node:child_process'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type DatabaseTown, openTown } from '../support/database.ts'

let town: DatabaseTown
let folder: string
beforeAll(async () => {
  town = await openTown()
  folder = await mkdtemp(join(tmpdir(), 'backup-'))
})
afterAll(async () => {
  await town.close()
  await rm(folder, { recursive: true })
})

/**
 * Runs the real command in a process of its own, which learns about the town from its environment.
 * Both directions use the same folder, so `load` stores what `save` has fetched.
 */
const files = async (what: 'save' | 'load') =>
  promisify(execFile)('node', ['scripts/run.mjs', 'files', what, folder], {
    env: { ...process.env, SUPABASE_URL: town.backendUrl, SUPABASE_SERVICE_ROLE_KEY: town.serviceKey },
  })

/** What is run beside the rows of a backup, in one transaction. */
const restore = (...names: string[]) =>
  town.ground.database.asService(async (query) => {
    // An error in a later script also undoes the earlier ones.
    for (const name of names) await query(await readFile(`supabase/restore/${name}.sql`, 'utf8'))
  })

test('photos and chat files follow the rows of a backup', async () => {
  const [ada, bola] = [await town.member(), await town.member()]
  const [adas, bolas] = [await town.as(ada), await town.as(bola)]
  const { data: chat } = await adas.rpc('tav_chat_direct_action', { action: 'request', peer: bola.id })
  await bolas.rpc('tav_chat_direct_action', { action: 'accept', thread: chat })
  const place = await adas.rpc('tav_chat_upload', { s: 'direct', t: chat, n: 'a.txt', m: 'text/plain', z: 5 })
  const { path, id } = place.data as { path: string; id: string }
  const options = { contentType: 'text/plain' }
  expect((await adas.storage.from('tavro-chat').upload(path, 'Hello', options)).error).toBeNull()
  expect((await adas.rpc('tav_chat_send', { s: 'direct', t: chat, f: id })).error).toBeNull()

  expect((await files('save')).stdout).toBe('3 files fetched.\n')
  await restore('after')
  // The file cannot be downloaded between `after` and `load`, so the download further down proves
  // that `load` brought it back.
  expect((await bolas.storage.from('tavro-chat').download(path)).error).not.toBeNull()
  expect((await files('load')).stdout).toBe('3 files stored.\n')
  // A repeated load finds everything in place and stores nothing.
  expect((await files('load')).stdout).toBe('0 files stored.\n')
  const { data } = await bolas.storage.from('tavro-chat').download(path)
  expect(await data?.text()).toBe('Hello')
})

test('a backup goes only into a new project that opens no table to visitors', async () => {
  await expect(restore('before', 'after')).rejects.toThrow('has members already')
  expect(await town.sql('select from profiles')).toHaveLength(2)
  // Without members the first refusal no longer applies, and the next attempt gets as far as the
  // check on open tables.
  await town.sql('delete from auth.users')
  await town.sql('create table public.loose (id int); grant insert on public.loose to anon')
  await expect(restore('before', 'after')).rejects.toThrow('visitors could write to loose')
  // The three rows are still there because the refused attempt was rolled back as a whole; the
  // accepted one below leaves none.
  expect(await town.sql('select from prize_settings')).toHaveLength(3)
  await town.sql('drop table public.loose')
  await restore('before', 'after')
  expect(await town.sql('select from prize_settings')).toHaveLength(0)
})
