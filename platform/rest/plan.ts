/*
 * Turns a read, a count, a write or a function call into one SQL statement with its bound values.
 * A planner opens a draft, the fragments bind their values into that shared draft while the text
 * is put together, and the finished text leaves with `work.values`. Reads go through `select` and
 * `answer`, which packs the rows into one JSON text beside their number. Writes, and functions
 * that give rows, come first as a with-query, `_written` or `_called`, which `answer` then reads
 * like a table.
 */
import type { Catalogue, Column, RemoteFunction, Table } from './catalogue.ts'
import { conditionOf } from './conditions.ts'
import { RestError } from './errors.ts'
import type { Filter, Read } from './parse.ts'
import { select } from './select.ts'
import { type Draft, draft, nameOf, quote, type Source, sourceOf } from './sql.ts'

/** One statement. It gives `body`, the rows as JSON text, and `rows`, their number; with a count also `total`. */
export interface Plan {
  text: string
  values: unknown[]
}

export interface Options {
  /** Count what matches, not only what is sent. */
  total: boolean
  maxRows: number
}

export function planRead(
  catalogue: Catalogue,
  table: Table,
  request: Read,
  { total, maxRows }: Options,
): Plan {
  const work = draft(catalogue, maxRows)
  return { text: answer(work, sourceOf(table), request, maxRows, total), values: work.values }
}

/** How many rows match, and how many of them a reading would send. */
export function planCount(catalogue: Catalogue, table: Table, request: Read, { maxRows }: Options): Plan {
  const work = draft(catalogue, maxRows)
  // A value that is bound must be used, so what decides nothing is left out.
  const items = request.items.filter(
    (item) => item.kind === 'embedding' && (item.inner || asksFor(request.filters, item.alias ?? item.name)),
  )
  // The order is dropped because it cannot change a number. Limit and offset are left out too, so
  // that `total` counts what matches as a whole; they are applied by arithmetic below.
  const deciding = { items, filters: request.filters, order: [] }
  const { matching } = select(work, sourceOf(table), deciding, { most: maxRows })
  const { limit = maxRows, offset = 0 } = request
  // With 4 matches, offset 3, limit 2 and a cap of 3, `least(4 - 3, 2)` gives 1 row. Offset 9
  // would give -5, which `greatest` lifts to 0.
  return {
    text: `select total, greatest(0, least(total - ${offset}, ${Math.min(limit, maxRows)}))::int as rows
      from (select count(*)::int as total ${matching}) as counted`,
    values: work.values,
  }
}

/**
 * Groups are searched to their full depth, since a test on an embedding may sit inside an `or`. An
 * alias replaces the name: for `a:author_id(name)` the filter has to say `a`.
 */
const asksFor = (filters: Filter[], name: string): boolean =>
  filters.some((filter) =>
    filter.kind === 'group' ? asksFor(filter.filters, name) : filter.field.name === name,
  )

function answer(work: Draft, source: Source, request: Read, most: number, total: boolean): string {
  // Both fragments come from one `select` call, so the count shares the values bound for the rows.
  const { rows, matching } = select(work, source, request, { most })
  const counted = total ? `, (select count(*)::int ${matching}) as total` : ''
  // `json_agg` over no rows gives null, so without `coalesce` an empty answer would be null in
  // place of an empty list.
  return `select coalesce(json_agg(_row.*), '[]')::text as body, count(*)::int as rows${counted} from (${rows}) as _row`
}

// Writing ----------------------------------------------------------------------------------------------------

/** What the body of a write holds: its text goes to the database as it came, so that numbers keep their digits. */
export interface Posted {
  json: string
  columns: string[]
}

interface Insert extends Posted {
  /** Columns that tell a duplicate, and what to do with one. */
  duplicates?: { columns: string[]; merge: boolean }
  /** Left-out columns get their default in place of null. */
  defaults: boolean
}

/** Rows that changed in place of being added are told as `changed`. */
export function planInsert(catalogue: Catalogue, table: Table, insert: Insert, back?: Read): Plan {
  // Writes are planned without a cap, so what comes back is not cut at `maxRows`.
  const work = draft(catalogue, Number.POSITIVE_INFINITY)
  const names = insert.columns.map(quote)
  // For `[{}, {}]` there are no names: the column list vanishes and the select list is empty, yet
  // two records still come from the body, so two rows of defaults are added.
  const into = names.length > 0 ? `(${names.join(', ')})` : ''
  const rows = insert.defaults
    ? `select ${insert.columns.map((name) => orDefault(table, name)).join(', ')} ${elementsOf(work, table, insert)}`
    : `select ${names.join(', ')} from ${recordsOf(work, table, insert)}`
  const statement = `insert into ${nameOf(table)} as ${quote(table.name)} ${into} ${rows} ${conflict(table, insert)}`
  return write(work, table, statement, back)
}

