/*
 * Answers requests for tables and remote functions by turning each into SQL and the row it yields
 * into an HTTP response. The request is read, then matched against the catalogue to give a `Work`:
 * a plan together with the function that answers from its result. That function runs inside the
 * transaction, so an error thrown while answering also undoes what the statement wrote. The
 * catalogue is shared between requests and may lag behind the database, which is why a failed
 * request can be planned a second time.
 */
import { type Context, Hono } from 'hono'
import { type Caller, type Ground, TokenError } from '../ground.ts'
import { shownToken } from '../tokens.ts'
import { type Catalogue, catalogueOf, type Table } from './catalogue.ts'
import { asRestError, mayBeOutdated, notOneRow, RestError } from './errors.ts'
import { parseNames, parseQuery, type Read } from './parse.ts'
import {
  functionFor,
  type Options,
  type Plan,
  planCall,
  planCount,
  planDelete,
  planInsert,
  planRead,
  planUpdate,
} from './plan.ts'
import { type Asked, isRead, postedArguments, postedRows, readRequest } from './request.ts'

/** Tables and remote functions over HTTP. Each request is one statement in one transaction of its caller. */
export function restService(ground: Ground): Hono {
  const { database, settings } = ground
  const { visitorRole, schemas, maxRows } = settings
  const catalogue = catalogueOf(database, schemas)

  // `choose` runs inside the attempt because its plan depends on the catalogue: the second try
  // must plan anew. The caller and the request are read once, outside, and serve both tries.
  const answer =
    (choose: (asked: Asked, catalogue: Catalogue, maxRows: number) => Work) => async (c: Context) => {
      // Stays the visitor's role if the token is refused, so `asRestError` then treats the failure
      // as a visitor's.
      let role = visitorRole
      try {
        const caller = await callerOf(ground, c)
        role = caller.role
        const asked = await readRequest(c, schemas)
        const attempt = async () => {
          const known = await catalogue.current()
          return run(caller, asked, choose(asked, known, maxRows), known.before)
        }
        // One retry at most, and only if the refresh reports success; an error of the second try
        // goes to the outer `catch`.
        return await attempt().catch(async (error) => {
          if (mayBeOutdated(error) && (await catalogue.refresh())) return attempt()
          throw error
        })
      } catch (error) {
        const refusal = asRestError(error, role === visitorRole)
        if (!refusal) throw error
        // The cast only satisfies the type of `c.json`; the status sent is the refusal's own.
        return c.json(refusal.body, refusal.status as 400)
      }
    }

  const run = (caller: Caller, asked: Asked, { plan, readOnly, respond }: Work, before: string | null) =>
    database.asCaller(
      caller,
      async (query) => {
        // Runs in the same transaction ahead of the statement, so if it raises an error the
        // statement is not reached.
        if (before) await query(`select ${before}()`, [])
        const [result] = await query<Result>(plan.text, plan.values)
        // Before the commit: an answer that is refused leaves nothing behind.
        return respond(result!)
      },
      { readOnly, schema: asked.schema, request: asked },
    )

  const service = new Hono()
  // All methods are let in, so that unsupported ones get a 405 in the API's own error format from
  // the functions below.
  service.all('/rpc/:name', answer(callFunction))
  service.all('/:name', answer(useTable))
  return service
}

/**
 * No token means the visitor; a token that is refused means 401, never a quiet fall back to the
 * visitor. Errors other than `TokenError` pass through unchanged.
 */
async function callerOf({ caller, settings }: Ground, c: Context): Promise<Caller> {
  const token = shownToken(c.req.raw.headers)
  if (token === undefined) return { role: settings.visitorRole, claims: { role: settings.visitorRole } }
  try {
    return await caller(token)
  } catch (error) {
    if (!(error instanceof TokenError)) throw error
    throw error.reason === 'expired'
      ? new RestError(401, 'PGRST303', 'JWT expired')
      : new RestError(401, 'PGRST301', error.message)
  }
}

/** What a request comes to: a statement and the way from its result to an answer. */
interface Work {
  plan: Plan
  readOnly: boolean
  /**
   * May throw to refuse the result, as it is called before the commit.
   */
  respond(result: Result): Response
}

