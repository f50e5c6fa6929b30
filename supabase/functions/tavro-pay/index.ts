/**
 * Starts payments and learns what became of them. The page never holds a key of the payment service, and names no price:
 * the database does.
 *
 * Secret: `PAYSTACK_SECRET_KEY`. The service sends its notices to this function, `…/functions/v1/tavro-pay`; that is set
 * at the service.
 */
import { databaseOfCaller, databaseOfServer, refusal } from '../_shared/caller.ts'
import { type Ask, asking, forPages, Refusal } from '../_shared/pages.ts'

interface Begun {
  reference: string
  amount: number
  email: string
  /** The address of the site, to which the payer comes back. */
  site: string
}

interface Payment {
  status: string
  amount: number
  currency: string
}

const service = Deno.env.get('PAYSTACK_URL') ?? 'https://api.paystack.co'
const key = Deno.env.get('PAYSTACK_SECRET_KEY') ?? ''
const UNKNOWN = 'We do not know this payment. Check the address, or write to the team.'

const forPayers = forPages({
  async init({ purpose, amount, email, target, meta }, ask, request) {
    if (!key) throw new Refusal('Online giving is being set up. Please check back soon.')
    const begin = hasAccount(request) ? ask : askAsServer
    const { site, ...payment } = await begin<Begun>('tav_pay_begin', {
      p_purpose: purpose,
      p_amount: amount,
      p_email: email,
      p_target: target,
      p_meta: meta,
      // The one header that the hosted service writes itself, whatever the caller sent.
      p_address: request.headers.get('cf-connecting-ip'),
    })
    const { authorization_url } = await askService<{ authorization_url: string }>('/transaction/initialize', {
      ...payment,
      currency: 'NGN',
      callback_url: site,
      // "Cancel" at the service; the page then says that nothing was paid.
      metadata: { cancel_action: `${site}?pay=${payment.reference}` },
    })
    return { authorization_url, reference: payment.reference }
  },
  // Anybody may ask. What is settled needs no word of the payment service.
  verify: async ({ reference }) =>
    (await askAsServer<object | null>('srv_payment_asked', { p_reference: reference })) ?? confirm(reference),
})

const askAsServer: Ask = (name, values) => asking(databaseOfServer())(name, values)

Deno.serve((request) => {
  if (request.headers.has('x-paystack-signature')) return hearNotice(request)
  return new URL(request.url).pathname.endsWith('/again') ? askAgain(request) : forPayers(request)
})

/** Passes on what the service itself says of a payment, whoever asks: nobody's word counts but its own. */
async function confirm(reference: string): Promise<object> {
  // Other names, such as "..", would lead to other pages of the service.
  if (!/^tav-[0-9a-f]{32}$/.test(reference)) throw new Refusal(UNKNOWN)
  const { status, amount, currency } = await askService<Payment>(`/transaction/verify/${reference}`)
  const heard = await askAsServer<{ error?: string }>('srv_payment_heard', {
    p_reference: reference,
    p_status: status,
    p_amount: amount,
    p_currency: currency,
  })
  if (heard.error) throw new Refusal(heard.error)
  return heard
}

/** A visitor's page shows the site's own key, which names nobody. */
function hasAccount(request: Request): boolean {
  const [, claims = ''] = request.headers.get('authorization')?.split('.') ?? []
  try {
    return Boolean(JSON.parse(atob(claims.replaceAll('-', '+').replaceAll('_', '/'))).sub)
  } catch {
    return false
  }
}

/** The service tells of a payment also when the payer never comes back, and again until it is answered with 200. */
async function hearNotice(request: Request): Promise<Response> {
  const text = await request.text()
  if (!(await isSigned(text, request.headers.get('x-paystack-signature')!))) {
    return Response.json({ error: 'This notice is not signed by the payment service.' }, { status: 401 })
  }
  const { event, data } = JSON.parse(text)
  if (event === 'charge.dispute.create') return takenBack({ p_reference: data.transaction.reference })
  if (event === 'refund.processed') {
    const refund = String(data.refund_reference ?? data.id ?? data.amount)
    return takenBack({
      p_reference: data.transaction_reference,
      p_amount: Number(data.amount),
      p_refund: refund,
    })
  }
  if (event !== 'charge.success') return Response.json({})
  try {
    return Response.json(await confirm(data.reference))
  } catch (error) {
    // What the database refuses now it refuses always.
    if (error instanceof Refusal) return Response.json({ error: error.message })
    console.error(error)
    await askAsServer('srv_payment_unheard', { p_reference: data.reference })
    return Response.json({}, { status: 500 })
  }
}

/** Moderators hear of money that leaves again, before somebody is paid out with it. */
async function takenBack(what: object): Promise<Response> {
  await askAsServer('srv_payment_taken_back', what)
  return Response.json({})
}

/** The database calls this a minute after the service could not be asked, rather than wait for its next notice. */
async function askAgain(request: Request): Promise<Response> {
  const { data, error } = await databaseOfCaller(request).rpc('srv_payments_due')
  if (error) return refusal(error)
  const asked = await Promise.allSettled((data as string[]).map(confirm))
  for (const one of asked) if (one.status === 'rejected') console.error(one.reason)
  return Response.json({ asked: asked.length })
}

async function isSigned(text: string, signature: string): Promise<boolean> {
  if (!key || !/^([0-9a-f]{2}){64}$/i.test(signature)) return false
  const bytes = new TextEncoder()
  const signer = { name: 'HMAC', hash: 'SHA-512' }
  const signingKey = await crypto.subtle.importKey('raw', bytes.encode(key), signer, false, ['verify'])
  const given = Uint8Array.from(signature.match(/../g)!, (pair) => Number.parseInt(pair, 16))
  return crypto.subtle.verify('HMAC', signingKey, given, bytes.encode(text))
}

async function askService<Answer>(path: string, body?: object): Promise<Answer> {
  const answer = await fetch(service + path, {
    method: body ? 'POST' : 'GET',
    headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json' },
    body: body && JSON.stringify(body),
    signal: AbortSignal.timeout(20_000),
  })
  const { data, message } = await answer.json().catch(() => ({}))
  if (answer.ok) return data
  // Any other answer, such as 401 or 429, says nothing of the payment: whoever asked asks again.
  if (!body && [400, 404].includes(answer.status)) throw new Refusal(UNKNOWN)
  throw new Error(`The payment service answered ${answer.status}: ${message}`)
}
