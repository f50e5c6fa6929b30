import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { publicFiles } from './offline-worker.ts'

test('the offline worker fetches no file that web servers keep to themselves', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'public-'))
  await mkdir(join(folder, '.well-known'))
  await mkdir(join(folder, 'art'))
  for (const name of [
    'config.js',
    'art/mark.svg',
    '_headers',
    '.DS_Store',
    'art/._mark.svg',
    '.well-known/a.json',
  ])
    await writeFile(join(folder, name), '')
  expect(publicFiles(folder)).toEqual(['/art/mark.svg', '/config.js'])
  await rm(folder, { recursive: true })
})
