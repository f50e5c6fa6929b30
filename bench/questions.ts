import type { Caller } from '../platform/ground.ts'
import type { Town } from '../tests/backend/town.ts'
import type { Figure } from './run.ts'

/** How long the database takes for what open pages ask again and again: the median of 40 calls. */
export async function timeOf(town: Town, caller: Caller, what: string, call: string): Promise<Figure> {
  const times: number[] = []
  for (let run = 0; run < 40; run++) {
    const [row] = await town.as<{ 'QUERY PLAN': [{ 'Execution Time': number }] }>(
      caller,
      `explain (analyze, timing off, format json) select ${call}`,
    )
    times.push(row!['QUERY PLAN'][0]['Execution Time'])
  }
  return { what, measured: times.sort((a, b) => a - b)[20]!, unit: 'ms', atMost: 3 }
}
