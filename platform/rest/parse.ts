/*
 * Reads the query language of a REST address into a tree of items, filters and order, without
 * looking at the schema. `parseQuery` reads `select` first, because the other parameters may name
 * tables embedded there, and then applies each of them to the `Read` it belongs to. The parsing
 * functions pass one `Reader` along and each consumes its piece, so the order of their calls is
 * the grammar. Text that does not fit ends in a `RestError` with status 400.
 */
import { badQuery, RestError } from './errors.ts'

/** What a request asks to read, of a table or of a table within it. */
export interface Read {
  /**
   * Empty for an embedding with nothing in its brackets, such as `author()`.
   */
  items: Item[]
  filters: Filter[]
  order: Order[]
  limit?: number
  offset?: number
}

export type Item =
  { kind: 'all' } | { kind: 'column'; field: Field; alias?: string; cast?: string } | Embedding

export interface Embedding {
  kind: 'embedding'
  name: string
  alias?: string
  /** A foreign key, a column or a joining table that tells which way is meant. */
  hint?: string
  /** Rows without a match are left out. */
  inner: boolean
  /** Its columns stand among those of the row around it. */
  spread: boolean
  read: Read
}

export interface Field {
  name: string
  /** Steps into a JSON value; the last may give text. */
  steps: { key: string; asText: boolean }[]
}

/**
 * The operator is not checked here and the value is still text: `(1,2)` after `in` is taken apart
 * only when the SQL is written.
 */
export type Filter =
  | { kind: 'test'; field: Field; not: boolean; operator: string; modifier?: string; value: string }
  | { kind: 'group'; join: 'and' | 'or'; not: boolean; filters: Filter[] }

export interface Order {
  field: Field
  /** The embedded table whose column it is. */
  within?: string
  descending: boolean
  nulls?: 'first' | 'last'
}

/** Reads the query of an address. */
export function parseQuery(given: [string, string][]): Read {
  const select = given.find(([name]) => name === 'select')?.[1]
  const read = emptyRead(select?.trim() ? parseSelect(select) : [{ kind: 'all' }])
  // Filters of the same name add up, whereas a later `order`, `limit` or `offset` replaces the
  // earlier one.
  for (const [name, value] of given) {
    if (name === 'select' || name === 'columns' || name === 'on_conflict') continue
    const path = splitPath(name)
    const last = path.pop()!
    // The last `pop` also takes `not` off the path: `author.not.or` leaves `author` as path and
    // `or` as name. It runs only if the tests before it hold.
    const not = path.at(-1) === 'not' && /^(and|or)$/.test(last) && path.pop() !== undefined
    apply(path.reduce(embedded, read), last, value, not)
  }
  return read
}

const emptyRead = (items: Item[]): Read => ({ items, filters: [], order: [] })

function embedded(read: Read, name: string): Read {
  // An alias takes the place of the name: `writer:author(name)` is found as `writer`, not as
  // `author`.
  const found = read.items.find(
    (item): item is Embedding => item.kind === 'embedding' && (item.alias ?? item.name) === name,
  )
  if (!found) {
    const message = `'${name}' is not an embedded resource in this request`
    throw new RestError(400, 'PGRST108', message, null, `Verify that '${name}' is included in 'select'.`)
  }
  return found.read
}

function apply(read: Read, name: string, value: string, not: boolean) {
  if (name === 'order') read.order = parseOrder(value)
  else if (name === 'limit') read.limit = parseCount(name, value)
  else if (name === 'offset') read.offset = parseCount(name, value)
  else if (name === 'and' || name === 'or') {
    const text = reader(value)
    read.filters.push({ kind: 'group', join: name, not, filters: filterList(text) })
    // Refuses anything behind the closing bracket.
    text.end()
  } else {
    const text = reader(name)
    const field = fieldOf(text)
    text.end()
    read.filters.push(testOf(field, value))
  }
}

function parseCount(name: string, value: string): number {
  // Fifteen digits stay below 2 ** 53, so the number is exact.
  if (!/^\d{1,15}$/.test(value)) throw badQuery(`"${name}" takes a whole number, not "${value}"`)
  return Number(value)
}

/** Cuts `author.name` at its dots, except within quotes and behind the arrow of a JSON step. */
const splitPath = (name: string) => name.match(/(?:"(?:[^"\\]|\\.)*"|->.*|[^."])+/g) ?? [name]

