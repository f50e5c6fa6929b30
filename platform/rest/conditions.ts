/*
 * Turns parsed filters into SQL conditions. `conditionOf` walks groups recursively and hands
 * single tests to `comparison`, which picks the SQL by operator. Values go through the draft's
 * `bind`, names through `quote`, and operators are looked up in fixed tables, so an unknown one is
 * refused. `fieldOf` also notes each column it writes in `source.used`.
 */
import { badQuery } from './errors.ts'
import { type Field, type Filter, parseList } from './parse.ts'
import { type Draft, quote, type Source } from './sql.ts'

const comparisons: Record<string, string> = {
  eq: '=',
  neq: '<>',
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
  like: '~~',
  ilike: '~~*',
  match: '~',
  imatch: '~*',
  cs: '@>',
  cd: '<@',
  ov: '&&',
  sl: '<<',
  sr: '>>',
  nxr: '&<',
  nxl: '&>',
  adj: '-|-',
  isdistinct: 'is distinct from',
}

/**
 * Written out because SQL takes a keyword after `is`, not a parameter.
 */
const states: Record<string, string> = {
  null: 'null',
  not_null: 'not null',
  true: 'true',
  false: 'false',
  unknown: 'unknown',
}

const searches: Record<string, string> = {
  fts: 'to_tsquery',
  plfts: 'plainto_tsquery',
  phfts: 'phraseto_tsquery',
  wfts: 'websearch_to_tsquery',
}

/** A filter as SQL. `embedded` gives the value of an embedded table, which may be asked whether it is there. */
export function conditionOf(
  draft: Draft,
  source: Source,
  filter: Filter,
  embedded: (name: string) => string | undefined = () => undefined,
): string {
  if (filter.kind === 'group') {
    // Each part brings its own brackets, so mixed groups keep their meaning: `(x) or ((y) and
    // (z))`.
    const parts = filter.filters.map((part) => conditionOf(draft, source, part, embedded))
    return negated(filter.not, parts.join(` ${filter.join} `))
  }
  const { field, not, operator, value } = filter
  // A column wins over an embedded table of the same name, and a name with JSON steps is always a
  // column.
  const there = field.steps.length === 0 && !columnNamed(source, field.name) && embedded(field.name)
  const left = there || fieldOf(draft, source, field)
  return negated(not, comparison(draft, source, left, filter, operator, value))
}

const negated = (not: boolean, sql: string) => (not ? `not (${sql})` : `(${sql})`)

function comparison(
  { bind }: Draft,
  source: Source,
  left: string,
  { field, modifier }: { field: Field; modifier?: string },
  operator: string,
  value: string,
): string {
  if (operator === 'is') {
    const state = states[value.toLowerCase()]
    if (!state) throw badQuery(`"is" takes null, not_null, true, false or unknown, not "${value}"`)
    return `${left} is ${state}`
  }
  if (operator === 'in') return `${left} = any (${bind(parseList(value))})`

  const search = searches[operator]
  if (search) {
    // `to_tsvector` does not take a tsvector, so such a column is compared as it stands; a JSON
    // step out of a column never counts as one.
    const isVector = columnNamed(source, field.name)?.type === 'tsvector' && field.steps.length === 0
    const language = modifier ? `${bind(modifier)}::regconfig, ` : ''
    return `${isVector ? left : `to_tsvector(${language}${left})`} @@ ${search}(${language}${bind(value)})`
  }

  const sign = comparisons[operator]
  if (!sign) throw badQuery(`There is no filter "${operator}"`)
  // Only `like` and `ilike` end this way: `*foo*` becomes `%foo%`, while in `match` a star keeps
  // its meaning as a regular expression.
  const right = bind(operator.endsWith('like') ? value.replaceAll('*', '%') : value)
  if (!modifier) return `${left} ${sign} ${right}`
  if (modifier !== 'any' && modifier !== 'all')
    throw badQuery(`"${operator}" cannot be combined with "${modifier}"`)
  // The value must be an array as PostgreSQL writes it: `eq(any).{1,2}` holds for 1 and for 2.
  return `${left} ${sign} ${modifier} (${right})`
}

const columnNamed = ({ table }: Source, name: string) => table?.columns.find((column) => column.name === name)

/** A column, or what its JSON holds at the end of the steps. */
export function fieldOf({ bind }: Draft, source: Source, { name, steps }: Field): string {
  source.used.add(name)
  const column = `${quote(source.alias)}.${quote(name)}`
  if (steps.length === 0) return column
  const type = columnNamed(source, name)?.type
  // The arrows work on JSON only, so other types, and columns whose type is not known, are
  // converted first.
  const start = type === 'json' || type === 'jsonb' ? column : `to_jsonb(${column})`
  // Whole numbers are cast to int to pick from an array: `tags->0` takes the first element,
  // `tags->a` the key `a`.
  return steps.reduce(
    (sql, { key, asText }) =>
      `${sql} ${asText ? '->>' : '->'} ${bind(key)}::${/^-?\d+$/.test(key) ? 'int' : 'text'}`,
    start,
  )
}
