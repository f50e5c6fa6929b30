import type { Database } from '../ground.ts'

/** What the exposed schemas hold. Every name that reaches SQL as a name of a table or function comes from here. */
export interface Catalogue {
  tables: Table[]
  keys: ForeignKey[]
  functions: RemoteFunction[]
  enums: { schema: string; name: string; values: string[] }[]
  /** The function that the project wants to be called before each request. */
  before: string | null
}

export interface Table {
  schema: string
  name: string
  view: boolean
  columns: Column[]
  primaryKey: string[]
}

export interface Column {
  name: string
  /** As SQL writes it, with its schema. */
  type: string
  /** The default as SQL, for rows that leave the column out. */
  default: string | null
  nullable: boolean
  /** The database fills it: with a default that a row may replace, or always by itself. */
  filled: 'never' | 'by default' | 'always'
}

export interface ForeignKey {
  name: string
  schema: string
  from: string
  columns: string[]
  to: string
  targets: string[]
  /** At most one row holds the same key. */
  unique: boolean
  /** The columns are part of the primary key, as in a table that only joins two others. */
  inPrimaryKey: boolean
}

export interface RemoteFunction {
  schema: string
  name: string
  arguments: { name: string; type: string; optional: boolean; variadic: boolean }[]
  gives: 'nothing' | 'value' | 'row'
  /** The table whose rows it gives. */
  table: string | null
  set: boolean
  /** Its type as SQL writes it, and the columns of `returns table`. */
  type: string
  results: { name: string; type: string }[]
  readOnly: boolean
}

/** Reads the catalogue at first use and again when asked to. */
export function catalogueOf(database: Database, schemas: string[]) {
  let known: Promise<string> | undefined
  let parsed: { text: string; catalogue: Catalogue } | undefined

  const read = () =>
    database.asService(async (query) => {
      // Without a search path every type is written with its schema.
      await query(`set local search_path = ''`)
      const [row] = await query<{ catalogue: string }>(everything, [schemas])
      return row!.catalogue
    })

  async function current(): Promise<Catalogue> {
    known ??= read()
    const text = await known.catch((error) => {
      known = undefined
      throw error
    })
    if (parsed?.text !== text) parsed = { text, catalogue: JSON.parse(text) }
    return parsed.catalogue
  }

  return {
    current,
    /** Tells whether the schema has changed since it was last read. */
    async refresh(): Promise<boolean> {
      const before = await current()
      known = read()
      return (await current()) !== before
    },
  }
}