// Pieces of the language -------------------------------------------------------------------------------------

interface Reader {
  /** The match of a sticky expression at this place, if there is one. */
  take(expression: RegExp): RegExpExecArray | null
  expect(expression: RegExp): RegExpExecArray
  end(): void
  /** Reads what stands in brackets within others. No page needs so many; thousands would exhaust the stack. */
  deeper<Part>(read: (text: Reader) => Part): Part
}

/** Reads a text from left to right. */
function reader(text: string): Reader {
  let at = 0
  let depth = 0
  const fail = () => badQuery(`Could not read "${text}" from character ${at + 1} on`)
  return {
    take(expression) {
      // Expressions need the `y` flag to match exactly here. A miss leaves `at` where it was, so
      // callers can try one form after another.
      expression.lastIndex = at
      const match = expression.exec(text)
      if (match) at = expression.lastIndex
      return match
    },
    expect(expression) {
      const match = this.take(expression)
      if (!match) throw fail()
      return match
    },
    end() {
      if (at < text.length) throw fail()
    },
    deeper(read) {
      // Fifty levels pass, the next is refused. The count goes down only on success, since a
      // failure ends the whole reading.
      if (++depth > 50) throw badQuery('Brackets are nested too deeply')
      const part = read(this)
      depth--
      return part
    },
  }
}

const unquote = (text: string) => text.replace(/\\(.)/gs, '$1')

function nameOf(text: Reader): string {
  // A plain name ends at punctuation or an arrow, but a single hyphen belongs to it, as in
  // `first-name`. Other characters need quotes.
  const [, quoted, plain] = text.expect(/\s*(?:"((?:[^"\\]|\\.)*)"|((?:(?!->)[^"\\,.:()!])+))\s*/y)
  return quoted === undefined ? plain!.trim() : unquote(quoted)
}

/**
 * `data->items->>"a.b"` gives the name `data` and the steps `items` as JSON and `a.b` as text.
 * What follows is left to the caller.
 */
function fieldOf(text: Reader): Field {
  const field: Field = { name: nameOf(text), steps: [] }
  for (let step = text.take(/->(>?)/y); step; step = text.take(/->(>?)/y)) {
    const [key] = text.expect(/"(?:[^"\\]|\\.)*"|(?:(?!->)[^,.:()])+/y)
    field.steps.push({
      key: key.startsWith('"') ? unquote(key.slice(1, -1)) : key,
      asText: step[1] === '>',
    })
  }
  return field
}

function parseSelect(value: string): Item[] {
  const text = reader(value)
  const items = itemList(text)
  text.end()
  return items
}

function itemList(text: Reader): Item[] {
  const items: Item[] = []
  // Looks ahead without consuming the bracket, which the caller still expects. After a comma an
  // item is required, so `a,` is refused.
  if (text.take(/\s*(?=\)|$)/y)) return items
  do items.push(itemOf(text))
  while (text.take(/\s*,/y))
  return items
}

