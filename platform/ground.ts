/**
 * What every service of the stand-in stands on. `index.ts` lays this ground and mounts the services on it:
 * tables (`rest/`), sign-in (`auth/`), files (`storage/`), change feed (`realtime/`), server functions (`functions/`).
 */

/** Who a request speaks for: the role and the claims of its token. */
export interface Caller {
  role: string
  claims: Record<string, unknown>
}

/**
 * Runs one statement inside the transaction that handed it out. Values travel as parameters, never as text:
 * lists as arrays, records as JSON (a list for a JSON column needs `JSON.stringify`). Without `values` the text may
 * hold several statements. On the embedded database a transaction must not wait for another one to begin.
 */
export type Query = <Row = Record<string, unknown>>(text: string, values?: unknown[]) => Promise<Row[]>

export interface Database {
  /** One transaction with all rights, for the services' own bookkeeping. A patient one lets others go first. */
  asService<T>(run: (query: Query) => Promise<T>, options?: ServiceOptions): Promise<T>
  /** One transaction under the caller's role and claims, so that row-level security decides. */
  asCaller<T>(caller: Caller, run: (query: Query) => Promise<T>, options?: CallerOptions): Promise<T>
  /** Called after each transaction that wrote something has been committed. */
  onCommit(listener: () => void): void
  /** Puts a copy of the whole embedded database into a folder, to start others from. */
  copyTo?(path: string): Promise<void>
  close(): Promise<void>
}

interface ServiceOptions {
  patient?: boolean
  /** Milliseconds that a statement may take, on the embedded database. */
  timeLimit?: number
}

export interface CallerOptions {
  readOnly?: boolean
  patient?: boolean
  /** Where names without a schema are looked for first; `public` unless set. */
  schema?: string
  /** What the database may read of the request by `current_setting('request.…')`. */
  request?: { method: string; path: string; headers: Record<string, string> }
}

export interface Settings {
  /** Public address of the backend, without a slash at the end. */
  backendUrl: string
  /** Public address of the site: where sign-in links return to. */
  siteUrl: string
  /** Folder with `config.toml`, `migrations/`, `functions/`, `templates/` and `seed.sql`. */
  project: string
  /** Folder of the kept data, or `memory`. */
  dataDir: string
  jwtSecret: string
  anonKey: string
  serviceKey: string
  /** Both keys are tokens, as those of older projects. */
  oldKeys: boolean
  /** What server functions alone may read. */
  secrets: Record<string, string | undefined>
  /** Schemas whose tables and functions the page may name; the first is the default. */
  schemas: string[]
  visitorRole: string
  maxRows: number
  /** Limits on new codes and on checked codes; tests switch them off. */
  rateLimits: boolean
}

export interface Ground {
  database: Database
  settings: Settings
  /** The caller of a token; throws `TokenError` for a bad or expired one. */
  caller(token: string): Promise<Caller>
}

export class TokenError extends Error {
  constructor(
    readonly reason: 'bad' | 'expired',
    message: string,
  ) {
    super(message)
  }
}