const everything = `
with exposed as (
  select oid, nspname from pg_namespace where nspname = any($1)
),
tables as (
  select
    n.nspname as schema, c.relname as name, c.relkind in ('v', 'm') as view,
    coalesce((
      select json_agg(json_build_object(
        'name', a.attname,
        'type', format_type(a.atttypid, a.atttypmod),
        'default', case
          when a.attidentity = 'd' then format('nextval(%L)', pg_get_serial_sequence(c.oid::regclass::text, a.attname))
          when a.attgenerated = '' then pg_get_expr(d.adbin, d.adrelid)
        end,
        'nullable', not a.attnotnull,
        'filled', case
          when a.attidentity = 'a' or a.attgenerated <> '' then 'always'
          when a.attidentity = 'd' or a.atthasdef then 'by default'
          else 'never'
        end
      ) order by a.attnum)
      from pg_attribute a
      left join pg_attrdef d on d.adrelid = a.attrelid and d.adnum = a.attnum
      where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
    ), '[]') as columns,
    coalesce((
      select json_agg(a.attname order by k.place)
      from pg_constraint p, unnest(p.conkey) with ordinality as k (number, place)
      join pg_attribute a on a.attnum = k.number
      where p.conrelid = c.oid and p.contype = 'p' and a.attrelid = c.oid
    ), '[]') as "primaryKey"
  from pg_class c
  join exposed n on n.oid = c.relnamespace
  where c.relkind in ('r', 'p', 'v', 'm', 'f')
),
keys as (
  select
    k.conname as name, n.nspname as schema, f.relname as from, t.relname as to,
    (select json_agg(a.attname order by u.place)
      from unnest(k.conkey) with ordinality as u (number, place)
      join pg_attribute a on a.attrelid = k.conrelid and a.attnum = u.number) as columns,
    (select json_agg(a.attname order by u.place)
      from unnest(k.confkey) with ordinality as u (number, place)
      join pg_attribute a on a.attrelid = k.confrelid and a.attnum = u.number) as targets,
    exists (
      select from pg_index i
      where i.indrelid = k.conrelid and i.indisunique and i.indpred is null and i.indexprs is null
        and (i.indkey::int2[])[0:i.indnkeyatts - 1] <@ k.conkey
    ) as unique,
    exists (
      select from pg_constraint p where p.conrelid = k.conrelid and p.contype = 'p' and k.conkey <@ p.conkey
    ) as "inPrimaryKey"
  from pg_constraint k
  join pg_class f on f.oid = k.conrelid
  join pg_class t on t.oid = k.confrelid
  join exposed n on n.oid = f.relnamespace and n.oid = t.relnamespace
  where k.contype = 'f' and k.conparentid = 0
),
functions as (
  select
    n.nspname as schema, p.proname as name,
    coalesce((
      select json_agg(json_build_object(
        'name', coalesce(p.proargnames[i.place], ''),
        'type', format_type(i.type, null),
        'optional', i.input > p.pronargs - p.pronargdefaults,
        'variadic', p.proargmodes[i.place] is not distinct from 'v'
      ) order by i.place)
      from (
        select a.type, a.place, row_number() over (order by a.place) as input
        from unnest(coalesce(p.proallargtypes, p.proargtypes::oid[])) with ordinality as a (type, place)
        where coalesce(p.proargmodes[a.place], 'i') in ('i', 'b', 'v')
      ) i
    ), '[]') as arguments,
    case
      when r.typname = 'void' then 'nothing'
      when r.typtype = 'c' or r.typname = 'record' or p.proargmodes && '{t,o,b}' then 'row'
      else 'value'
    end as gives,
    (select relname from pg_class c where c.oid = r.typrelid and c.relkind <> 'c') as table,
    p.proretset as set,
    format_type(r.oid, null) as type,
    coalesce((
      select json_agg(json_build_object('name', p.proargnames[a.place], 'type', format_type(a.type, null)) order by a.place)
      from unnest(p.proallargtypes) with ordinality as a (type, place)
      where p.proargmodes[a.place] in ('t', 'o', 'b')
    ), '[]') as results,
    p.provolatile <> 'v' as "readOnly"
  from pg_proc p
  join exposed n on n.oid = p.pronamespace
  join pg_type r on r.oid = p.prorettype
  where p.prokind = 'f' and r.typname not in ('trigger', 'event_trigger')
),
enums as (
  select n.nspname as schema, t.typname as name,
    (select json_agg(enumlabel order by enumsortorder) from pg_enum where enumtypid = t.oid) as values
  from pg_type t join exposed n on n.oid = t.typnamespace
  where t.typtype = 'e'
)
select json_build_object(
  'tables', (select coalesce(json_agg(t order by schema, name), '[]') from tables t),
  'keys', (select coalesce(json_agg(k order by schema, name, "from"), '[]') from keys k),
  'functions', (select coalesce(json_agg(f order by schema, name, arguments::text), '[]') from functions f),
  'enums', (select coalesce(json_agg(e order by schema, name), '[]') from enums e),
  'before', (
    select split_part(setting, '=', 2) from pg_db_role_setting, unnest(setconfig) setting
    where setrole = 'authenticator'::regrole and setting like 'pgrst.db_pre_request=%'
  )
)::text as catalogue`