export function planUpdate(
  catalogue: Catalogue,
  table: Table,
  posted: Posted,
  request: Read,
  back?: Read,
): Plan {
  const work = draft(catalogue, Number.POSITIVE_INFINITY)
  const sets = posted.columns.map((name) => `${quote(name)} = _posted.${quote(name)}`).join(', ')
  // This also refuses a posted name that the table lacks, by way of `columnOf`, before the filters
  // are looked at.
  const records = recordsOf(work, table, posted)
  const statement = `update ${nameOf(table)} as ${quote(table.name)} set ${sets} from ${records} ${where(work, table, request)}`
  return write(work, table, statement, back)
}

export function planDelete(catalogue: Catalogue, table: Table, request: Read, back?: Read): Plan {
  const work = draft(catalogue, Number.POSITIVE_INFINITY)
  const statement = `delete from ${nameOf(table)} as ${quote(table.name)} ${where(work, table, request)}`
  return write(work, table, statement, back)
}

function write(work: Draft, table: Table, statement: string, back: Read | undefined): Plan {
  // The alias is the one the statement gave its table, so `returning` and the reading of
  // `_written` use the same name. `used` starts empty and is filled while the answer is built.
  const source: Source = {
    sql: `_written as ${quote(table.name)}`,
    alias: table.name,
    table,
    used: new Set(),
  }
  // The filters have done their work in the statement. Applied again they would lose rows: after
  // setting pages to 1 where pages is 200, no changed row still has 200.
  const result = back
    ? answer(work, source, { ...back, filters: [] }, work.maxRows, false)
    : `select '' as body, count(*)::int as rows from _written`
  const changed = `select *, coalesce(nullif(current_setting('response.changed', true), ''), '0')::int as changed`
  // `returned` must run after `answer`, because it reads the columns that were noted in `used` on
  // the way.
  return {
    text: `with _written as (${statement} returning ${returned(source)}) ${changed} from (${result}) as answer`,
    values: work.values,
  }
}

/** Only what is asked back, since a member may have the right to some columns alone. */
function returned({ alias, used }: Source): string {
  if (used.has('*')) return `${quote(alias)}.*`
  // `returning` needs an expression, so with nothing asked back it is the constant 1, which
  // requires no right to read a column.
  return [...used].map((name) => `${quote(alias)}.${quote(name)}`).join(', ') || '1'
}

function where(work: Draft, table: Table, { filters }: Read): string {
  const source = sourceOf(table)
  return filters.length > 0
    ? `where ${filters.map((filter) => conditionOf(work, source, filter)).join(' and ')}`
    : ''
}

function conflict(table: Table, { columns, duplicates }: Insert): string {
  if (!duplicates) return ''
  // Without named columns the primary key tells a duplicate. If there is none either, the target
  // stays empty, which Postgres accepts for `do nothing` but not for `do update`; hence the early
  // way out below.
  const keys = duplicates.columns.length > 0 ? duplicates.columns : table.primaryKey
  const target = keys.length > 0 ? `(${keys.map(quote).join(', ')})` : ''
  if (!duplicates.merge || keys.length === 0 || columns.length === 0)
    return `on conflict ${target} do nothing`
  const sets = columns.map((name) => `${quote(name)} = excluded.${quote(name)}`).join(', ')
  // Asked for each duplicate, which is the one way to tell them from new rows without reading a column.
  const changed = `coalesce(nullif(current_setting('response.changed', true), ''), '0')::int + 1`
  // The condition is there for its side effect. It raises the counter, from unset to 1 and then to
  // 2, and is true because the new value is not empty text. The setting is local to the
  // transaction, and `write` reads it at the end.
  return `on conflict ${target} do update set ${sets} where set_config('response.changed', (${changed})::text, true) <> ''`
}

function recordsOf({ bind }: Draft, table: Table, { json, columns }: Posted): string {
  return `json_to_recordset(${bind(json)}::json) as _posted (${typed(table, columns)})`
}

/**
 * Keeps the element beside its typed record, because the record alone cannot tell a left-out key
 * from a null. It has to be `jsonb`, as the `?` operator does not exist for `json`.
 */
function elementsOf({ bind }: Draft, table: Table, { json, columns }: Posted): string {
  return `from jsonb_array_elements(${bind(json)}::jsonb) as _element, jsonb_to_record(_element) as _posted (${typed(table, columns)})`
}

