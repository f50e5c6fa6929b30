import type { Catalogue, ForeignKey, Table } from './catalogue.ts'
import { RestError } from './errors.ts'

/** How the rows of one table belong to a row of another. */
export interface Relation {
  target: string
  /** A list of rows, or at most one. */
  many: boolean
  /** This side holds the key. */
  held?: boolean
  /** Columns of the target and what they equal in the row around it, or in the joining table. */
  pairs: [target: string, source: string][]
  /** The table between two others, and what its columns equal in the row around it. */
  joining?: { table: string; pairs: [joining: string, source: string][] }
  /** What names this way when there are several. */
  hints: string[]
  told: string
}

/** The one way from a table to what the request calls `name`: a table, or the column or key that leads to it. */
export function relationTo(
  catalogue: Catalogue,
  table: Table,
  name: string,
  hint: string | undefined,
): Relation {
  const all = relationsOf(catalogue, table)
  const found = all.filter(
    // Between rows of one table its name means those that point here, as answers do to a comment.
    (way) => way.target === name && !(way.held && name === table.name) && (!hint || way.hints.includes(hint)),
  )
  if (found.length === 0) found.push(...all.filter((way) => way.held && way.hints.includes(name)))

  if (found.length === 1) return found[0]!
  if (found.length === 0) {
    throw new RestError(
      400,
      'PGRST200',
      `Could not find a relationship between '${table.name}' and '${name}' in the schema cache`,
      `No foreign key${hint ? ` '${hint}'` : ''} joins '${table.name}' and '${name}' in the schema '${table.schema}'.`,
    )
  }
  throw new RestError(
    300,
    'PGRST201',
    `Could not embed because more than one relationship was found for '${table.name}' and '${name}'`,
    found.map(({ told, many }) => ({
      cardinality: many ? 'to many' : 'to one',
      embedding: `${table.name} with ${name}`,
      relationship: told,
    })),
    `Say which one is meant: ${found.map(({ hints }) => `'${name}!${hints[0]}'`).join(', ')}.`,
  )
}

function relationsOf({ keys, tables }: Catalogue, { schema, name }: Table): Relation[] {
  const here = keys.filter((key) => key.schema === schema)
  const held = here.filter((key) => key.from === name)
  const pointing = here.filter((key) => key.to === name)

  const outward = held.map((key) => ({
    target: key.to,
    many: false,
    held: true,
    pairs: zip(key.targets, key.columns),
    hints: hintsOf(key),
    told: toldOf(key),
  }))
  const inward = pointing.map((key) => ({
    target: key.from,
    many: !key.unique,
    pairs: zip(key.columns, key.targets),
    hints: hintsOf(key),
    told: toldOf(key),
  }))
  // A table joins two others when both keys are part of its primary key.
  const across = pointing
    .filter((near) => near.inPrimaryKey && tables.some((table) => table.name === near.from))
    .flatMap((near) =>
      here
        .filter((far) => far.from === near.from && far !== near && far.inPrimaryKey)
        .map((far) => ({
          target: far.to,
          many: true,
          pairs: zip(far.targets, far.columns),
          joining: { table: near.from, pairs: zip(near.columns, near.targets) },
          hints: [near.from, far.name],
          told: `${near.from} using ${near.name} and ${far.name}`,
        })),
    )
  return [...outward, ...inward, ...across]
}

const hintsOf = (key: ForeignKey) => [key.name, ...(key.columns.length === 1 ? key.columns : [])]
const toldOf = (key: ForeignKey) =>
  `${key.name} using ${key.from}(${key.columns.join(', ')}) and ${key.to}(${key.targets.join(', ')})`
const zip = (left: string[], right: string[]) => left.map((name, i): [string, string] => [name, right[i]!])
