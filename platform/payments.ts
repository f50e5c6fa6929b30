/*
 * A payment passes through three hands: a server registers it and gets the address of a page, the
 * payer chooses the outcome there, and the server asks for the result by reference. All of them
 * work on one Map in memory, whose entries change in place. Success also sends a signed notice to
 * the site's function. The server's requests need the key, while the page needs only the random
 * code in its address.
 */
import { createHmac, randomUUID } from 'node:crypto'
import { Hono } from 'hono'
import type { Ground } from './ground.ts'
import { escapeHtml } from './text.ts'

/** Where the stand-in of the payment service lies behind the backend's address. */
export const PAYMENTS = '/payments'

interface Checkout {
  /**
   * Chosen by whoever registers the payment, and unique among the kept checkouts. The Map goes by
   * another code, so a lookup by reference walks through all entries.
   */
  reference: string
  email: string
  /** In kobo. */
  amount: number
  currency: string
  callback_url: string
  metadata?: { cancel_action?: string }
  /**
   * Starts as 'abandoned', so verify says that until the payer has decided.
   */
  status: 'abandoned' | 'success' | 'failed'
}

/**
 * The names serve as button labels and as the form values that the post route accepts. The first
 * one gets the filled button, so the order shows.
 */
const OUTCOMES: Record<string, Checkout['status']> = { Pay: 'success', Fail: 'failed', Abandon: 'abandoned' }

/**
 * Stands in for the hosted payment service: the same requests and signed notices, and a page on which a person decides how
 * the payment ends. It forgets everything when the town closes.
 */
export function paymentService({ settings }: Ground) {
  const checkouts = new Map<string, Checkout>()
  const { PAYSTACK_SECRET_KEY: key = '' } = settings.secrets
  // A missing header counts as an empty string, which never equals a text that begins with "Bearer
  // ".
  const holdsKey = (header = '') => header === `Bearer ${key}`
  const refuse = (message: string, status: number) => Response.json({ status: false, message }, { status })

  /** Tells the site as the service does: nobody waits for it, so it races with the payer's return. */
  function tell({ callback_url: _, metadata: __, ...data }: Checkout): void {
    // This one string is both signed and sent: the signature holds for these exact bytes, so
    // building the JSON a second time could break it.
    const body = JSON.stringify({ event: 'charge.success', data })
    const signature = createHmac('sha512', key).update(body).digest('hex')
    const headers = { 'content-type': 'application/json', 'x-paystack-signature': signature }
    // A notice that fails is dropped without another try; verify still gives the outcome. Without
    // the catch, the rejection would go unhandled, which by default ends a Node process.
    fetch(`${settings.backendUrl}/functions/v1/tavro-pay`, { method: 'POST', headers, body }).catch(() => {})
  }

  return new Hono()
    .post('/transaction/initialize', async ({ req }) => {
      if (!holdsKey(req.header('authorization'))) return refuse('Invalid key', 401)
      const asked = await req.json<Omit<Checkout, 'status'>>()
      // Whole numbers from 1 pass; 0, 2.5 and the text "500" are refused.
      if (!Number.isInteger(asked.amount) || asked.amount < 1) return refuse('Invalid Amount Sent', 400)
      const { reference } = asked
      // Failed and abandoned checkouts count too, so another attempt needs a new reference.
      if ([...checkouts.values()].some((known) => known.reference === reference)) {
        return refuse('Duplicate Transaction Reference', 400)
      }
      const code = randomUUID()
      // The status comes last, so one sent along in the request cannot override it.
      checkouts.set(code, { ...asked, status: 'abandoned' })
      const authorization_url = `${settings.backendUrl}${PAYMENTS}/checkout/${code}`
      return Response.json({ status: true, data: { authorization_url, access_code: code, reference } })
    })
    .get('/transaction/verify/:reference', ({ req }) => {
      if (!holdsKey(req.header('authorization'))) return refuse('Invalid key', 401)
      const found = [...checkouts.values()].find(({ reference }) => reference === req.param('reference'))
      return found
        ? Response.json({ status: true, data: found })
        : refuse('Transaction reference not found', 400)
    })
    .get('/checkout/:code', (c) => {
      const checkout = checkouts.get(c.req.param('code'))
      if (!checkout) return c.notFound()
      // The form can still be posted, for default-src does not govern where forms go.
      c.header('content-security-policy', "default-src 'none'; style-src 'unsafe-inline'")
      return c.html(page(checkout))
    })
    .post('/checkout/:code', async (c) => {
      const checkout = checkouts.get(c.req.param('code'))
      const { outcome } = await c.req.parseBody()
      // A missing outcome turns into the text "undefined" and gets a 404. hasOwn also keeps out
      // inherited names such as "toString".
      if (!checkout || !Object.hasOwn(OUTCOMES, String(outcome))) return c.notFound()
      // What is paid stays paid, also when the payer comes back to this page.
      if (checkout.status !== 'success') checkout.status = OUTCOMES[String(outcome)]!
      // Looks at the status, not at the button: "Fail" on a paid checkout leaves it paid and sends
      // the notice again, so the receiver has to cope with repeats.
      if (checkout.status === 'success') tell(checkout)
      const { cancel_action } = checkout.metadata ?? {}
      if (outcome === 'Abandon' && cancel_action) return c.redirect(cancel_action, 303)
      // Parameters that the address already has are kept: "?id=5" becomes
      // "?id=5&trxref=r1&reference=r1". The outcome is not among them; the site learns it from
      // verify or the notice.
      const back = new URL(checkout.callback_url)
      back.searchParams.set('trxref', checkout.reference)
      back.searchParams.set('reference', checkout.reference)
      return c.redirect(back.href, 303)
    })
}

/**
 * The amount is in hundredths, so 250000 shows as 2,500. The form names no action and therefore
 * posts to its own address, which carries the code.
 */
const page = ({ amount, currency, email, reference }: Checkout) => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Test payment</title>
<style>
body { margin: 0; font: 1rem/1.55 system-ui, sans-serif; color: #101c30; background: #ecede8 }
form { display: grid; gap: .75rem; max-width: 24rem; margin: 10vh auto; padding: 1.5rem; background: #fff; border-radius: .75rem }
h1, p { margin: 0; overflow-wrap: anywhere }
button { padding: .75rem; font: inherit; color: #0b2447; background: #fff; border: 1px solid; border-radius: .5rem; cursor: pointer }
button:first-of-type { color: #fff; background: #0b2447 }
</style>
<form method="post">
  <h1>${escapeHtml(currency)} ${(amount / 100).toLocaleString('en')}</h1>
  <p>for ${escapeHtml(email)}. This page stands in for the payment service: no money moves.</p>
  ${Object.keys(OUTCOMES)
    .map((outcome) => `<button name="outcome" value="${outcome}">${outcome}</button>`)
    .join('\n  ')}
  <p><small>${escapeHtml(reference)}</small></p>
</form>`
