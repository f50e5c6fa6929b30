/*
 * Builds the HTTP routes for signing in and for managing the session, address and factors. A
 * request for a code stores a one-time token and mails it; the link or the typed digits come back,
 * are redeemed in `signIn` and open a session. Routes that act for a member go through `signedIn`,
 * which looks the session up in the database. Handlers refuse by throwing, and `onError` turns
 * what was thrown into a JSON answer. The rate limiters live in memory for each service built,
 * while codes and sessions live in the database.
 */
import { type Context, Hono } from 'hono'
import { readConfig, secretOf } from '../config.ts'
import { type Caller, type Ground, type Query, TokenError } from '../ground.ts'
import type { Letter, Outbox } from '../outbox.ts'
import { isAway } from '../rest/errors.ts'
import { shownToken } from '../tokens.ts'
import { requirePerson } from './captcha.ts'
import { OneTimeCodes } from './codes.ts'
import { AuthError } from './error.ts'
import * as factors from './factors.ts'
import { signInLetter } from './letters.ts'
import { limit } from './limits.ts'
import { returnAddress, withFragment } from './return.ts'
import { openSession, renewSession, type Session } from './sessions.ts'
import { findOrCreateUser, userOf } from './users.ts'

/**
 * `caller` is set by the token middleware and read as `c.var.caller`. The socket is optional, so
 * `keepPace` has to cope without an address.
 */
type Env = { Variables: { caller: Caller }; Bindings: { incoming?: { socket?: { remoteAddress?: string } } } }

