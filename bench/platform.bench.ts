/*
 * Fills a town in a temporary folder, closes it, and then starts the site on that folder as a
 * separate process. The time until its first good answer is one figure, and that answer also holds
 * the key for the reads that follow. Reads are timed first one by one, then from many clients at
 * once, so that neither disturbs the other.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { startTown } from '../platform/index.ts'
import { buildSite } from '../platform/site.ts'
import { freePort } from '../platform/testing/postgres.ts'
import { fillTown } from './big-town.ts'
import type { Figure } from './run.ts'

/** How soon `npm start` answers on a kept town of 5,000 posts, and how fast the town then reads posts to its pages. */
export async function measureTown(): Promise<Figure[]> {
  const dataDir = await mkdtemp(join(tmpdir(), 'bench-'))
  await buildSite()
  const town = await startTown({ dataDir })
  await town.ground.database.asService(fillTown)
  // The folder must be released before the second process opens it, and what was written must be
  // complete.
  await town.close()

  const [port, backendPort] = [await freePort(), await freePort()]
  // Taken before the process is spawned, so the start of Node itself counts too.
  const started = performance.now()
  const server = spawn(process.execPath, ['scripts/run.mjs', 'start'], {
    env: { ...process.env, PORT: `${port}`, BACKEND_PORT: `${backendPort}`, DATA_DIR: dataDir, DEMO: '0' },
    stdio: ['ignore', 'ignore', 'inherit'],
  })
  try {
    const config = await firstAnswer(`http://127.0.0.1:${port}/config.js`)
    const start = performance.now() - started

    const [, key] = config.match(/"supabaseAnonKey":"([^"]+)"/)!
    // The id settles the order of posts with the same time.
    const query = 'select=*&order=created_at.desc,id.asc&limit=20'
    const read = async () => {
      const answer = await fetch(`http://127.0.0.1:${backendPort}/rest/v1/threads?${query}`, {
        headers: { apikey: key!, authorization: `Bearer ${key}` },
      })
      const posts = (await answer.json()) as unknown[]
      // A wrong answer ends the measurement, so a quick failure cannot pass as a quick read.
      if (answer.status !== 200 || posts.length !== 20) throw new Error(`A read failed with ${answer.status}`)
    }

    return [
      {
        what: 'npm start on an existing folder, until the page answers',
        measured: start,
        unit: 'ms',
        atMost: 3000,
      },
      {
        what: '20 posts read, the middle of 500 reads',
        measured: await medianTime(read, 500),
        unit: 'ms',
        atMost: 5,
      },
      {
        what: 'such reads from 50 clients at once',
        measured: await rate(read, 50),
        unit: 'a second',
        atLeast: 200,
      },
    ]
  } finally {
    server.kill('SIGTERM')
    // The folder is removed only after the process has ended, since it may still write there while
    // it stops.
    await once(server, 'exit')
    await rm(dataDir, { recursive: true, force: true })
  }
}

async function firstAnswer(url: string): Promise<string> {
  for (let tries = 0; tries < 6000; tries++) {
    // Until the server listens, fetch rejects. That counts as no answer yet, like a status that is
    // not ok.
    const answer = await fetch(url).catch(() => undefined)
    if (answer?.ok) return answer.text()
    await wait(10)
  }
  // Reached after 6000 tries with 10 ms between them, so after at least a minute.
  throw new Error(`${url} does not answer`)
}

/**
 * Works strictly one after the other, so each time is that of a lone read. For 500 times it
 * returns the entry at index 250 of the sorted list.
 */
async function medianTime(work: () => Promise<void>, times: number): Promise<number> {
  const taken: number[] = []
  for (let n = 0; n < times; n++) {
    const start = performance.now()
    await work()
    taken.push(performance.now() - start)
  }
  return taken.sort((a, b) => a - b)[times >> 1]!
}

/**
 * Each client starts its next read as soon as the last is done. Reads begun before the end still
 * count when they finish after it, while the division stays by the planned seconds: 1000 reads in
 * 5 seconds give 200.
 */
async function rate(work: () => Promise<void>, clients: number, seconds = 5): Promise<number> {
  const end = performance.now() + seconds * 1000
  let done = 0
  const client = async () => {
    while (performance.now() < end) {
      await work()
      done++
    }
  }
  await Promise.all(Array.from({ length: clients }, client))
  return done / seconds
}
