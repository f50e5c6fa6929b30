import type { Job } from '../platform/jobs.ts'

/** `npm run job` lists the timed jobs of the open town; with a name it runs one, now or as if it were a given time. */
const [name, time] = process.argv.slice(3)
const port = process.env.BACKEND_PORT || 54321
const now = time ? new Date(time) : undefined
if (now && Number.isNaN(now.getTime())) stop(`"${time}" is no time: write it as 2027-03-01T00:05+01:00.`)

if (!name) {
  const jobs: Job[] = await (await ask('')).json()
  const width = Math.max(0, ...jobs.map((job) => job.name.length))
  for (const job of jobs) console.log(`${job.name.padEnd(width)}  ${job.schedule.padEnd(12)}  ${job.command}`)
} else {
  const answer = await ask(`/${encodeURIComponent(name)}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ now }),
  })
  if (!answer.ok) stop((await answer.json()).message)
  console.log(now ? `${name} has run as if it were ${now.toISOString()}.` : `${name} has run.`)
}

function ask(path: string, init?: RequestInit): Promise<Response> {
  return fetch(`http://127.0.0.1:${port}/jobs${path}`, init).catch(() =>
    stop(`No town is open on port ${port}. Open it with npm start, or name its port in BACKEND_PORT.`),
  )
}

function stop(sentence: string): never {
  console.error(sentence)
  process.exit(1)
}
