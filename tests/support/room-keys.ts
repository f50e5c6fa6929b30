import { createRequire } from 'node:module'
import { join } from 'node:path'
import { compileFunction } from 'node:vm'
import { build } from 'esbuild'
import { npmPackages } from '../../platform/functions/functions.ts'

type RoomKeys = typeof import('../../supabase/functions/_shared/rooms.ts')

interface TownWithRooms {
  ground: { settings: { secrets: Record<string, string | undefined> } }
}

/** What server functions may do with rooms: write passes, change rights, send somebody out, close. */
export async function roomKeys({ ground }: TownWithRooms): Promise<RoomKeys> {
  const { outputFiles } = await build({
    entryPoints: [join(import.meta.dirname, '../../supabase/functions/_shared/rooms.ts')],
    bundle: true,
    write: false,
    platform: 'node',
    format: 'cjs',
    plugins: [npmPackages],
  })
  const module = { exports: {} as RoomKeys }
  const deno = { env: { get: (name: string) => ground.settings.secrets[name] } }
  compileFunction(outputFiles[0]!.text, ['module', 'exports', 'Deno', 'require'])(
    module,
    module.exports,
    deno,
    createRequire(import.meta.url),
  )
  return module.exports
}
