import { databaseOfCaller } from './caller.ts'

/** Asks a function of the database; its refusals go back to the page. */
export type Ask = <Answer = unknown>(name: string, values: object) => Promise<Answer>

/** `ask` has the rights of whoever called. */
// biome-ignore lint/suspicious/noExplicitAny: the database judges what pages send
type Actions = Record<string, (asked: any, ask: Ask, request: Request) => Promise<object>>

/** A reason against it, in a sentence for the member. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status = 403,
  ) {
    super(message)
  }
}

const cors = {
  'access-control-allow-origin': '*',
  'access-control-allow-headers': 'authorization, apikey, content-type, x-client-info',
  // Browsers ask before they call, and need not ask again today.
  'access-control-max-age': '86400',
}
const reply = (body: object, status = 200) => Response.json(body, { status, headers: cors })

export const asking =
  (database: ReturnType<typeof databaseOfCaller>): Ask =>
  async (name, values) => {
    // What the page left out is null, so that the database refuses it in words.
    const given = Object.fromEntries(Object.entries(values).map(([key, value]) => [key, value ?? null]))
    const { data, error } = await database.rpc(name, given)
    if (error?.code === 'P0001') throw new Refusal(error.message)
    if (error?.code === '42501') throw new Refusal('You are not allowed to do this.')
    // A token that has run out, or was never one: the page renews it and asks again.
    if (/^PGRST30[13]$/.test(error?.code ?? '')) throw new Refusal('Please sign in again.', 401)
    // An id that is none, a word that stands for nothing, a list of lists of lists.
    if (/^(2[23]|54)/.test(error?.code ?? '')) throw new Refusal('This is not available.')
    if (error) throw new Error(error.message)
    return data
  }

/**
 * A server function that open pages call with `{action, …}`; the action '' is for those who name none. Each action gives
 * what it answers; whatever fails is answered as `{error}` with a status that says so.
 */
export const forPages = (actions: Actions) => async (request: Request) => {
  if (request.method === 'OPTIONS') return new Response(null, { status: 204, headers: cors })
  const ask = asking(databaseOfCaller(request))
  try {
    const asked = await request.json().catch(() => null)
    const name = asked && (asked.action ?? '')
    const action = typeof name === 'string' && Object.hasOwn(actions, name) ? actions[name] : undefined
    if (!action) return reply({ error: 'There is no such action.' }, 400)
    return reply(await action(asked, ask, request))
  } catch (error) {
    if (error instanceof Refusal) return reply({ error: error.message }, error.status)
    console.error(error)
    return reply({ error: 'That did not work. Please try again.' }, 500)
  }
}
