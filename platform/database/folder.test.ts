/*
 * Claims a real temporary folder on a disk whose free space is faked, then shrinks that space
 * between calls.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { asRestError } from '../rest/errors.ts'
import { claimFolder } from './folder.ts'

/**
 * Hoisted, since the mock below is lifted above the imports; 200 blocks of 1 MiB read as 200 MB.
 */
const disk = vi.hoisted(() => ({ bavail: 200, bsize: 1024 * 1024 }))
vi.mock('node:fs', async (original) => ({ ...(await original<object>()), statfsSync: () => disk }))

test('a full disk refuses writes, and only the one who runs the town learns which', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  const dataDir = await mkdtemp(join(tmpdir(), 'tavro-data-'))
  const folder = await claimFolder(dataDir)
  expect(folder.requireRoom).not.toThrow()

  disk.bavail = 50
  // The spy keeps the thrown error for the next check.
  const refusal = vi.fn(folder.requireRoom)
  expect(refusal).toThrow()
  expect(asRestError(refusal.mock.results[0]!.value, false)).toMatchObject({
    status: 503,
    code: '53100',
    message: 'No space left on device',
  })
  expect(told).toHaveBeenCalledWith(expect.stringContaining(dataDir))

  await folder.release()
  // Room is checked before the owner file is written, so this failed claim needs no release.
  await expect(claimFolder(dataDir)).rejects.toThrow('50 MB left')
  await rm(dataDir, { recursive: true })
})
