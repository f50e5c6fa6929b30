/*
 * Reads an HTTP request into plain data before the schema is consulted, and later draws rows or
 * arguments from its body for the planner. `readRequest` comes first; `postedRows` and
 * `postedArguments` work on what it returns. JSON is parsed here to check its shape and learn the
 * names, while a posted text itself is handed on unparsed.
 */
import type { Context } from 'hono'
import { RestError } from './errors.ts'
import { parseNames } from './parse.ts'
import type { Posted } from './plan.ts'

/** A request with everything read that does not depend on the schema. */
export interface Asked {
  method: string
  path: string
  headers: Record<string, string>
  name: string
  schema: string
  parameters: [string, string][]
  /** `Prefer: return=representation, count=exact` */
  prefers: Map<string, string>
  /** The answer must be one object, not a list. */
  single: boolean
  body: string
}

const reads = ['GET', 'HEAD']

export const isRead = ({ method }: Asked) => reads.includes(method)

export async function readRequest(c: Context, schemas: string[]): Promise<Asked> {
  const { method } = c.req
  const headers = c.req.header()
  // Reads name their schema in one header and writes in another. Without it the first exposed
  // schema counts, so the list must not be empty.
  const profile = headers[reads.includes(method) ? 'accept-profile' : 'content-profile']
  const schema = profile ?? schemas[0]!
  if (!schemas.includes(schema)) {
    const message = `Invalid schema: ${schema}`
    throw new RestError(
      406,
      'PGRST106',
      message,
      null,
      `Only these schemas are exposed: ${schemas.join(', ')}`,
    )
  }
  const name = c.req.param('name')!
  return {
    method,
    path: c.req.path.includes('/rpc/') ? `/rpc/${name}` : `/${name}`,
    headers,
    name,
    schema,
    parameters: [...new URL(c.req.url).searchParams],
    prefers: new Map(
      (headers.prefer ?? '').split(',').map((wish) => {
        // `count=exact` becomes the pair `count` and `exact`. A wish without a value gets an empty
        // one, and a missing header leaves a single entry with an empty name.
        const [name = '', value = ''] = wish.trim().split('=')
        return [name, value]
      }),
    ),
    single: headers.accept?.includes('vnd.pgrst.object') ?? false,
    body: reads.includes(method) ? '' : await c.req.text(),
  }
}

/** The rows of a body. Their text goes to the database as it came; only the names are looked at here. */
export function postedRows({ body, parameters }: Asked): Posted & { count: number } {
  const parsed = parseJson(body)
  const rows = Array.isArray(parsed) ? parsed : [parsed]
  if (!rows.every(isRecord)) throw unreadable('The body must hold an object or a list of objects')

  const listed = parameters.find(([name]) => name === 'columns')?.[1]
  const columns = Object.keys(rows[0] ?? {})
  // The first row sets the names and the others must have the same ones, in whatever order. A
  // `columns` parameter lifts this rule.
  const alike = rows.every(
    (row) => Object.keys(row).length === columns.length && columns.every((name) => name in row),
  )
  if (listed === undefined && !alike) throw unreadable('All object keys must match')
  // `json_to_recordset` takes a list, so a single object is wrapped as text, which leaves its
  // numbers untouched.
  return {
    json: Array.isArray(parsed) ? body : `[${body}]`,
    columns: listed === undefined ? columns : parseNames(listed),
    count: rows.length,
  }
}

/** The arguments of a function: the body, or those parameters of the address that the function knows. */
export function postedArguments(asked: Asked, isArgument: (name: string) => boolean): Posted {
  if (isRead(asked)) {
    // The other parameters are left for filters and the like. Of a name given twice the last value
    // stays.
    const given = Object.fromEntries(asked.parameters.filter(([name]) => isArgument(name)))
    return { json: JSON.stringify(given), columns: Object.keys(given) }
  }
  const parsed = parseJson(asked.body || '{}')
  if (!isRecord(parsed)) throw unreadable('The body must hold an object with the arguments')
  // An empty body stays empty text here. That works because it comes with no columns, and
  // `planCall` then does not bind it.
  return { json: asked.body, columns: Object.keys(parsed) }
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const unreadable = (message: string) => new RestError(400, 'PGRST102', message)

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw unreadable('Empty or invalid json')
  }
}
