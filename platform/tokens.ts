import { createHmac } from 'node:crypto'
import { errors, type JWTPayload, jwtVerify, SignJWT } from 'jose'
import { type Caller, TokenError } from './ground.ts'

/** The two keys of a project: the page carries the visitor's, server functions the service's. */
export const projectKeys = (secret: string) => ({
  anonKey: keyOf(secret, 'publishable'),
  serviceKey: keyOf(secret, 'secret'),
})

/** Those of an older project, which are tokens. */
export async function oldProjectKeys(secret: string, visitorRole = 'anon') {
  const key = (role: string) => signToken(secret, { iss: 'supabase', role }, '10y')
  return { anonKey: await key(visitorRole), serviceKey: await key('service_role') }
}

const keyOf = (secret: string, kind: string) =>
  `sb_${kind}_${createHmac('sha256', secret).update(kind).digest('base64url')}`

/** A token that holds for so many seconds, or for a span such as `10y`. */
export function signToken(secret: string, claims: JWTPayload, lifetime: number | string): Promise<string> {
  const now = Math.floor(Date.now() / 1000)
  return new SignJWT(claims)
    .setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
    .setIssuedAt(now)
    .setExpirationTime(typeof lifetime === 'number' ? now + lifetime : lifetime)
    .sign(bytes(secret))
}

/** The claims of a token that this project signed; throws `TokenError` for any other and for an expired one. */
export async function readToken(secret: string, token: string): Promise<JWTPayload> {
  try {
    const { payload } = await jwtVerify(token, bytes(secret), { algorithms: ['HS256'] })
    return payload
  } catch (error) {
    if (error instanceof errors.JWTExpired) throw new TokenError('expired', 'JWT expired')
    throw new TokenError('bad', 'Invalid token')
  }
}

/** Who a token or key speaks for. A token without a role speaks for a visitor. */
export async function callerOf(secret: string, token: string, visitorRole = 'anon'): Promise<Caller> {
  const { anonKey, serviceKey } = projectKeys(secret)
  const claims =
    token === anonKey
      ? { role: visitorRole }
      : token === serviceKey
        ? { role: 'service_role' }
        : await readToken(secret, token)
  return { role: typeof claims.role === 'string' ? claims.role : visitorRole, claims }
}

/**
 * What a request shows: the member's own token, else the project's key. A key that is no token travels as `apikey`; as
 * the token it counts only beside that, and is nothing anybody knows without.
 */
export function shownToken(headers: Headers): string | undefined {
  const token = bearerOf(headers)
  const key = headers.get('apikey') ?? undefined
  return token?.startsWith('sb_') && token !== key ? '' : (token ?? key)
}

export const bearerOf = (headers: Headers): string | undefined =>
  headers.get('authorization')?.match(/^Bearer\s+(\S+)$/i)?.[1]

const bytes = (secret: string) => new TextEncoder().encode(secret)
