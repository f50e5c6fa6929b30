/**
 * Sends the e-mails that wait in the database. The database calls it, when one has come and once a minute for those
 * that could not be sent. Its key alone opens the outbox, so nobody else gets anything done here.
 *
 * Secrets: `MAIL_FROM`, for instance `Tavro Arkelo <notices@arkelo.example>`, an address that the mail service may
 * send from. The key of the service stands in the vault.
 */
import { databaseOfCaller, refusal } from '../_shared/caller.ts'
import { letterPage } from './letter.ts'

interface Letter {
  id: string
  recipient: string
  subject: string
  body: string
}

const service = Deno.env.get('MAIL_URL') ?? 'https://api.resend.com/emails'
const from = Deno.env.get('MAIL_FROM')

/** The hosted service ends a call after a few minutes. */
const LONGEST = 60_000

Deno.serve(async (request) => {
  const database = databaseOfCaller(request)
  const begun = Date.now()
  let sent = 0
  while (Date.now() - begun < LONGEST) {
    const { data, error } = await database.rpc('srv_take_mails')
    if (error) return refusal(error)
    const { key, letters } = data as { key: string; letters: Letter[] }
    if (!letters.length) break
    // One after the other: mail services count the requests of a second.
    for (const letter of letters) {
      const failure = await send(letter, key)
      if (!failure) sent++
      await database.rpc('srv_mail_tried', { p_id: letter.id, p_failure: failure })
    }
  }
  return Response.json({ sent })
})

/** What went wrong, or null. */
async function send({ id, recipient, subject, body }: Letter, key: string): Promise<string | null> {
  try {
    const answer = await fetch(service, {
      method: 'POST',
      headers: {
        authorization: `Bearer ${key}`,
        'content-type': 'application/json',
        // A letter whose answer got lost is sent again under the same name, and the service delivers it once.
        'idempotency-key': id,
      },
      body: JSON.stringify({ from, to: recipient, subject, text: body, html: letterPage(subject, body) }),
      signal: AbortSignal.timeout(10_000),
    })
    if (answer.ok) return null
    return `${answer.status} ${(await answer.text()).slice(0, 200)}`
  } catch (error) {
    return String(error).slice(0, 200)
  }
}
