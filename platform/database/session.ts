import pg from 'pg'

export interface Statement {
  text: string
  /** Without values the text may hold several statements. */
  values?: unknown[]
}

export type Row = Record<string, unknown>

/** One conversation with a PostgreSQL. */
export interface Session {
  /** Runs the statements one after the other up to the first failure; gives the rows of each. */
  send(statements: Statement[]): Promise<Row[][]>
  /** Ends a transaction that has only read. */
  leave(): Promise<void>
  /** Says that nobody may rely on this session any more. */
  abandon(): void
}

export interface Use {
  /** Others go first. */
  patient?: boolean
  /** Milliseconds that one statement may take. */
  timeLimit?: number
}

export interface Sessions {
  /** Hands out a session that nobody else uses until `work` has ended. */
  use<T>(work: (session: Session) => Promise<T>, how?: Use): Promise<T>
  /** It ends a statement by itself when `statement_timeout` has passed. */
  endsStatements?: boolean
  /** Throws when there is no room for a write. */
  requireRoom?(): void
  /** Puts a copy of the whole database into a folder, where that is possible. */
  copyTo?(path: string): Promise<void>
  close(): Promise<void>
}

/** A value as the text that PostgreSQL reads for any type: lists as arrays, records as JSON. */
export function toText(value: unknown): string | null {
  if (value === null || value === undefined) return null
  if (value instanceof Date) return value.toISOString()
  if (value instanceof Uint8Array) return `\\x${Buffer.from(value).toString('hex')}`
  if (Array.isArray(value)) return `{${value.map(listItem).join(',')}}`
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

function listItem(value: unknown): string {
  if (Array.isArray(value)) return toText(value)!
  const text = toText(value)
  return text === null ? 'null' : `"${text.replace(/["\\]/g, '\\$&')}"`
}

const { builtins, getTypeParser } = pg.types
const asWritten = (text: string) => text
const own = new Map<number, (text: string) => unknown>([
  // A day has no time zone to be moved by.
  [builtins.DATE, asWritten],
  [builtins.TIMESTAMP, asWritten],
  [builtins.INT8, (text) => (Number.isSafeInteger(Number(text)) ? Number(text) : text)],
])

/** Reads a column's text: numbers, booleans, dates, lists and JSON become values. */
export const readerOf = (type: number): ((text: string) => unknown) =>
  own.get(type) ?? getTypeParser(type, 'text')
