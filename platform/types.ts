import { writeFile } from 'node:fs/promises'
import type { Database } from './ground.ts'
import { type Catalogue, catalogueOf, type RemoteFunction, type Table } from './rest/catalogue.ts'

/** Writes the types of the migrated database for the page's client. */
export async function writeTypes(database: Database, file: string, schemas?: string[]): Promise<void> {
  await writeFile(file, await typesText(database, schemas))
}

/** The same text for the same schema, so that a check can tell a stale file. */
export async function typesText(database: Database, schemas = ['public']): Promise<string> {
  const catalogue = await catalogueOf(database, schemas).current()
  return `export type Json = string | number | boolean | null | { [key: string]: Json | undefined } | Json[]

export type Database = ${record(schemas.map((schema) => [schema, schemaOf(catalogue, schema)]))}
`
}

/** A type, or the members of one. */
type Shape = string | [name: string, shape: Shape][]

function schemaOf(catalogue: Catalogue, schema: string): Shape {
  const here = <T extends { schema: string }>(things: T[]) =>
    things.filter((thing) => thing.schema === schema)
  // An argument without a name cannot be given over HTTP.
  const callable = here(catalogue.functions).filter((called) => called.arguments.every(({ name }) => name))
  const [tables, views] = [false, true].map((view) =>
    here(catalogue.tables).filter((table) => table.view === view),
  )
  return [
    ['Tables', tables!.map((table) => [table.name, tableOf(catalogue, table)])],
    ['Views', views!.map((table) => [table.name, tableOf(catalogue, table)])],
    ['Functions', uniqueNames(callable).map((it) => [it.name, functionOf(catalogue, it)])],
    ['Enums', here(catalogue.enums).map(({ name, values }) => [name, values.map(quoted).join(' | ')])],
    ['CompositeTypes', []],
  ]
}

function tableOf(catalogue: Catalogue, table: Table): Shape {
  const columns = [...table.columns].sort(byName)
  const typed = ({ type, nullable }: (typeof columns)[number]) =>
    `${typeOf(catalogue, type)}${nullable || table.view ? ' | null' : ''}`
  const writable = columns.map((column): [string, Shape] => {
    const always = column.filled === 'always'
    const optional = always || column.nullable || column.filled !== 'never'
    return [`${column.name}${optional ? '?' : ''}`, always ? 'never' : typed(column)]
  })
  return [
    ['Row', columns.map((column) => [column.name, typed(column)])],
    ['Insert', writable],
    ['Update', writable.map(([name, type]) => [name.endsWith('?') ? name : `${name}?`, type])],
    ['Relationships', relationshipsOf(catalogue, table)],
  ]
}

function relationshipsOf({ keys }: Catalogue, table: Table): Shape {
  const own = keys.filter(({ schema, from }) => schema === table.schema && from === table.name)
  const list = (names: string[]) => `[${names.map(quoted).join(', ')}]`
  const told = own.map(
    (key) =>
      `{ foreignKeyName: ${quoted(key.name)}; columns: ${list(key.columns)}; isOneToOne: ${key.unique}; ` +
      `referencedRelation: ${quoted(key.to)}; referencedColumns: ${list(key.targets)} }`,
  )
  return told.length > 0 ? `[\n${told.map((line) => `          ${line},\n`).join('')}        ]` : '[]'
}

function functionOf(catalogue: Catalogue, called: RemoteFunction): Shape {
  // An argument takes null wherever SQL does.
  const inputs = [...called.arguments]
    .sort(byName)
    .map(({ name, type, optional }): [string, Shape] => [
      `${name}${optional ? '?' : ''}`,
      `${typeOf(catalogue, type)} | null`,
    ])
  const shape: Shape = [
    ['Args', inputs.length > 0 ? inputs : 'Record<PropertyKey, never>'],
    ['Returns', resultOf(catalogue, called)],
  ]
  if (called.table) {
    const { table, set } = called
    shape.push([
      'SetofOptions',
      `{ from: '*'; to: ${quoted(table)}; isOneToOne: ${!set}; isSetofReturn: ${set} }`,
    ])
  }
  return shape
}

function resultOf(catalogue: Catalogue, called: RemoteFunction): string {
  const { gives, schema, table, results, set, type } = called
  if (gives === 'nothing') return 'undefined'
  let one = typeOf(catalogue, type)
  if (gives === 'row') {
    one = table
      ? `Database[${quoted(schema)}]['Tables'][${quoted(table)}]['Row']`
      : `{ ${results.map(({ name, type }) => `${keyed(name)}: ${typeOf(catalogue, type)}`).join('; ')} }`
    if (!table && results.length === 0) one = 'Record<string, unknown>'
  }
  return set ? `${one}[]` : one
}

const types: Record<string, string> = {
  boolean: 'boolean',
  smallint: 'number',
  integer: 'number',
  bigint: 'number',
  real: 'number',
  'double precision': 'number',
  numeric: 'number',
  json: 'Json',
  jsonb: 'Json',
  void: 'undefined',
}

/** Everything that is neither number nor JSON travels as text. */
function typeOf(catalogue: Catalogue, sql: string): string {
  if (sql.endsWith('[]')) {
    const item = typeOf(catalogue, sql.slice(0, -2))
    return item.includes(' ') ? `(${item})[]` : `${item}[]`
  }
  const found = catalogue.enums.find(({ schema, name }) => `${schema}.${name}` === sql)
  if (found) return `Database[${quoted(found.schema)}]['Enums'][${quoted(found.name)}]`
  return types[sql.replace(/\(.*\)/, '')] ?? 'string'
}

const byName = (a: { name: string }, b: { name: string }) => (a.name < b.name ? -1 : 1)
const uniqueNames = (functions: RemoteFunction[]) =>
  functions.filter(({ name }, i) => functions.findIndex((other) => other.name === name) === i)
const quoted = (text: string) => `'${text.replace(/['\\]/g, '\\$&')}'`

/** A member's name; a question mark at the end says that it may be left out. */
function keyed(name: string): string {
  const [, plain = '', optional = ''] = /^(.*?)(\??)$/.exec(name)!
  return `${/^[\w$]+$/.test(plain) && !/^\d/.test(plain) ? plain : quoted(plain)}${optional}`
}

function record(members: [string, Shape][], indent = ''): string {
  if (members.length === 0) return 'Record<never, never>'
  const deeper = `${indent}  `
  const lines = members.map(
    ([name, shape]) =>
      `${deeper}${keyed(name)}: ${typeof shape === 'string' ? shape : record(shape, deeper)}\n`,
  )
  return `{\n${lines.join('')}${indent}}`
}
