import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isRunning } from './database/folder.ts'

let open: Set<string> | undefined

/** A folder for what a town in memory keeps. It goes when it is let go, at the latest with the process. */
export function passingFolder(): string {
  if (!open) {
    open = new Set()
    process.once('exit', () => open!.forEach(letGo))
    sweep()
  }
  const folder = mkdtempSync(join(tmpdir(), `town-${process.pid}-`))
  open.add(folder)
  return folder
}

export function letGo(folder: string) {
  rmSync(folder, { recursive: true, force: true })
  open?.delete(folder)
}

/** A process that was killed could not tidy up. */
function sweep() {
  for (const name of readdirSync(tmpdir())) {
    const pid = Number(name.match(/^town-(\d+)-/)?.[1])
    if (!pid || isRunning(pid)) continue
    try {
      rmSync(join(tmpdir(), name), { recursive: true, force: true })
    } catch {
      // Somebody else is at it, or may.
    }
  }
}
