/*
 * Posts the visitor's token with the secret to Turnstile and returns quietly when it reports
 * success; a missing token or a refusal becomes an `AuthError` with status 400.
 */
import { AuthError } from './error.ts'

const verifier = 'https://challenges.cloudflare.com/turnstile/v0/siteverify'

/** Asks the CAPTCHA service whether a person solved it. A token serves one request. */
export async function requirePerson(secret: string, token: string | undefined) {
  if (!token) throw refused('no captcha_token found')
  const answer = await fetch(verifier, {
    method: 'POST',
    body: new URLSearchParams({ secret, response: token }),
  })
  // `error-codes` may be absent; the empty default keeps `join` working.
  const { success, 'error-codes': reasons = [] } = (await answer.json()) as {
    success: boolean
    'error-codes'?: string[]
  }
  if (!success) throw refused(reasons.join(', '))
}

const refused = (reason: string) =>
  new AuthError(400, 'captcha_failed', `captcha protection: request disallowed (${reason})`)
