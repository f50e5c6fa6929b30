/*
 * Manages authenticator apps as a second sign-in step. `enrol` stores an unverified factor,
 * `challenge` opens a short-lived question for it, and `verify` answers that question with a code,
 * marks the factor verified and lifts the session to `aal2`; `remove` undoes the lift. All state
 * lives in the `auth` tables, so nothing is kept here between calls. The member passed in must
 * already be matched to a stored session, because its `aal` is taken as given.
 */
import { Secret, TOTP } from 'otpauth'
import { encode } from 'uqr'
import type { Query, Settings } from '../ground.ts'
import { AuthError } from './error.ts'
import { nextTokens, noteMethod, type Session } from './sessions.ts'

/** Who asks: the member and the session of their device. */
export interface SignedIn {
  userId: string
  sessionId: string
  aal: string
}

/**
 * Used both for the `expires_at` told to the client and for the check in `verify`, so the two
 * agree.
 */
const challengeMinutes = 5

/** Starts to set up an authenticator app; it counts once a first code of it was right. */
export async function enrol(query: Query, member: SignedIn, email: string, name: string, issuer: string) {
  // A name that is blank after trimming matches nothing here, so this check lets a member have
  // several unnamed apps.
  const [same] = await query<{ one: number }>(
    `select 1 as one from auth.mfa_factors where user_id = $1 and friendly_name = $2 and trim($2) <> ''`,
    [member.userId, name],
  )
  if (same) {
    const message = `A factor with the friendly name "${name}" for this user already exists`
    throw new AuthError(422, 'mfa_factor_name_conflict', message)
  }
  // The first app can be set up from an `aal1` session. Once one is verified, a further one needs
  // `aal2`; otherwise a session without the second step could add its own app and raise itself
  // with it.
  if (member.aal !== 'aal2' && (await hasVerified(query, member.userId))) {
    throw new AuthError(403, 'insufficient_aal', 'AAL2 required to enroll a new factor')
  }
  // 20 bytes are 160 bits, which base32 writes as 32 characters.
  const secret = new Secret({ size: 20 })
  const [factor] = await query<{ id: string }>(
    `insert into auth.mfa_factors (id, user_id, friendly_name, factor_type, status, secret, created_at, updated_at)
     values (gen_random_uuid(), $1, $2, 'totp', 'unverified', $3, now(), now()) returning id`,
    [member.userId, name, secret.base32],
  )
  // Algorithm, digits and period stay at the library's defaults here, in `verify` and in
  // `currentCode`. Changing them in one place alone would make right codes fail.
  const uri = new TOTP({ secret, issuer, label: email }).toString()
  return {
    id: factor!.id,
    type: 'totp',
    friendly_name: name,
    totp: { qr_code: qrPicture(uri), secret: secret.base32, uri },
  }
}

export async function challenge(query: Query, member: SignedIn, factorId: string) {
  const factor = await ownFactor(query, member, factorId)
  const [made] = await query<{ id: string; expires_at: number }>(
    `insert into auth.mfa_challenges (factor_id) values ($1)
     returning id, extract(epoch from created_at + make_interval(mins => $2))::int as expires_at`,
    [factor.id, challengeMinutes],
  )
  return { id: made!.id, type: 'totp', expires_at: made!.expires_at }
}

/**
 * A right code raises this session. The member's sessions that were opened without one end, and so do apps whose
 * set-up was never finished.
 */