interface Result {
  /**
   * JSON text, passed on without being parsed. For rows it is a list, which is why brackets can be
   * cut off below.
   */
  body: string
  rows: number
  total?: number
  changed?: number
}

// Tables -----------------------------------------------------------------------------------------------------

function useTable(asked: Asked, catalogue: Catalogue, maxRows: number): Work {
  const { name, schema, prefers } = asked
  const table = catalogue.tables.find((table) => table.schema === schema && table.name === name)
  if (!table) {
    throw new RestError(404, 'PGRST205', `Could not find the table '${schema}.${name}' in the schema cache`)
  }
  const request = parseQuery(asked.parameters)
  if (isRead(asked)) return readTable(asked, catalogue, table, request, maxRows)

  // Undefined tells the plan that no rows are wanted back. An update then answers 204 instead of
  // 200.
  const back = prefers.get('return') === 'representation' ? request : undefined
  const respond = (status: number) => (result: Result) =>
    written(asked, result, back ? status : status === 200 ? 204 : status)
  switch (asked.method) {
    case 'POST':
      return insert(asked, catalogue, table, back)
    case 'PATCH': {
      const posted = postedRows(asked)
      requireFilter(request, 'UPDATE')
      // An update that sets no column has no valid SQL, so it becomes `nothing`. The filter is
      // demanded first, even then.
      const plan = posted.columns.length > 0 ? planUpdate(catalogue, table, posted, request, back) : nothing
      return { plan, readOnly: false, respond: respond(200) }
    }
    case 'DELETE':
      requireFilter(request, 'DELETE')
      return { plan: planDelete(catalogue, table, request, back), readOnly: false, respond: respond(200) }
    default:
      throw new RestError(405, 'PGRST117', `Unsupported HTTP method: ${asked.method}`)
  }
}

function readTable(asked: Asked, catalogue: Catalogue, table: Table, request: Read, maxRows: number): Work {
  const options = { total: asked.prefers.has('count'), maxRows }
  // A HEAD answer carries no body, so when a count is wanted the rows need not be built.
  const onlyCount = asked.method === 'HEAD' && options.total
  return {
    plan: (onlyCount ? planCount : planRead)(catalogue, table, request, options),
    readOnly: true,
    respond: (result) => rowsAnswer(asked, result, request.offset),
  }
}

function insert(asked: Asked, catalogue: Catalogue, table: Table, back: Read | undefined): Work {
  const { prefers, parameters } = asked
  const { count, ...posted } = postedRows(asked)
  const resolution = prefers.get('resolution')
  const keys = parameters.find(([name]) => name === 'on_conflict')?.[1]
  // Without a `resolution` preference `on_conflict` has no effect here. Any resolution but
  // `merge-duplicates` gives `merge: false`.
  const duplicates = resolution
    ? { columns: keys ? parseNames(keys) : [], merge: resolution === 'merge-duplicates' }
    : undefined
  const defaults = prefers.get('missing') === 'default'
  const plan = count > 0 ? planInsert(catalogue, table, { ...posted, duplicates, defaults }, back) : nothing
  return {
    plan,
    readOnly: false,
    // 200 if all rows were changes of existing ones, else 201: 3 rows with 3 changed give 200,
    // with 2 changed 201. An empty insert has 0 of both, and `rows > 0` keeps it at 201.
    respond: (result) =>
      written(asked, result, result.rows > 0 && result.changed === result.rows ? 200 : 201),
  }
}

/**
 * Stands in for a write with nothing to do. It still passes through `run` and `written`, so their
 * checks apply: a request for a single row fails on its 0 rows.
 */
const nothing: Plan = { text: `select '[]' as body, 0 as rows, 0 as changed`, values: [] }

/** A forgotten filter would change every row. */
function requireFilter({ filters }: Read, verb: string) {
  if (filters.length === 0) throw new RestError(400, '21000', `${verb} requires a WHERE clause`)
}

