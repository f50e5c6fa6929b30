import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Town } from '../platform/index.ts'
import { fillTown } from './big-town.ts'

// What a town's features have written after some years, and what their pages ask. Each feature has a file of its own in
// `bench/years/`.

export interface Years {
  /** Statements of `rows`. */
  written: ((years: number) => string)[]
  questions: Record<string, Question>
}

export interface Question {
  /** A whole query, or the call of a function. */
  ask: string
  /** Who asks; a member unless this says otherwise. `site` is what it does by itself. */
  by?: 'visitor' | 'moderator' | 'site'
  /** Why it may cost more than others, or more each year. */
  because?: string
}

/** The member who asks, the moderator, and anybody. */
export const ME = `md5('member 1')::uuid`
export const MODERATOR = `md5('member 2')::uuid`
export const ANYBODY = `md5('member ' || (1 + n * 37 % 5000))::uuid`
/** The row of this kind with that number. */
export const one = (what: string, number = 'n') => `md5('${what} ' || (${number}))::uuid`
/** A text of so many characters, another one for each row. */
export const text = (length: number) =>
  `left(repeat(translate(md5(n::text), '0123456789', 'aeiou nrst'), ${Math.ceil(length / 32)}), ${length})`

/**
 * So many rows `aYear`, or `once` and for all. In the columns `n` numbers them, the newest first, and `at` is when each was
 * written.
 */
export const rows =
  (table: string, many: { aYear: number } | { once: number }, columns: Record<string, string>) =>
  (years: number) => {
    const count = 'once' in many ? many.once : many.aYear * years
    return `insert into ${table} (${Object.keys(columns)}) select ${Object.values(columns)}
      from generate_series(1, ${count}) n
      cross join lateral (select now() - n * ${'once' in many ? 1 : years} * interval '1 year' / ${count} as at) written
      on conflict do nothing`
  }

const folder = join(import.meta.dirname, 'years')
export const readFeatures = (): Promise<Years[]> =>
  Promise.all(
    readdirSync(folder)
      .sort()
      .map(async (name) => (await import(join(folder, name))).default),
  )

/** Fills a new town on a PostgreSQL server with everything that its features have written after so many years. */
export async function writeYears({ ground }: Pick<Town, 'ground'>, years: number): Promise<void> {
  const features = await readFeatures()
  await ground.database.asService((sql) => fillTown(sql, years))
  await ground.database.asService(async (sql) => {
    // Triggers would tell everybody of it, and work for hours.
    await sql('set local session_replication_role = replica')
    for (const { written } of features) for (const statement of written) await sql(statement(years))
    await sql('set local session_replication_role = origin')
    await sql('delete from realtime.changes where true')
    for (const statement of ['commit', 'vacuum analyze', 'begin']) await sql(statement)
  })
}
