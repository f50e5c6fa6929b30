/**
 * Sends the e-mails that wait in the database. The database calls it, when one has come and once a minute for those
 * that are left. Its key alone opens the outbox, so nobody else gets anything done here.
 *
 * Secrets: `MAIL_FROM`, for instance `Tavro Arkelo <news@notices.arkelo.example>`, an address that the mail service may
 * send from, and not the one that sends the sign-in codes: whoever marks a notice as spam still gets their codes. The key
 * of the service stands in the vault.
 */
import { databaseOfCaller, refusal } from '../_shared/caller.ts'
import { letterPage } from './letter.ts'

interface Letter {
  id: string
  recipient: string
  subject: string
  body: string
  /** The query that stops such letters. */
  stop: string | null
  key: string
}

interface Outcome {
  failure: string | null
  /** For how many seconds the service is left alone. */
  rest: number
  /** It was about this letter. */
  counts: boolean
}

const service = Deno.env.get('MAIL_URL') ?? 'https://api.resend.com/emails'
const from = Deno.env.get('MAIL_FROM')

/** At each full minute the database calls the next sender. One is at work at a time, so this one ends shortly before. */
const MINUTE = 60_000
const endOfTurn = () => Math.ceil((Date.now() + 5000) / MINUTE) * MINUTE - 2000

Deno.serve(async (request) => {
  const database = databaseOfCaller(request)
  const end = endOfTurn()
  let sent = 0
  while (Date.now() < end) {
    const { data, error } = await database.rpc('srv_take_mail')
    if (error) return refusal(error)
    if (!data) break
    const { failure, rest, counts } = await send(data as Letter)
    if (!failure) sent++
    const told = { p_id: data.id, p_failure: failure, p_rest: rest, p_counts: counts }
    await database.rpc('srv_mail_tried', told)
    if (rest > 1) break
    if (rest) await new Promise((done) => setTimeout(done, 1000 * rest))
  }
  return Response.json({ sent })
})

async function send({ id, recipient, subject, body, stop, key }: Letter): Promise<Outcome> {
  try {
    const answer = await fetch(service, {
      method: 'POST',
      headers: {
        authorization: `Bearer ${key}`,
        'content-type': 'application/json',
        // A letter whose answer got lost is sent again under the same name, and the service delivers it once.
        'idempotency-key': id,
      },
      body: JSON.stringify({
        from,
        to: recipient,
        subject,
        text: body,
        html: letterPage(subject, body),
        headers: { 'Auto-Submitted': 'auto-generated', ...(stop && oneTap(stop)) },
      }),
      signal: AbortSignal.timeout(10_000),
    })
    if (answer.ok) return { failure: null, rest: 0, counts: true }
    const failure = `${answer.status} ${(await answer.text()).slice(0, 200)}`
    // Too many a second; or the share of the day is used up, and asking once an hour finds out when the next begins.
    if (answer.status === 429)
      return { failure, rest: /quota_exceeded/.test(failure) ? 3600 : 1, counts: false }
    // A service in trouble, a wrong key or an unpaid bill would refuse the next letter too.
    const refusesAll = answer.status >= 500 || [401, 402, 403].includes(answer.status)
    return { failure, rest: refusesAll ? 60 : 0, counts: true }
  } catch (error) {
    return { failure: String(error).slice(0, 200), rest: 60, counts: true }
  }
}

/** The mail program's own "Unsubscribe". */
const oneTap = (stop: string) => ({
  'List-Unsubscribe': `<${Deno.env.get('SUPABASE_URL')}/functions/v1/tavro-stop?${stop}>`,
  'List-Unsubscribe-Post': 'List-Unsubscribe=One-Click',
})