/** Sign-in by e-mailed link or code, sessions and authenticator apps. Mounted at `/auth/v1`. */
export function authService({ database, settings, caller }: Ground, outbox: Outbox): Hono<Env> {
  const config = readConfig(settings.project)
  const captchaSecret = config.auth?.captcha?.enabled ? secretOf(config.auth.captcha.secret) : ''
  const { otp_length = 6, otp_expiry = 3600 } = config.auth?.email ?? {}
  const codes = new OneTimeCodes(settings.jwtSecret, otp_length, otp_expiry)
  // Counted for each network address, as the hosted service does: a whole phone network may share one.
  const {
    sign_in_sign_ups = 30,
    token_verifications = 30,
    token_refresh = 150,
  } = config.auth?.rate_limit ?? {}
  // `checkCode` is shared by both `/verify` routes and the factor check, so tries at one use up
  // the allowance of the others. With 30, a sender who has spent the burst regains one try every
  // ten seconds.
  const [askForCode, checkCode, renew] = [
    limit(sign_in_sign_ups),
    limit(token_verifications),
    limit(token_refresh),
  ]

  const app = new Hono<Env>()

  app.onError((error, c) => {
    const { status, code, message } = refusal(error)
    // Expected refusals, and the 503 for a database that is away, are not logged.
    if (status === 500) console.error(error)
    c.header('x-supabase-api-version', '2024-01-01')
    return c.json({ code, message }, status)
  })

  // The link of an e-mail. Programs that only look whether it leads somewhere must not use it up.
  app.get('/verify', async (c) => {
    // Hono serves HEAD through the GET route, so without this line such a request would redeem the
    // token. Standing before `keepPace`, it costs no allowance either.
    if (c.req.method === 'HEAD') return c.body(null, 405)
    keepPace(c, checkCode)
    const { token = '', type = '', redirect_to } = c.req.query()
    const address = returnAddress(redirect_to, settings.siteUrl, config.auth?.additional_redirect_urls)
    // `signIn` has three outcomes: a session, `halfConfirmed`, or undefined for a token that
    // cannot be redeemed. The `type` of the query is merely passed on to the client; the stored
    // type decides what happens.
    const answer = (await signIn(token)) ?? expiredLink
    return c.redirect(withFragment(address, 'user' in answer ? sessionValues(answer, type) : answer), 303)
  })

  // Hono runs handlers in the order they are registered. The mailed link above therefore opens
  // without a bearer token, while the routes below need one. Moving this up would break the links.
  app.use(async (c, next) => {
    const token = shownToken(c.req.raw.headers)
    if (!token) throw new AuthError(401, 'no_authorization', 'This endpoint requires a valid Bearer token')
    c.set('caller', await caller(token))
    await next()
  })

  app.post('/otp', async (c) => {
    keepPace(c, askForCode)
    const body = await read(c)
    const email = addressOf(body)
    if (captchaSecret)
      await requirePerson(captchaSecret, textOf(record(body.gotrue_meta_security), 'captcha_token'))

    // The letter is only built in here and is sent after the database work has succeeded, so a
    // refusal sends nothing.
    const letter = await database.asService(async (query) => {
      if (body.create_user === false) await requireKnown(query, email)
      const { id, confirmed } = await findOrCreateUser(query, email, record(body.data))
      // Has to come before the update below, which sets the time it measures from; afterwards it
      // would always find a wait of 60 seconds.
      if (settings.rateLimits) await limitLetters(query, id, 'confirmation_sent_at')
      await query('update auth.users set confirmation_sent_at = now() where id = $1', [id])
      const code = await codes.make(query, id, email, 'sign-in')
      return codeLetter(c, code, email, confirmed ? 'magic_link' : 'confirmation')
    })
    await outbox.send(letter)
    return c.json({})
  })

  app.post('/verify', async (c) => {
    keepPace(c, checkCode)
    const body = await read(c)
    // With a `token_hash`, the address is neither read nor checked. Otherwise the token is worked
    // out again from address and digits, so the address must be normalised just as it was in
    // `/otp`.
    const linkToken =
      textOf(body, 'token_hash') || codes.linkToken(addressOf(body), textOf(body, 'token').trim())
    const session = await signIn(linkToken)
    if (!session) throw new AuthError(403, 'otp_expired', 'Token has expired or is invalid')
    return c.json(session)
  })

  app.post('/token', async (c) => {
    keepPace(c, renew)
    if (c.req.query('grant_type') !== 'refresh_token') {
      throw new AuthError(400, 'unsupported_grant_type', 'unsupported_grant_type')
    }
    const token = textOf(await read(c), 'refresh_token')
    // A refusal comes back as a value, so the callback ends normally and the error is thrown only
    // after `asService` is done.
    const session = await database.asService((query) => renewSession(query, settings, token))
    if (session instanceof AuthError) throw session
    return c.json(session)
  })

  app.get('/user', async (c) => {
    const user = await database.asService(async (query) => {
      const { userId } = await signedIn(query, c.var.caller)
      return userOf(query, userId)
    })
    return c.json(user)
  })

  app.put('/user', async (c) => {
    const email = addressOf(await read(c))
    // Kept outside the callback so that `finally` can reach the letters even when it fails. If
    // `limitLetters` refuses, the list is still empty and nothing goes out.
    const letters: Letter[] = []
    const noted = asMember(c, async (query, { userId }) => {
      await limitLetters(query, userId, 'email_change_sent_at')
      const { email: present } = (await userOf(query, userId))!
      // The two types differ, so the second code does not replace the first. Each token is bound
      // to the address it is mailed to.
      const toPresent = await codes.make(query, userId, present, 'email_change_token_current')
      const toNew = await codes.make(query, userId, email, 'email_change_token_new')
      letters.push(
        codeLetter(c, toPresent, present, 'email_change'),
        codeLetter(c, toNew, email, 'email_change'),
      )
      await query('update auth.users set email_change = $2, email_change_sent_at = now() where id = $1', [
        userId,
        email,
      ])
      return userOf(query, userId)
    })
    // The hosted service writes the row last: where the database refuses it, the letters are out all the same.
    return c.json(await noted.finally(() => Promise.all(letters.map((letter) => outbox.send(letter)))))
  })

  app.post('/logout', async (c) => {
    const scope = c.req.query('scope') ?? 'global'
    if (!['global', 'local', 'others'].includes(scope)) {
      throw new AuthError(400, 'validation_failed', `Unsupported logout scope "${scope}"`)
    }
    await database.asService(async (query) => {
      const { userId, sessionId } = await signedIn(query, c.var.caller)
      // For `local`, `$3 = 'local'` is true and the row must be this session; for `others` it is
      // false and the row must be a different one. `global` takes them all.
      await query(
        `delete from auth.sessions
         where user_id = $1 and ($3 = 'global' or (id = $2) = ($3 = 'local'))`,
        [userId, sessionId, scope],
      )
    })
    return c.body(null, 204)
  })

  app.post('/factors', async (c) => {
    const body = await read(c)
    if (body.factor_type !== 'totp') {
      throw new AuthError(400, 'validation_failed', 'factor_type needs to be totp')
    }
    const issuer = textOf(body, 'issuer') || new URL(settings.siteUrl).host
    const made = await asMember(c, async (query, member) => {
      const { email } = (await userOf(query, member.userId))!
      return factors.enrol(query, member, email, textOf(body, 'friendly_name'), issuer)
    })
    return c.json(made)
  })

  app.post('/factors/:id/challenge', async (c) =>
    c.json(await asMember(c, (query, member) => factors.challenge(query, member, c.req.param('id')))),
  )

  app.post('/factors/:id/verify', async (c) => {
    keepPace(c, checkCode)
    const body = await read(c)
    const [challengeId, code] = [textOf(body, 'challenge_id'), textOf(body, 'code')]
    const session = await asMember(c, (query, member) =>
      factors.verify(query, settings, member, c.req.param('id'), challengeId, code),
    )
    return c.json(session)
  })

  app.delete('/factors/:id', async (c) =>
    c.json(await asMember(c, (query, member) => factors.remove(query, member, c.req.param('id')))),
  )

  return app

  /** The e-mail that brings a code and its link. */
  function codeLetter(
    c: Context<Env>,
    { code, linkToken }: { code: string; linkToken: string },
    to: string,
    kind: keyof typeof LINK_TYPES,
  ): Letter {
    // Checked here and again when the link is opened, since its query can be altered in between.
    const back = returnAddress(
      c.req.query('redirect_to'),
      settings.siteUrl,
      config.auth?.additional_redirect_urls,
    )
    const link = new URL(`${settings.backendUrl}/auth/v1/verify`)
    link.search = new URLSearchParams({
      token: linkToken,
      type: LINK_TYPES[kind],
      redirect_to: back,
    }).toString()
    // The keys are the names a template may use, as in `{{ .Token }}`. `TokenHash` lets a template
    // build a link of its own whose page posts it to `/verify` as `token_hash`.
    const values = {
      ConfirmationURL: link.href,
      Token: code,
      TokenHash: linkToken,
      RedirectTo: back,
      Email: to,
    }
    return { to, ...signInLetter(settings.project, config, kind, values) }
  }

  /** The session that a link's token opens, unless it was used, has run out or never was. */
  function signIn(linkToken: string): Promise<Session | typeof halfConfirmed | undefined> {
    return database.asService(async (query) => {
      const { userId, type } = (await codes.redeem(query, linkToken)) ?? {}
      if (!userId) return undefined
      // `redeem` has already deleted this token, so `changeAddress` looks for the other one. The
      // first of the two links finds it and gives `halfConfirmed`; the second finds none, the
      // address changes and a session opens.
      if (type !== 'sign-in' && !(await changeAddress(query, userId))) return halfConfirmed
      // `coalesce` keeps the time of the first confirmation on later sign-ins.
      await query(
        'update auth.users set email_confirmed_at = coalesce(email_confirmed_at, now()) where id = $1',
        [userId],
      )
      return openSession(query, settings, userId)
    })
  }

  // Runs work for the signed-in member. `signedIn` is awaited first on the same `query`, so `run`
  // is not called for a session that has ended.
  function asMember<T>(
    c: Context<Env>,
    run: (query: Query, member: factors.SignedIn) => Promise<T>,
  ): Promise<T> {
    return database.asService(async (query) => run(query, await signedIn(query, c.var.caller)))
  }

  function keepPace(c: Context<Env>, may: ReturnType<typeof limit>) {
    // Requests without a known remote address share one allowance.
    if (settings.rateLimits && !may(c.env?.incoming?.socket?.remoteAddress ?? '')) {
      throw new AuthError(429, 'over_request_rate_limit', 'Request rate limit reached')
    }
  }
}

