import type { Database } from './ground.ts'

/** Runs a job that the project has put into `cron.schedule`, now or as if it were the given time. */
export async function runJob(database: Database, name: string, now?: Date): Promise<void> {
  await database.asService(async (query) => {
    const jobs = await query<{ jobname: string; command: string }>('select jobname, command from cron.job')
    const job = jobs.find(({ jobname }) => jobname === name)
    if (!job) {
      const known = jobs.map(({ jobname }) => jobname).join(', ')
      throw new Error(`There is no timed job "${name}". There are: ${known || 'none'}.`)
    }
    if (!now) return query(job.command)

    const [, call] = job.command.match(/^\s*select\s+([\w.]+)\s*\(\s*\)\s*;?\s*$/i) ?? []
    if (!call)
      throw new Error(`The job "${name}" takes no time: it does not call one function without arguments.`)
    return query(`select ${call}($1::timestamptz)`, [now.toISOString()])
  })
}

interface Outgoing {
  method: string
  url: string
  headers: Record<string, string>
  body: unknown
  timeout_milliseconds: number
}

/** Sends what the database has put aside with `net.http_post`. Nobody waits for the answers. */
export async function sendRequests(database: Database): Promise<void> {
  const requests = await database.asService((query) =>
    query<Outgoing>('delete from net.http_request_queue returning *'),
  )
  await Promise.all(
    requests.map(({ method, url, headers, body, timeout_milliseconds }) =>
      fetch(url, {
        method,
        headers,
        body: JSON.stringify(body),
        signal: AbortSignal.timeout(timeout_milliseconds),
      }).then(
        (answer) => answer.ok || console.error(`${url} answered the database with ${answer.status}`),
        (error) => console.error(`${url} could not be reached by the database:`, error.message),
      ),
    ),
  )
}
