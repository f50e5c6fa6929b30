import type { Table } from './catalogue.ts'
import { conditionOf, fieldOf } from './conditions.ts'
import { badQuery, RestError } from './errors.ts'
import type { Embedding, Item, Order, Read } from './parse.ts'
import { type Relation, relationTo } from './relations.ts'
import { type Draft, nameOf, quote, type Source } from './sql.ts'

export interface Selection {
  /** Gives the rows as they are asked for. */
  rows: string
  /** From where and under which conditions, without the limit: what a count counts. */
  matching: string
}

interface Limits {
  most: number
  /** Further conditions, which tie the rows to the row around them. */
  tied?: string[]
}

/** What a request asks of a source, with all that is embedded in it. */
export function select(draft: Draft, source: Source, request: Read, { most, tied = [] }: Limits): Selection {
  const embedded = new Map<string, Embedded>()
  for (const item of request.items) {
    if (item.kind !== 'embedding') continue
    const name = item.alias ?? item.name
    if (embedded.has(name)) throw new RestError(400, '42712', `table name "${name}" specified more than once`)
    embedded.set(name, embed(draft, source, item))
  }
  // A table of which no columns are asked only decides which rows count.
  const shown = request.items.filter((item) => item.kind !== 'embedding' || item.read.items.length > 0)
  const columns = shown.map((item) =>
    item.kind === 'embedding' ? embedded.get(item.alias ?? item.name)!.column : columnOf(draft, source, item),
  )

  const conditions = request.filters.map((filter) =>
    conditionOf(draft, source, filter, (name) => {
      const found = embedded.get(name)
      if (found) found.decides = true
      return found?.body
    }),
  )
  const where = [...tied, ...conditions].join(' and ')
  const order = request.order.map((by) => orderOf(draft, source, by, embedded)).join(', ')

  // Counting leaves one row for each different set of the other columns.
  const groups = shown.flatMap((item, i) => (isCount(source, item) ? [] : [i + 1]))
  const counts = groups.length < shown.length

  const joins = [...embedded.values()]
  const from = (joins: Embedded[]) =>
    `from ${source.sql}${joins.map(({ join }) => join).join('')}${where && ` where ${where}`}`
  const limit = Math.min(request.limit ?? most, most)
  const rows = [
    `select ${columns.join(', ')} ${from(joins)}`,
    counts && groups.length > 0 && `group by ${groups.join(', ')}`,
    order && `order by ${order}`,
    Number.isFinite(limit) && `limit ${limit}`,
    request.offset && `offset ${request.offset}`,
  ]
  return {
    rows: rows.filter(Boolean).join(' '),
    matching: from(joins.filter(({ decides }) => decides)),
  }
}

/** `count`, where no column has that name. */
const isCount = ({ table }: Source, item: Item) =>
  item.kind === 'column' &&
  item.field.name === 'count' &&
  item.field.steps.length === 0 &&
  !table?.columns.some(({ name }) => name === 'count')

function columnOf(draft: Draft, source: Source, item: Exclude<Item, Embedding>): string {
  if (item.kind === 'all') {
    source.used.add('*')
    return `${quote(source.alias)}.*`
  }
  const { field, alias, cast } = item
  if (isCount(source, item)) return `count(*) as ${quote(alias ?? 'count')}`
  const key = field.steps.findLast(({ key }) => !/^-?\d+$/.test(key))?.key ?? field.name
  return `${castTo(fieldOf(draft, source, field), cast)} as ${quote(alias ?? key)}`
}

// Quoted, these would be names of other types or of none.
const typeNames: Record<string, string> = {
  int: 'int4',
  integer: 'int4',
  smallint: 'int2',
  bigint: 'int8',
  real: 'float4',
  float: 'float8',
  'double precision': 'float8',
  decimal: 'numeric',
  boolean: 'bool',
  'character varying': 'varchar',
  'timestamp with time zone': 'timestamptz',
  'timestamp without time zone': 'timestamp',
}

