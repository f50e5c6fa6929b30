import type { Catalogue, Table } from './catalogue.ts'
import { badQuery } from './errors.ts'

/** One statement in the making. Values from outside enter it through `bind` alone, names through `quote`. */
export interface Draft {
  catalogue: Catalogue
  /** The most rows that a list holds. */
  maxRows: number
  values: unknown[]
  bind(value: unknown): string
  /** A number that no other alias of this statement has. */
  next(): number
}

export function draft(catalogue: Catalogue, maxRows: number): Draft {
  const values: unknown[] = []
  let aliases = 0
  return { catalogue, maxRows, values, bind: (value) => `$${values.push(value)}`, next: () => ++aliases }
}

/** Rows to read from: a table, or what a write or a function gave. */
export interface Source {
  sql: string
  alias: string
  table?: Table
  /** The columns that the statement reads of it; `*` for all. */
  used: Set<string>
}

export function quote(name: string): string {
  // A zero byte would end the statement early.
  if (name.includes('\0')) throw badQuery('A name cannot hold a zero byte')
  return `"${name.replaceAll('"', '""')}"`
}

export const nameOf = ({ schema, name }: { schema: string; name: string }) =>
  `${quote(schema)}.${quote(name)}`

export const sourceOf = (table: Table): Source => ({
  sql: `${nameOf(table)} as ${quote(table.name)}`,
  alias: table.name,
  table,
  used: new Set(),
})