function written(asked: Asked, result: Result, status: number): Response {
  const { prefers } = asked
  // Counts only under strict handling. The value is text, so a limit of `0` is truthy and enforced
  // too.
  const most = prefers.get('handling') === 'strict' && prefers.get('max-affected')
  if (most && result.rows > Number(most)) {
    const message = 'Query result exceeds max-affected preference constraint'
    throw new RestError(400, 'PGRST124', message, `The query affects ${result.rows} rows`)
  }
  // Checked before the answer without a body, so a write meant for one row is undone even when no
  // rows are asked back.
  if (asked.single && result.rows !== 1) throw notOneRow(result.rows)
  const headers = { 'content-range': `*/${prefers.has('count') ? result.rows : '*'}` }
  if (prefers.get('return') !== 'representation') return new Response(null, { status, headers })
  return json(asked, result, status, headers)
}

// Remote functions -------------------------------------------------------------------------------------------

function callFunction(asked: Asked, catalogue: Catalogue, maxRows: number): Work {
  const { name, schema } = asked
  if (!isRead(asked) && asked.method !== 'POST') {
    throw new RestError(405, 'PGRST101', `Cannot use the ${asked.method} method on RPC`)
  }
  // Argument names of all overloads together, since the overload is chosen only once the arguments
  // are known.
  const known = catalogue.functions
    .filter((candidate) => candidate.schema === schema && candidate.name === name)
    .flatMap((candidate) => candidate.arguments.map((argument) => argument.name))
  // In a read, arguments and filters share the query string: with an argument `a`, `?a=1&b=eq.2`
  // passes `a` to the function and leaves `b` to `parseQuery`. In a POST all parameters belong to
  // the query.
  const isArgument = (name: string) => isRead(asked) && known.includes(name)

  const posted = postedArguments(asked, isArgument)
  const called = functionFor(catalogue, schema, name, posted.columns)
  const request = parseQuery(asked.parameters.filter(([name]) => !isArgument(name)))
  const options: Options = { total: asked.prefers.has('count'), maxRows }
  return {
    plan: planCall(catalogue, called, posted, request, options),
    readOnly: isRead(asked) || called.readOnly,
    // For a single row, `[{"a":1}]` becomes `{"a":1}`, and an empty list becomes `null`.
    respond(result) {
      if (called.set) return rowsAnswer(asked, result, request.offset)
      const headers = { 'content-range': `0-0/${options.total ? 1 : '*'}` }
      if (called.gives === 'nothing') return new Response(null, { status: 204, headers })
      // One row arrives as a list of one.
      const body = called.gives === 'row' ? result.body.slice(1, -1) || 'null' : result.body
      // `single` is switched off because this body is no longer a list, and `json` would cut off
      // its first and last character.
      return json({ ...asked, single: false }, { ...result, body }, 200, headers)
    },
  }
}

// Answers ----------------------------------------------------------------------------------------------------

function rowsAnswer(asked: Asked, result: Result, offset = 0): Response {
  const { rows, total } = result
  // An offset equal to the total is still allowed and gives an empty page.
  if (total !== undefined && offset > total) {
    const details = `An offset of ${offset} was requested, but there are only ${total} rows.`
    throw new RestError(416, 'PGRST103', 'Requested range not satisfiable', details)
  }
  // Both ends are inclusive: offset 10 with 5 rows of 40 gives `10-14/40` and status 206. Without
  // a total the status is 200, even if a limit cut the rows short.
  const range = rows > 0 ? `${offset}-${offset + rows - 1}` : '*'
  return json(asked, result, total !== undefined && rows < total ? 206 : 200, {
    'content-range': `${range}/${total ?? '*'}`,
  })
}

function json(
  asked: Asked,
  { body, rows }: Result,
  status: number,
  headers: Record<string, string> = {},
): Response {
  // Must come before the brackets are cut: with two rows the rest would be `{…},{…}`, which is not
  // JSON. HEAD goes through the same check and keeps the same headers.
  if (asked.single && rows !== 1) throw notOneRow(rows)
  const type = asked.single ? 'application/vnd.pgrst.object+json' : 'application/json'
  return new Response(asked.method === 'HEAD' ? null : asked.single ? body.slice(1, -1) : body, {
    status,
    headers: { ...headers, 'content-type': `${type}; charset=utf-8` },
  })
}
