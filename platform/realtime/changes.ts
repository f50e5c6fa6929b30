import type { Caller, Database } from '../ground.ts'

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
interface News {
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

/** Takes the changes committed since the last call, in the order in which they were made. Requests go before news. */
export function takeChanges(database: Database): Promise<Change[]> {
  return database.asService(
    (query) =>
      query<Change>(`
      with taken as (delete from realtime.changes returning *)
      select id::int, schema_name as schema, table_name as table, type,
        to_char(changed_at at time zone 'utc', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"') as at,
        record, old_record as old
      from taken order by id`),
    { patient: true },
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

/** Listeners with the same rights, and the changes that any of them asked for. */
interface Audience {
  caller: Caller
  changes: Change[]
}

type Heard = [Change, News][]

/**
 * What each audience may hear. New and changed rows must be readable at this moment; a removed one can no longer be
 * judged, so everybody hears its key and nothing else.
 */
export async function seenBy(database: Database, audiences: Audience[]): Promise<Heard[]> {
  const heard = new Map(audiences.map((audience): [Audience, Heard] => [audience, []]))
  const tables = grouped(new Set(audiences.flatMap(({ changes }) => changes)), tableOf)
  await Promise.all(
    tables.map(async (changes) => {
      const asking = audiences.filter((audience) => audience.changes.some((one) => changes.includes(one)))
      try {
        for (const ofRole of grouped(asking, ({ caller }) => caller.role)) {
          const columns = await columnsOf(database, ofRole[0]!.caller, changes[0]!)
          const news = new Map(changes.map((change) => [change, tell(change, columns)]))
          // Few at a time, for requests wait meanwhile.
          for (let first = 0; first < ofRole.length; first += 20) {
            const some = ofRole.slice(first, first + 20)
            const readable = await readableRows(database, columns, changes, some)
            some.forEach((audience, place) => {
              for (const change of audience.changes) {
                const sees = change.type === 'DELETE' || readable.has(`${place} ${change.id}`)
                if (sees && news.has(change)) heard.get(audience)!.push([change, news.get(change)!])
              }
            })
          }
        }
      } catch (error) {
        console.error(`Change feed, table ${changes[0]!.table}:`, error)
      }
    }),
  )
  return [...heard.values()].map((news) => news.sort(([a], [b]) => a.id - b.id))
}

const tableOf = ({ schema, table }: Change) => `${schema}.${table}`

export function grouped<Item>(items: Iterable<Item>, by: (item: Item) => string): Item[][] {
  const groups = new Map<string, Item[]>()
  for (const item of items) {
    const group = groups.get(by(item))
    if (group) group.push(item)
    else groups.set(by(item), [item])
  }
  return [...groups.values()]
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

/** The columns of a changed table, and which of them the caller's role may read. */
function columnsOf(database: Database, { role }: Caller, { schema, table }: Change): Promise<Column[]> {
  return database.asCaller(
    { role, claims: {} },
    (query) =>
      query<Column>(
        `select attname as name, typname as type, format_type(atttypid, atttypmod) as "fullType",
          has_column_privilege(attrelid, attnum, 'select') as readable,
          coalesce(attnum = any (indkey), false) as "inKey"
        from pg_attribute
        join pg_type on pg_type.oid = atttypid
        left join pg_index on indrelid = attrelid and indisprimary
        where attrelid = to_regclass(format('%I.%I', $1::text, $2::text)) and attnum > 0 and not attisdropped
        order by attnum`,
        [schema, table],
      ),
    { readOnly: true, patient: true },
  )
}

/** Who may read which changed row, as `<place in the list> <change>`. */
async function readableRows(
  database: Database,
  columns: Column[],
  changes: Change[],
  audiences: Audience[],
): Promise<Set<string>> {
  const key = columns.filter(({ inKey }) => inKey)
  const rows = changes.filter(({ record }) => record)
  if (!rows.length || !key.every(({ readable }) => readable)) return new Set()
  // Without a key no row can be found again: listeners hear that there is an error, and no values.
  if (!key.length) return new Set(audiences.flatMap((_, place) => rows.map(({ id }) => `${place} ${id}`)))

  const asked = rows.map(({ id, record }) => ({
    id,
    ...Object.fromEntries(key.map(({ name }, n) => [`key${n}`, record![name]])),
  }))
  const { schema, table } = rows[0]!
  const found = await database.asService(
    (query) =>
      query<{ caller: number; change: number; problem: string | null }>(
        'select * from realtime.readable($1, $2, $3)',
        [
          `select asked.id
          from json_to_recordset($1) as asked (id int, ${key.map(({ fullType }, n) => `key${n} ${fullType}`)})
          join ${quote(schema)}.${quote(table)} as current
            on ${key.map(({ name }, n) => `current.${quote(name)} = asked.key${n}`).join(' and ')}`,
          JSON.stringify(asked),
          JSON.stringify(audiences.map(({ caller }) => caller)),
        ],
      ),
    // A policy that never ends must not hold up everybody.
    { patient: true, timeLimit: 8000 },
  )
  const problem = found.find((one) => one.problem)
  if (problem) console.error(`Change feed, table ${table}: ${problem.problem}`)
  return new Set(found.map(({ caller, change }) => `${caller} ${change}`))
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