function castTo(sql: string, type: string | undefined): string {
  if (!type) return sql
  const [, name = '', list = ''] = /^(.*?)(\[\])?$/.exec(type)!
  return `(${sql})::${quote(typeNames[name.toLowerCase()] ?? name)}${list}`
}

function orderOf(draft: Draft, source: Source, by: Order, embedded: Map<string, Embedded>): string {
  const words = `${by.descending ? ' desc' : ''}${by.nulls ? ` nulls ${by.nulls}` : ''}`
  if (!by.within) return `${fieldOf(draft, source, by.field)}${words}`
  const found = embedded.get(by.within)
  if (!found || found.relation.many) {
    throw new RestError(400, 'PGRST118', `'${by.within}' gives no single row to order by`)
  }
  const { source: other, tied } = reach(draft, source, found.relation)
  return `(select ${fieldOf(draft, other, by.field)} from ${other.sql} where ${tied})${words}`
}

// Embedded tables --------------------------------------------------------------------------------------------

interface Embedded {
  relation: Relation
  join: string
  /** Its part in the list of columns. */
  column: string
  /** Null when there is no row. */
  body: string
  /** Whether a row counts depends on it. */
  decides: boolean
}

function embed(draft: Draft, parent: Source, item: Embedding): Embedded {
  if (!parent.table) throw badQuery(`'${item.name}' cannot be embedded here: these rows belong to no table`)
  const relation = relationTo(draft.catalogue, parent.table, item.name, item.hint)
  const { many } = relation
  if (item.spread && many) {
    throw new RestError(400, 'PGRST119', `'${item.name}' gives several rows, so its columns cannot be spread`)
  }

  const { source, tied } = reach(draft, parent, relation)
  const { rows } = select(draft, source, item.read, { most: many ? draft.maxRows : 1, tied: [tied] })
  const name = `_embedded_${draft.next()}`
  const body = item.spread ? `to_json(${name}.*)` : `${name}.body`
  const label = `as ${quote(item.alias ?? item.name)}`
  const value = `select ${many ? 'json_agg' : 'row_to_json'}(_row.*) as body from (${rows}) as _row`
  return {
    relation,
    join:
      ` ${item.inner ? 'join' : 'left join'} lateral (${item.spread ? rows : value}) as ${name}` +
      ` on ${item.inner && !item.spread ? `${body} is not null` : 'true'}`,
    column: item.spread ? `${name}.*` : many ? `coalesce(${body}, '[]') ${label}` : `${body} ${label}`,
    body,
    decides: item.inner,
  }
}

/** The rows at the other end of a relation, and what ties them to the row around them. */
function reach(draft: Draft, parent: Source, { target, pairs, joining }: Relation) {
  const { schema } = parent.table!
  const number = draft.next()
  // Longer names would be cut to the same one.
  const alias = `${target.slice(0, 40)}_${number}`
  const table = draft.catalogue.tables.find((table) => table.schema === schema && table.name === target)
  const source: Source = { sql: `${tableAs(schema, target, alias)}`, alias, table, used: new Set() }
  if (!joining) return { source, tied: equal(alias, pairs, parent) }

  const between: Source = {
    sql: '',
    alias: `${joining.table.slice(0, 40)}_${number}_joining`,
    used: new Set(),
  }
  source.sql += ` join ${tableAs(schema, joining.table, between.alias)} on ${equal(alias, pairs, between)}`
  return { source, tied: equal(between.alias, joining.pairs, parent) }
}

const tableAs = (schema: string, name: string, alias: string) =>
  `${nameOf({ schema, name } as Table)} as ${quote(alias)}`

function equal(alias: string, pairs: [string, string][], other: Source): string {
  return pairs
    .map(([name, source]) => {
      other.used.add(source)
      return `${quote(alias)}.${quote(name)} = ${quote(other.alias)}.${quote(source)}`
    })
    .join(' and ')
}