/**
 * The keys choose the template; the values go into the link and return to the client as `type`.
 */
const LINK_TYPES = { confirmation: 'signup', magic_link: 'magiclink', email_change: 'email_change' }

/**
 * Must not gain a `user` key: the GET route tells a session from a message by it.
 */
const halfConfirmed = {
  message: 'Confirmation link accepted. Please proceed to confirm link sent to the other email',
  sb: '',
}

const expiredLink = {
  error: 'access_denied',
  error_code: 'otp_expired',
  error_description: 'Email link is invalid or has expired',
  sb: '',
}

/**
 * Leaves out `user`, an object that `String` would turn into useless text, and makes the other
 * values strings for the fragment.
 */
function sessionValues({ user: _, ...session }: Session, type: string): Record<string, string> {
  const values = Object.entries({ ...session, sb: '', type })
  return Object.fromEntries(values.map(([name, value]) => [name, String(value)]))
}

/** The member and the session of an access token, as long as neither has ended. */
async function signedIn(query: Query, { claims }: Caller): Promise<factors.SignedIn> {
  if (!claims.sub) throw new AuthError(403, 'bad_jwt', 'invalid claim: missing sub claim')
  // Ids are compared as text, so a missing or malformed claim finds no row instead of causing a
  // cast error. `aal` is read from the row, not the token, so a raised or lowered level counts at
  // once.
  const [session] = await query<factors.SignedIn>(
    `select user_id as "userId", id as "sessionId", aal from auth.sessions
     where id::text = $1 and user_id::text = $2`,
    [claims.session_id, claims.sub],
  )
  if (!session) {
    throw new AuthError(403, 'session_not_found', 'Session from session_id claim in JWT does not exist')
  }
  return session
}