/** A record needs a column, even if nothing is read from it. */
const typed = (table: Table, columns: string[]) =>
  columns.map((name) => `${quote(name)} ${columnOf(table, name).type}`).join(', ') || '_nothing int'

/**
 * With a default of 100 for pages, `{"title": "One"}` gives 100, while `{"pages": null}` has the
 * key and stays null.
 */
const orDefault = (table: Table, name: string) =>
  `case when _element ? ${literal(name)} then _posted.${quote(name)} else ${columnOf(table, name).default ?? 'null'} end`

const literal = (text: string) => `'${text.replaceAll("'", "''")}'`

function columnOf(table: Table, name: string): Column {
  const column = table.columns.find((column) => column.name === name)
  if (column) return column
  const message = `Could not find the '${name}' column of '${table.name}' in the schema cache`
  throw new RestError(400, 'PGRST204', message)
}

// Remote functions -------------------------------------------------------------------------------------------

export function planCall(
  catalogue: Catalogue,
  called: RemoteFunction,
  { json, columns: given }: Posted,
  request: Read,
  { total, maxRows }: Options,
): Plan {
  const work = draft(catalogue, maxRows)
  const inputs = called.arguments.filter(({ name }) => given.includes(name))
  const types = inputs.map(({ name, type }) => `${quote(name)} ${type}`).join(', ')
  // The body is bound only if an argument is read from it, since a bound value must be used. A
  // call without arguments may therefore come with an empty body.
  const from = inputs.length > 0 ? `from json_to_record(${work.bind(json)}::json) as _given (${types})` : ''
  const passed = inputs.map(
    ({ name, variadic }) => `${variadic ? 'variadic ' : ''}${quote(name)} => _given.${quote(name)}`,
  )
  const call = `${nameOf(called)}(${passed.join(', ')})`

  if (called.gives !== 'row') {
    const { limit = maxRows, offset = 0 } = request
    const value = called.gives === 'nothing' ? `${call}::text` : call
    // `materialized` keeps the call a step of its own, which the planner may not fold into the
    // query around it.
    const results = `with _called as materialized (select ${value} as value ${from})`
    const single = `select coalesce(to_json(value), 'null')::text as body, 1 as rows from _called`
    const list = `select coalesce(json_agg(value), '[]')::text as body, count(*)::int as rows from (select value from _called limit ${Math.min(limit, maxRows)} offset ${offset}) as _row`
    return { text: `${results} ${called.set ? list : single}`, values: work.values }
  }

  // This may find nothing, when the function's row type is not a table of the catalogue; the alias
  // then falls back to the function's name.
  const table = catalogue.tables.find(({ schema, name }) => schema === called.schema && name === called.table)
  const alias = called.table ?? called.name
  const source: Source = { sql: `_called as ${quote(alias)}`, alias, table, used: new Set() }
  const result = answer(work, source, request, maxRows, total)
  const rows = `select _result.* ${from ? `${from},` : 'from'} ${call} as _result`
  return { text: `with _called as (${rows}) ${result}`, values: work.values }
}

/** The function of this name that takes exactly what is given. */
export function functionFor(
  catalogue: Catalogue,
  schema: string,
  name: string,
  given: string[],
): RemoteFunction {
  // A candidate fits when it knows all the given names and those it was not given are optional.
  // With `b` optional, `add_up(a, b)` fits `a` alone and both together, but not `b` alone.
  const fitting = catalogue.functions.filter(
    (candidate) =>
      candidate.schema === schema &&
      candidate.name === name &&
      given.every((key) => candidate.arguments.some((argument) => argument.name === key)) &&
      candidate.arguments.every((argument) => argument.optional || given.includes(argument.name)),
  )
  if (fitting.length === 1) return fitting[0]!
  if (fitting.length > 1) {
    const told = fitting.map(
      (candidate) =>
        `${schema}.${name}(${candidate.arguments.map((a) => `${a.name} => ${a.type}`).join(', ')})`,
    )
    const message = `Could not choose the best candidate function between: ${told.join(', ')}`
    throw new RestError(300, 'PGRST203', message, null, 'Give the functions different names.')
  }
  const called = given.length > 0 ? `(${[...given].sort().join(', ')})` : ' without parameters'
  throw new RestError(
    404,
    'PGRST202',
    `Could not find the function ${schema}.${name}${called} in the schema cache`,
    `Searched for the function ${schema}.${name}${called}, but found none that takes these names.`,
  )
}
