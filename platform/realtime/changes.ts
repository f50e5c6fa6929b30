import type { Caller, Database, Query } from '../ground.ts'

/** One changed row of a published table. */
export interface Change {
  id: number
  schema: string
  table: string
  type: 'INSERT' | 'UPDATE' | 'DELETE'
  at: string
  record: Row | null
  old: Row | null
}

/** What a page is told of a change. */
export interface News {
  schema: string
  table: string
  type: Change['type']
  commit_timestamp: string
  columns: { name: string; type: string }[]
  record?: Row
  old_record?: Row
  errors: string[] | null
}

type Row = Record<string, unknown>

/** Takes the changes committed since the last call, in the order in which they were made. */
export function takeChanges(database: Database): Promise<Change[]> {
  return database.asService((query) =>
    query<Change>(`
      with taken as (delete from realtime.changes returning *)
      select id::int, schema_name as schema, table_name as table, type,
        to_char(changed_at at time zone 'utc', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"') as at,
        record, old_record as old
      from taken order by id`),
  )
}

export async function publishedTables(database: Database): Promise<Set<string>> {
  const rows = await database.asService((query) =>
    query<{ name: string }>(`
      select schemaname || '.' || tablename as name
      from pg_publication_tables where pubname = 'supabase_realtime'`),
  )
  return new Set(rows.map(({ name }) => name))
}

/**
 * The changes that this caller may hear of. New and changed rows must be readable at this moment; a removed one can
 * no longer be judged, so everybody hears its key and nothing else.
 */
export async function seenBy(
  database: Database,
  caller: Caller,
  changes: Change[],
): Promise<[Change, News][]> {
  const tables = grouped(changes, ({ schema, table }) => `${schema}.${table}`)
  const news = await Promise.all(
    tables.map((ofTable) =>
      database
        .asCaller(caller, (query) => judge(query, ofTable), { readOnly: true })
        .catch((error) => {
          console.error(`Change feed, table ${ofTable[0]!.table}:`, error)
          return []
        }),
    ),
  )
  return news.flat().sort(([a], [b]) => a.id - b.id)
}

export function grouped<Item>(items: Iterable<Item>, by: (item: Item) => string): Item[][] {
  const groups = new Map<string, Item[]>()
  for (const item of items) groups.set(by(item), [...(groups.get(by(item)) ?? []), item])
  return [...groups.values()]
}

async function judge(query: Query, changes: Change[]): Promise<[Change, News][]> {
  const columns = await columnsOf(query, changes[0]!)
  const readable = await readableRows(query, columns, changes)
  return changes
    .filter(({ id, type }) => type === 'DELETE' || readable.has(id))
    .map((change) => [change, tell(change, columns)])
}

interface Column {
  name: string
  /** Short name, as the page's client knows it: `int8`, `_text`. */
  type: string
  /** As SQL writes it. */
  fullType: string
  readable: boolean
  inKey: boolean
}

function columnsOf(query: Query, { schema, table }: Change): Promise<Column[]> {
  return query<Column>(
    `select attname as name, typname as type, format_type(atttypid, atttypmod) as "fullType",
      has_column_privilege(attrelid, attnum, 'select') as readable,
      coalesce(attnum = any (indkey), false) as "inKey"
    from pg_attribute
    join pg_type on pg_type.oid = atttypid
    left join pg_index on indrelid = attrelid and indisprimary
    where attrelid = to_regclass(format('%I.%I', $1::text, $2::text)) and attnum > 0 and not attisdropped
    order by attnum`,
    [schema, table],
  )
}

async function readableRows(query: Query, columns: Column[], changes: Change[]): Promise<Set<number>> {
  const key = columns.filter(({ inKey }) => inKey)
  const rows = changes.filter(({ record }) => record)
  if (!rows.length || !key.every(({ readable }) => readable)) return new Set()
  // Without a key no row can be found again: listeners hear that there is an error, and no values.
  if (!key.length) return new Set(rows.map(({ id }) => id))

  const asked = rows.map(({ id, record }) => ({
    id,
    ...Object.fromEntries(key.map(({ name }, n) => [`key${n}`, record![name]])),
  }))
  const { schema, table } = rows[0]!
  const found = await query<{ id: number }>(
    `select asked.id
    from json_to_recordset($1::json) as asked (id int, ${key.map(({ fullType }, n) => `key${n} ${fullType}`)})
    join ${quote(schema)}.${quote(table)} as current
      on ${key.map(({ name }, n) => `current.${quote(name)} = asked.key${n}`).join(' and ')}`,
    [JSON.stringify(asked)],
  )
  return new Set(found.map(({ id }) => id))
}

function tell({ schema, table, type, at, record, old }: Change, columns: Column[]): News {
  const key = columns.filter((column) => column.inKey)
  const readable = key.length ? columns.filter((column) => column.readable) : []
  const only = (row: Row, wanted: Column[]) => Object.fromEntries(wanted.map(({ name }) => [name, row[name]]))
  return {
    schema,
    table,
    type,
    commit_timestamp: at,
    columns: readable.map(({ name, type }) => ({ name, type })),
    ...(record && { record: only(record, readable) }),
    ...(old && { old_record: only(old, key) }),
    errors: key.length ? null : ['Error 400: Bad Request, no primary key'],
  }
}

const quote = (name: string) => `"${name.replaceAll('"', '""')}"`
