import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildSite } from '../../platform/site.ts'

/** Builds the page once for all towns of a run. */
export default async function prepare() {
  const folder = await mkdtemp(join(tmpdir(), 'town-'))
  process.env.BUILT_SITE = await buildSite(join(folder, 'site'), { packed: false })
  return () => rm(folder, { recursive: true, force: true })
}
