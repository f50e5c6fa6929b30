/**
 * "Unsubscribe" in a mail program: it posts to the address that each letter carries, and nobody needs to sign in. Whoever
 * opens the address instead comes to the site, where the same query does the same.
 */
import { databaseOfServer } from '../_shared/caller.ts'

Deno.serve(async (request) => {
  const asked = new URL(request.url).searchParams
  const database = databaseOfServer()
  if (request.method !== 'POST') {
    const { data: site } = await database.rpc('srv_site_address')
    return new Response(null, { status: 303, headers: { location: `${site}?${asked}` } })
  }
  const { error } = await database.rpc('tav_email_unsubscribe', {
    p_token: asked.get('email-off') ?? '',
    p_what: asked.get('what') ?? '',
  })
  return new Response(null, { status: error ? 500 : 200 })
})
