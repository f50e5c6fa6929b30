import { createHmac, timingSafeEqual } from 'node:crypto'
import type { Query, Settings } from '../ground.ts'
import { signToken } from '../tokens.ts'
import { AuthError } from './error.ts'
import { type User, userOf } from './users.ts'

const lifetime = 3600

export interface Session {
  access_token: string
  token_type: 'bearer'
  expires_in: number
  expires_at: number
  refresh_token: string
  user: User
}

/** Signs a member in on one more device. */
export async function openSession(query: Query, settings: Settings, userId: string): Promise<Session> {
  await query('update auth.users set last_sign_in_at = now(), updated_at = now() where id = $1', [userId])
  const [session] = await query<{ id: string }>(
    `insert into auth.sessions (user_id, aal) values ($1, 'aal1') returning id`,
    [userId],
  )
  await noteMethod(query, session!.id, 'otp')
  return nextTokens(query, settings, session!.id)
}

/** Puts a new pair of tokens in the place of the session's present one. */
export async function nextTokens(query: Query, settings: Settings, sessionId: string): Promise<Session> {
  const [token] = await query<{ token: string }>(
    `with used as (
       update auth.refresh_tokens set revoked = true, updated_at = now()
       where session_id = $1 and not revoked
       returning token
     )
     insert into auth.refresh_tokens (token, user_id, session_id, parent)
     select gen_random_uuid(), user_id, id, (select token from used) from auth.sessions where id = $1
     returning token`,
    [sessionId],
  )
  await query('update auth.sessions set refreshed_at = now(), updated_at = now() where id = $1', [sessionId])
  return sessionAnswer(query, settings, sessionId, token!.token)
}

/**
 * Renews a session. Two tabs may renew at once, and an answer may get lost: a used token still brings the present
 * one while that is unused, and for ten seconds. Later use means that somebody copied it, so the session ends;
 * the answer is then an error to throw after the commit.
 */
export async function renewSession(
  query: Query,
  settings: Settings,
  shown: string,
): Promise<Session | AuthError> {
  const unknown = new AuthError(
    400,
    'refresh_token_not_found',
    'Invalid Refresh Token: Refresh Token Not Found',
  )
  const [token = '', mark = ''] = shown.split('.')
  if (!same(mark, seal(settings, token))) return unknown

  const [session] = await query<{ id: string }>(
    `select id from auth.sessions
     where id = (select session_id from auth.refresh_tokens where token = $1) for update`,
    [token],
  )
  if (!session) return unknown

  const [use] = await query<{ revoked: boolean; forgiven: boolean; present: string }>(
    `select shown.revoked, present.token as present,
       present.parent = shown.token or shown.updated_at > now() - interval '10 seconds' as forgiven
     from auth.refresh_tokens shown
     join auth.refresh_tokens present on present.session_id = shown.session_id and not present.revoked
     where shown.token = $1`,
    [token],
  )
  if (!use?.revoked) return nextTokens(query, settings, session.id)
  if (use.forgiven) return sessionAnswer(query, settings, session.id, use.present)

  await query('delete from auth.sessions where id = $1', [session.id])
  return new AuthError(400, 'refresh_token_already_used', 'Invalid Refresh Token: Already Used')
}

/** Remembers how the member proved who they are. */
export async function noteMethod(query: Query, sessionId: string, method: 'otp' | 'totp') {
  await query(
    `insert into auth.mfa_amr_claims (session_id, authentication_method) values ($1, $2)
     on conflict (session_id, authentication_method) do update set updated_at = now()`,
    [sessionId, method],
  )
}

async function sessionAnswer(
  query: Query,
  settings: Settings,
  sessionId: string,
  refreshToken: string,
): Promise<Session> {
  const [session] = await query<{ user_id: string; aal: string; amr: unknown }>(
    `select user_id, aal, (
       select jsonb_agg(
         jsonb_build_object('method', authentication_method, 'timestamp', extract(epoch from updated_at)::int)
         order by updated_at desc)
       from auth.mfa_amr_claims where session_id = sessions.id
     ) as amr
     from auth.sessions where id = $1`,
    [sessionId],
  )
  const user = (await userOf(query, session!.user_id))!
  const claims = {
    iss: `${settings.backendUrl}/auth/v1`,
    sub: user.id,
    aud: user.aud,
    role: user.role,
    email: user.email,
    phone: user.phone,
    app_metadata: user.app_metadata,
    user_metadata: user.user_metadata,
    session_id: sessionId,
    is_anonymous: user.is_anonymous,
    aal: session!.aal,
    amr: session!.amr,
  }
  return {
    access_token: await signToken(settings.jwtSecret, claims, lifetime),
    token_type: 'bearer',
    expires_in: lifetime,
    expires_at: Math.floor(Date.now() / 1000) + lifetime,
    refresh_token: `${refreshToken}.${seal(settings, refreshToken)}`,
    user,
  }
}

/** The half of a refresh token that the database does not hold: who reads the table cannot renew a session. */
function seal(settings: Settings, token: string): string {
  return createHmac('sha256', settings.jwtSecret).update(`refresh ${token}`).digest('base64url')
}

function same(a: string, b: string): boolean {
  const [left, right] = [Buffer.from(a), Buffer.from(b)]
  return left.length === right.length && timingSafeEqual(left, right)
}
