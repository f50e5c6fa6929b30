/*
 * Puts the same questions to two towns, one with a year of data and one with ten, and compares
 * time, pages read and weight. Each town gets its own database server and is closed before the
 * next one starts. A question that grew too much or costs too much is printed, and it counts
 * against the limit of zero unless it carries a reason.
 */
import { gzipSync } from 'node:zlib'
import { startPostgres } from '../platform/testing/postgres.ts'
import { openTown, signedIn, visitor } from '../tests/backend/town.ts'
import { memberId } from './big-town.ts'
import type { Figure } from './run.ts'
import { type Question, readFeatures, writeYears } from './years.ts'

/** What a question costs: milliseconds, pages of the database that it looks at, and packed kilobytes. */
interface Cost {
  time: number
  pages: number
  weight: number
}

/**
 * Asks what pages ask, in a town's first year and in its tenth, and names whatever grew by half or is slow or heavy. The
 * tables and questions of each feature stand in `bench/years/`.
 */
export async function measureDecade(): Promise<Figure[]> {
  const questions = (await readFeatures()).flatMap((feature) => Object.entries(feature.questions))
  const first = await costsAfter(1, questions)
  const tenth = await costsAfter(10, questions)

  let unexplained = 0
  for (const [name, { because }] of questions) {
    const [was, is] = [first.get(name)!, tenth.get(name)!]
    // Pages are counted and say nothing of a hot cache; times do, and depend on what else the machine does.
    const isMoreWork = is.pages > 1.5 * was.pages && is.time > 1.5 * was.time + 1
    // Work counts as grown when pages and time both rose. From 100 pages and 4 ms the limits are
    // 150 pages and 7 ms, so 160 pages in 6 ms pass. The added 1 ms and 2 KB keep tiny values from
    // failing by chance.
    const grew = isMoreWork || is.weight > 1.5 * was.weight + 2
    if (!process.env.DETAILS && !grew && is.time <= 20 && is.weight <= 50) continue
    // A reason keeps a question out of the count, but not out of the printed list.
    if (!because && (grew || is.time > 20 || is.weight > 50)) unexplained++
    const change = (what: keyof Cost, unit: string) => `${figure(was[what])} → ${figure(is[what])} ${unit}`
    console.log(
      `  ${name}: ${change('time', 'ms')}, ${change('pages', 'pages read')}, ${change('weight', 'KB')}${because ? ` (${because})` : ''}`,
    )
  }
  return [
    {
      what: `of ${questions.length} questions: grown by half, slower than 20 ms or heavier than 50 KB, without a reason`,
      measured: unexplained,
      unit: '',
      atMost: 0,
    },
    {
      what: 'a comment, for each open page, after ten years',
      measured: tenth.get('a comment as the change feed asks for it, for each page')!.time,
      unit: 'ms',
      atMost: 0.2,
    },
  ]
}

const figure = (value: number) => (value < 10 ? value.toFixed(1) : String(Math.round(value)))

async function costsAfter(years: number, questions: [string, Question][]): Promise<Map<string, Cost>> {
  const server = await startPostgres()
  const town = await openTown({ databaseUrl: server.url })
  try {
    await writeYears(town, years)
    // Tables without a single insert, named in the first year's run, because questions about them
    // would measure nothing.
    const empty = await town.sql<{ name: string }>(
      `select format('%I.%I', schemaname, relname) as name from pg_stat_user_tables
       where schemaname in ('public', 'app') and n_tup_ins = 0 order by 1`,
    )
    if (years === 1 && empty.length)
      console.log(`  Nothing is written into ${empty.map(({ name }) => name).join(', ')}.`)
    const as =
      (caller: typeof visitor) =>
      <Row>(query: string) =>
        town.as<Row>(caller, query)
    // Questions of the site run without a caller, the others under the rights of whoever asks.
    const askers: Record<NonNullable<Question['by']> | 'member', typeof town.sql> = {
      visitor: as(visitor),
      member: as(signedIn(memberId(1))),
      moderator: as(signedIn(memberId(2), 'aal2')),
      site: town.sql,
    }
    const costs = new Map<string, Cost>()
    const refused: string[] = []
    for (const [name, { ask, by = 'member' }] of questions) {
      // A question may be a whole select or just an expression, which gets its `select` here.
      const query = /^select /.test(ask) ? ask : `select ${ask}`
      // A refusal is noted and the round goes on, so that one error at the end names them all. It
      // also means that a returned map has a cost for each question.
      await costOf(query, askers[by]).then(
        (cost) => costs.set(name, cost),
        (error) => refused.push(`"${name}": ${error.message}`),
      )
    }
    if (refused.length) throw new Error(`The database refused questions.\n${refused.join('\n')}`)
    return costs

    async function costOf(query: string, asked: typeof town.sql): Promise<Cost> {
      // The real answer is fetched first, for its packed size; this also warms the cache for the
      // timed runs.
      const answer = gzipSync(JSON.stringify(await asked(query)))
      const plans: { time: number; pages: number }[] = []
      for (let run = 0; run < 5; run++) {
        const [row] = await asked<{ 'QUERY PLAN': [Explained] }>(
          `explain (analyze, buffers, timing off, format json) ${query}`,
        )
        const [{ Plan: plan, 'Execution Time': time }] = row!['QUERY PLAN']
        // The counts of the topmost step include those of the steps below it.
        plans.push({ time, pages: plan['Shared Hit Blocks'] + plan['Shared Read Blocks'] })
      }
      // What else the machine does is not the question's.
      const [best] = plans.sort((a, b) => a.time - b.time)
      return { ...best!, weight: answer.length / 1000 }
    }
  } finally {
    await town.close()
    await server.stop()
  }
}

interface Explained {
  'Execution Time': number
  Plan: { 'Shared Hit Blocks': number; 'Shared Read Blocks': number }
}