export async function verify(
  query: Query,
  settings: Settings,
  member: SignedIn,
  factorId: string,
  challengeId: string,
  code: string,
): Promise<Session> {
  const factor = await ownFactor(query, member, factorId)
  // `verified_at is null` lets a challenge succeed once. Freshness is selected rather than
  // filtered on, so that an expired challenge gets a different error from an unknown one.
  const [asked] = await query<{ fresh: boolean }>(
    `select created_at > now() - make_interval(mins => $3) as fresh
     from auth.mfa_challenges where id = $1 and factor_id = $2 and verified_at is null`,
    [challengeId, factor.id, challengeMinutes],
  )
  if (!asked) {
    const message = 'MFA factor with the provided challenge ID not found'
    throw new AuthError(422, 'mfa_factor_not_found', message)
  }
  if (!asked.fresh) {
    const message = `MFA challenge ${challengeId} has expired, verify against another challenge or create a new challenge.`
    throw new AuthError(422, 'mfa_challenge_expired', message)
  }
  // `validate` returns the distance in time steps, and 0 means the current step, hence the
  // comparison with `null`. A window of 1 also accepts the step before and the step after.
  if (new TOTP({ secret: factor.secret }).validate({ token: code, window: 1 }) === null) {
    throw new AuthError(422, 'mfa_verification_failed', 'Invalid TOTP code entered')
  }
  await query('update auth.mfa_challenges set verified_at = now() where id = $1', [challengeId])
  await query(`update auth.mfa_factors set status = 'verified', updated_at = now() where id = $1`, [
    factor.id,
  ])
  // Must follow the update above: this factor is still unverified until then and would be deleted
  // too.
  await query(`delete from auth.mfa_factors where user_id = $1 and status = 'unverified'`, [member.userId])
  await query(`update auth.sessions set aal = 'aal2', factor_id = $2 where id = $1`, [
    member.sessionId,
    factor.id,
  ])
  // Runs after this session was raised to `aal2`; the other way round it would end the member's
  // own session.
  await query(`delete from auth.sessions where user_id = $1 and aal = 'aal1'`, [member.userId])
  await noteMethod(query, member.sessionId, 'totp')
  return nextTokens(query, settings, member.sessionId)
}

/** The sessions that an app had raised fall back to the first level. */
export async function remove(query: Query, member: SignedIn, factorId: string) {
  const factor = await ownFactor(query, member, factorId)
  // An app whose set-up was never finished can be removed from an `aal1` session.
  if (factor.status === 'verified' && member.aal !== 'aal2') {
    throw new AuthError(422, 'insufficient_aal', 'AAL2 required to unenroll verified factor')
  }
  await query('delete from auth.mfa_factors where id = $1', [factor.id])
  await query(
    `with lowered as (
       update auth.sessions set aal = 'aal1', factor_id = null where factor_id = $1 returning id
     )
     delete from auth.mfa_amr_claims where authentication_method = 'totp' and session_id in (select id from lowered)`,
    [factor.id],
  )
  return { id: factor.id }
}

/** The six digits that an authenticator app shows now. */
export const currentCode = (secret: string) => new TOTP({ secret }).generate()

async function hasVerified(query: Query, userId: string): Promise<boolean> {
  const found = await query(`select 1 from auth.mfa_factors where user_id = $1 and status = 'verified'`, [
    userId,
  ])
  return found.length > 0
}

async function ownFactor(query: Query, member: SignedIn, factorId: string) {
  // The id is compared as text, so a malformed one finds no row instead of failing as a uuid.
  // Another member's factor gets the same 404.
  const [factor] = await query<{ id: string; status: string; secret: string }>(
    'select id, status, secret from auth.mfa_factors where id::text = $1 and user_id = $2',
    [factorId, member.userId],
  )
  if (!factor) throw new AuthError(404, 'mfa_factor_not_found', 'Factor not found')
  return factor
}

/** Drawn without a `#`: the client puts the text into a data address as it is. */
function qrPicture(text: string): string {
  const { size, data } = encode(text, { ecc: 'M', border: 4 })
  // One unit square for each dark cell: row 2, column 5 becomes `M5 2h1v1h-1z`.
  const squares = data.flatMap((row, y) => row.flatMap((dark, x) => (dark ? [`M${x} ${y}h1v1h-1z`] : [])))
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${size} ${size}" shape-rendering="crispEdges">` +
    `<rect width="${size}" height="${size}" fill="white"/><path d="${squares.join('')}" fill="black"/></svg>`
  )
}