function itemOf(text: Reader): Item {
  if (text.take(/\s*\*\s*/y)) return { kind: 'all' }
  const spread = text.take(/\s*\.\.\./y) !== null
  let field = fieldOf(text)
  let alias: string | undefined
  // One colon marks an alias, two a cast: `total:amount::text` has the alias `total`, the field
  // `amount` and the cast `text`. Only here does it turn out that the first name was an alias.
  if (text.take(/:(?!:)/y)) {
    alias = field.name
    field = fieldOf(text)
  }

  const item: Embedding = {
    kind: 'embedding',
    name: field.name,
    alias,
    inner: false,
    spread,
    read: emptyRead([]),
  }
  let hinted = false
  // Marks may come in any order, as in `author!inner!key(name)`. `left` is the default and leaves
  // no trace; of several hints the last one counts.
  while (text.take(/!/y)) {
    hinted = true
    const hint = nameOf(text)
    if (hint === 'inner') item.inner = true
    else if (hint !== 'left') item.hint = hint
  }
  if (text.take(/\(/y)) {
    item.read.items = text.deeper(itemList)
    text.expect(/\s*\)\s*/y)
    return item
  }
  // No bracket was found just above, so this throws: hints and spreads make sense only for
  // embedded tables.
  if (hinted || spread) text.expect(/\(/y)

  const cast = text.take(/::\s*([\w ]+(?:\[\])?)\s*/y)?.[1]?.trim()
  return { kind: 'column', field, alias, cast }
}

/**
 * `author(name).desc.nullslast` orders by `name` within `author`, descending, with nulls last.
 */
function parseOrder(value: string): Order[] {
  const text = reader(value)
  const order: Order[] = []
  do {
    const outer = fieldOf(text)
    const inner = text.take(/\(/y) && fieldOf(text)
    if (inner) text.expect(/\)/y)
    // Matches even if no words follow. A wrong one such as `.down` stays unread and is refused by
    // `end`.
    const words = text.expect(/(?:\.(asc|desc))?(?:\.nulls(first|last))?\s*/y)
    order.push({
      field: inner ?? outer,
      within: inner ? outer.name : undefined,
      descending: words[1] === 'desc',
      nulls: words[2] as Order['nulls'],
    })
  } while (text.take(/,/y))
  text.end()
  return order
}

/** `[not.]operator[(modifier)].value`, where the value runs to the end. */
function testOf(field: Field, condition: string): Filter {
  // `not.in.(1,2)` gives `not`, the operator `in` and the value `(1,2)`. The `s` flag lets a value
  // run over several lines.
  const match = /^(not\.)?(\w+)(?:\((\w+)\))?\.(.*)$/s.exec(condition)
  if (!match) throw badQuery(`"${condition}" is no filter: write it as operator.value`)
  const [, not, operator, modifier, value] = match
  return { kind: 'test', field, not: not !== undefined, operator: operator!, modifier, value: value! }
}

/** `(a.eq.1,and(b.gt.2,c.is.null))`, where a value ends at a comma or bracket unless it is quoted. */
function filterList(text: Reader): Filter[] {
  const filters: Filter[] = []
  text.expect(/\s*\(/y)
  do {
    // The bracket must follow, so a column called `and` can still be tested, as in `and.eq.1`.
    const group = text.take(/\s*(not\.)?(and|or)(?=\s*\()/y)
    if (group) {
      const join = group[2] as 'and' | 'or'
      filters.push({ kind: 'group', join, not: group[1] !== undefined, filters: text.deeper(filterList) })
    } else {
      const field = fieldOf(text)
      const [, start] = text.expect(/\.((?:not\.)?\w+(?:\(\w+\))?\.)/y)
      // A list in round or curly brackets is taken whole, since its commas do not end the value.
      // It keeps its brackets and quotes for whoever reads it later.
      const list = text.take(/\((?:"(?:[^"\\]|\\.)*"|[^")])*\)|\{(?:"(?:[^"\\]|\\.)*"|[^"}])*\}/y)
      // Quotes count only if they enclose the whole value; `"a"b` is taken as it stands.
      const quoted = list ? null : text.take(/"((?:[^"\\]|\\.)*)"(?=[,)])/y)
      const value = list?.[0] ?? (quoted ? unquote(quoted[1]!) : text.expect(/[^,)]*/y)[0])
      // Put together again, the condition has the same form as one from a parameter of its own, so
      // `testOf` serves both.
      filters.push(testOf(field, start + value))
    }
  } while (text.take(/\s*,/y))
  text.expect(/\s*\)\s*/y)
  return filters
}

/** The values of `(a,"b,c")`. */
export function parseList(value: string): string[] {
  const text = reader(value)
  const values: string[] = []
  text.expect(/\s*\(\s*/y)
  // Without this, `()` would give one empty value instead of none.
  if (text.take(/\)\s*$/y)) return values
  do {
    // Quotes keep commas and brackets within a value. Plain values are not trimmed, so `(a, b)`
    // gives `a` and ` b`.
    const [, quoted, plain] = text.expect(/"((?:[^"\\]|\\.)*)"(?=[,)])|([^,)]*)/y)
    values.push(quoted === undefined ? plain! : unquote(quoted))
  } while (text.take(/,/y))
  text.expect(/\)\s*$/y)
  return values
}

/** The names of `"a","b"`. */
export function parseNames(value: string): string[] {
  const text = reader(value)
  const names: string[] = []
  // Quotes may be left out, and spaces around a name are dropped.
  do names.push(nameOf(text))
  while (text.take(/,/y))
  text.end()
  return names
}
