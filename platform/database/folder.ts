import { existsSync, readFileSync, statfsSync } from 'node:fs'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

const openHere = new Set<string>()

/**
 * Takes a data folder for this process alone: two databases writing to the same files would destroy them. Gives the
 * database's own folder.
 */
export async function claimFolder(dataDir: string) {
  const whole = resolve(dataDir)
  const path = join(whole, 'database')
  const owner = join(whole, 'database.pid')
  const unfinished = join(whole, 'database.unfinished')

  await mkdir(whole, { recursive: true })
  const free = freeMegabytes(whole)
  if (free < needed) throw new Error(`its disk has ${free} MB left, and ${needed} MB are needed.`)
  await requireUnused(whole)
  await writeFile(owner, String(process.pid))
  openHere.add(whole)

  // Stopped while it was being made, a database is of no use, and nobody has written to it yet.
  if (existsSync(unfinished)) await rm(path, { recursive: true, force: true })
  if (!existsSync(path)) await writeFile(unfinished, '')

  return {
    path,
    /** A database that finds the disk full in the middle of its log stops for good, so it is not led there. */
    requireRoom() {
      const free = freeMegabytes(whole)
      if (free >= needed) return
      console.error(`The disk of "${whole}" has ${free} MB left. Nothing is written below ${needed} MB.`)
      throw Object.assign(new Error('No space left on device'), { code: '53100' })
    },
    finished: () => rm(unfinished, { force: true }),
    async release() {
      openHere.delete(whole)
      await rm(owner, { force: true })
    },
  }
}

/** Fails while a process, this one or another, has its database in the folder. */
export async function requireUnused(dataDir: string) {
  const whole = resolve(dataDir)
  const owner = join(whole, 'database.pid')
  const pid = existsSync(owner) ? Number(await readFile(owner, 'utf8')) : 0
  if (!openHere.has(whole) && (pid === process.pid || (await hasEnded(pid)))) return
  throw new Error(
    `process ${pid} uses it. Stop that one, or choose another folder with DATA_DIR. ` +
      `If it is another program by now, remove "${owner}".`,
  )
}

const megabyte = 1024 * 1024
const needed = 100

function freeMegabytes(folder: string): number {
  const { bavail, bsize } = statfsSync(folder)
  return Math.floor((bavail * bsize) / megabyte)
}

/** Waits a second for a process that was killed a moment ago. */
async function hasEnded(pid: number): Promise<boolean> {
  for (let tries = 0; tries < 10 && isRunning(pid); tries++) await wait(100)
  return !isRunning(pid)
}

export function isRunning(pid: number): boolean {
  if (!pid) return false
  try {
    process.kill(pid, 0)
    return !isLeftOver(pid)
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

/** A process that has ended keeps its number until the one that started it takes notice. Linux tells. */
function isLeftOver(pid: number): boolean {
  try {
    return /\) [ZX] /.test(readFileSync(`/proc/${pid}/stat`, 'utf8'))
  } catch {
    return false
  }
}