async function requireKnown(query: Query, email: string) {
  const known = await query('select 1 from auth.users where email = $1', [email])
  if (!known.length) throw new AuthError(422, 'otp_disabled', 'Signups not allowed for otp')
}

/** Takes the new address once the letters to both have been answered. */
async function changeAddress(query: Query, userId: string): Promise<boolean> {
  // An expired token still blocks the change, because `redeem` deletes only those still in time.
  // Both links must be used within their lifetime, or a new pair requested.
  const changed = await query(
    `update auth.users set email = email_change, email_change = ''
     where id = $1 and not exists (
       select from auth.one_time_tokens where user_id = $1 and token_type like 'email_change%')
     returning id`,
    [userId],
  )
  return changed.length > 0
}

/** One e-mail of a kind a minute for each account. */
async function limitLetters(
  query: Query,
  userId: string,
  sentAt: 'confirmation_sent_at' | 'email_change_sent_at',
) {
  // A column name cannot be a query parameter, so `sentAt` goes into the text; its type limits it
  // to two fixed names. A letter sent 20.5 seconds ago gives `ceil(39.5)`, a wait of 40; one never
  // sent gives null and passes. `for update` locks the row until the transaction ends, so
  // simultaneous requests take turns.
  const [user] = await query<{ wait: number | null }>(
    `select ceil(60 - extract(epoch from now() - ${sentAt}))::int as wait
     from auth.users where id = $1 for update`,
    [userId],
  )
  if (user?.wait && user.wait > 0) {
    const message = `For security purposes, you can only request this after ${user.wait} seconds.`
    throw new AuthError(429, 'over_email_send_rate_limit', message)
  }
}

function refusal(error: Error): AuthError {
  if (error instanceof AuthError) return error
  if (error instanceof TokenError) {
    return new AuthError(403, 'bad_jwt', `invalid JWT: unable to parse or verify signature, ${error.message}`)
  }
  // PostgreSQL codes that start with 22 are data errors, such as text that is no valid uuid, so
  // the input is blamed and the database's message passed on.
  if ('code' in error && String(error.code).startsWith('22')) {
    return new AuthError(400, 'validation_failed', error.message)
  }
  // After this status the client asks again.
  if (isAway(error))
    return new AuthError(503, 'unexpected_failure', 'The database cannot answer for a moment')
  return new AuthError(
    500,
    'unexpected_failure',
    'Unexpected failure, please check server logs for more information',
  )
}

async function read(c: Context): Promise<Record<string, unknown>> {
  try {
    return record(await c.req.json())
  } catch {
    throw new AuthError(400, 'bad_json', 'Could not parse request body as JSON')
  }
}

function record(value: unknown): Record<string, unknown> {
  // `typeof null` is also `'object'`, hence the second test. Other JSON, such as a number, becomes
  // an empty record whose fields then count as missing.
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
}

function textOf(body: Record<string, unknown>, name: string): string {
  // A missing field and one of another type both give an empty string, which callers can follow
  // with `||` for a fallback.
  return typeof body[name] === 'string' ? body[name] : ''
}

function addressOf(body: Record<string, unknown>): string {
  // Trimming and lower case make the spelling the same for each request; the token of a code is
  // computed over this exact text.
  const email = textOf(body, 'email').trim().toLowerCase()
  if (!/^[^\s@]+@[^\s@]+$/.test(email) || email.length > 255) {
    throw new AuthError(400, 'validation_failed', 'Unable to validate email address: invalid format')
  }
  return email
}
