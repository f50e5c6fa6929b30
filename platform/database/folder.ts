import { existsSync, statfsSync } from 'node:fs'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'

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
  requireRoom(whole)
  await requireUnused(whole)
  await writeFile(owner, String(process.pid))
  openHere.add(whole)

  // Stopped while it was being made, a database is of no use, and nobody has written to it yet.
  if (existsSync(unfinished)) await rm(path, { recursive: true, force: true })
  if (!existsSync(path)) await writeFile(unfinished, '')

  return {
    path,
    requireRoom: () => requireRoom(whole),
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
  if (!openHere.has(whole) && (pid === process.pid || !isRunning(pid))) return
  throw new Error(
    `process ${pid} uses it. Stop that one, or choose another folder with DATA_DIR. ` +
      `If it is another program by now, remove "${owner}".`,
  )
}

const megabyte = 1024 * 1024
const needed = 100

/** A database that finds the disk full in the middle of its log stops for good, so it is not led there. */
function requireRoom(folder: string) {
  const { bavail, bsize } = statfsSync(folder)
  const free = Math.floor((bavail * bsize) / megabyte)
  if (free >= needed) return
  const sentence = `There is too little room on the disk: "${folder}" has ${free} MB left and needs ${needed} MB.`
  throw Object.assign(new Error(sentence), { code: '53100' })
}

function isRunning(pid: number): boolean {
  if (!pid) return false
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}
