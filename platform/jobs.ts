import { setTimeout as wait } from 'node:timers/promises'
import { Hono } from 'hono'
import { afterCommits } from './commits.ts'
import type { Database } from './ground.ts'

export interface Job {
  name: string
  /** Minute, hour, day, month and weekday, in UTC. */
  schedule: string
  command: string
}

export const jobsOf = (database: Database) =>
  database.asService((query) =>
    query<Job>('select jobname as name, schedule, command from cron.job order by jobid'),
  )

/** Runs a job that the project has put into `cron.schedule`, now or as if it were the given time. */
export async function runJob(database: Database, name: string, now?: Date): Promise<void> {
  const jobs = await jobsOf(database)
  const job = jobs.find((job) => job.name === name)
  if (!job) {
    const known = jobs.map((job) => job.name).join(', ')
    throw new Error(`There is no timed job "${name}". There are: ${known || 'none'}.`)
  }
  await database.asService(async (query) => {
    if (!now) return query(job.command)

    const [, call] = job.command.match(/^\s*select\s+([\w.]+)\s*\(\s*\)\s*;?\s*$/i) ?? []
    if (!call)
      throw new Error(
        `The job "${name}" can only run as of now: it does not call one function without arguments.`,
      )
    return query(`select ${call}($1::timestamptz)`, [now.toISOString()])
  })
}

/**
 * Lets `npm run job` reach an open town. A page from elsewhere cannot: a body of JSON makes its browser ask first, and
 * nobody here says yes.
 */
export function jobService(database: Database): Hono {
  const service = new Hono()
  service.get('/jobs', async (c) => c.json(await jobsOf(database)))
  service.post('/jobs/:name', async (c) => {
    if (c.req.header('content-type') !== 'application/json') return c.json({ message: 'Send JSON' }, 415)
    const { now } = await c.req.json()
    try {
      await runJob(database, c.req.param('name'), now && new Date(now))
      return c.json({})
    } catch (error) {
      return c.json({ message: (error as Error).message }, 400)
    }
  })
  return service
}

interface Outgoing {
  method: string
  url: string
  params: Record<string, string>
  headers: Record<string, string>
  body: unknown
  timeout_milliseconds: number
}

/**
 * Sends what the database has put aside with `net.http_post`, after the commit. Nobody waits for the answers. Gives
 * what ends it.
 */
export function sendRequests(database: Database): () => Promise<void> {
  const underWay = new Set<Promise<unknown>>()
  const end = new AbortController()

  async function send({ method, url, params, headers, body, timeout_milliseconds }: Outgoing) {
    const address = new URL(url)
    for (const [name, value] of Object.entries(params)) address.searchParams.append(name, value)
    const signal = AbortSignal.any([AbortSignal.timeout(timeout_milliseconds), end.signal])
    try {
      const answer = await fetch(address, { method, headers, body: JSON.stringify(body), signal })
      if (!answer.ok) console.error(`${url} answered the database with ${answer.status}`)
    } catch (error) {
      // Whoever is still at work when the town closes is no fault.
      if (end.signal.aborted) return
      console.error(`${url} could not be reached by the database:`, (error as Error).message)
    }
  }

  const stop = afterCommits(database, async () => {
    const requests = await database.asService(
      (query) => query<Outgoing>('delete from net.http_request_queue returning *'),
      { patient: true },
    )
    for (const request of requests) {
      const sending = send(request).finally(() => underWay.delete(sending))
      underWay.add(sending)
    }
  })
  return async () => {
    await stop()
    await Promise.race([Promise.all(underWay), wait(1000, undefined, { ref: false })])
    end.abort()
  }
}
