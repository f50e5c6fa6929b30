/*
 * Reads accounts from the auth tables and creates one when an address is new. PostgreSQL builds
 * the account as a single JSON object, so a row needs almost no reshaping here. Creating takes two
 * inserts, the user and then its identity, both sent through the query function that the caller
 * passes in; no transaction is opened here.
 */
import type { Query } from '../ground.ts'

export interface User {
  id: string
  aud: string
  role: string
  email: string
  phone: string
  email_confirmed_at: string | null
  last_sign_in_at: string | null
  app_metadata: Record<string, unknown>
  user_metadata: Record<string, unknown>
  /**
   * Left out altogether, not an empty list, when the account has no factors.
   */
  factors?: Factor[]
  identities: unknown[]
  created_at: string
  updated_at: string
  is_anonymous: boolean
}

interface Factor {
  id: string
  friendly_name: string
  factor_type: string
  status: 'verified' | 'unverified'
  created_at: string
  updated_at: string
}

/** The account as the client library knows it, with its authenticator apps. */
export async function userOf(query: Query, id: string): Promise<User | undefined> {
  // jsonb_agg over no rows gives null: identities turn that into an empty list, while factors stay
  // null for the return below to drop. A missing email or phone becomes an empty string.
  const [found] = await query<{ account: User; factors: Factor[] | null }>(
    `select jsonb_build_object(
       'id', id, 'aud', aud, 'role', role, 'email', coalesce(email, ''), 'phone', coalesce(phone, ''),
       'email_confirmed_at', email_confirmed_at, 'last_sign_in_at', last_sign_in_at,
       'app_metadata', raw_app_meta_data, 'user_metadata', raw_user_meta_data,
       'identities', (
         select coalesce(jsonb_agg(jsonb_build_object(
           'identity_id', i.id, 'id', i.provider_id, 'user_id', i.user_id, 'identity_data', i.identity_data,
           'provider', i.provider, 'email', i.email, 'last_sign_in_at', i.last_sign_in_at,
           'created_at', i.created_at, 'updated_at', i.updated_at) order by i.created_at), '[]')
         from auth.identities i where i.user_id = users.id),
       'created_at', created_at, 'updated_at', updated_at, 'is_anonymous', is_anonymous
     ) as account, (
       select jsonb_agg(jsonb_build_object(
         'id', f.id, 'friendly_name', f.friendly_name, 'factor_type', f.factor_type, 'status', f.status,
         'created_at', f.created_at, 'updated_at', f.updated_at) order by f.created_at)
       from auth.mfa_factors f where f.user_id = users.id
     ) as factors
     from auth.users where id = $1`,
    [id],
  )
  return found && { ...found.account, ...(found.factors && { factors: found.factors }) }
}

/** The account of an address, made when there is none. What the page sends along is kept with a new account only. */
export async function findOrCreateUser(query: Query, email: string, data: object) {
  const find = () =>
    query<{ id: string; confirmed: boolean }>(
      'select id, email_confirmed_at is not null as confirmed from auth.users where email = $1',
      [email],
    )
  const [known] = await find()
  if (known) return known

  // Another request may make the same account between the look above and this insert. The conflict
  // then returns no row instead of an error, and a second look finds the account that got there
  // first.
  const [made] = await query<{ id: string }>(
    `insert into auth.users (id, aud, role, email, raw_app_meta_data, raw_user_meta_data, created_at, updated_at)
     values (gen_random_uuid(), 'authenticated', 'authenticated', $1,
       '{"provider": "email", "providers": ["email"]}', $2, now(), now())
     on conflict do nothing returning id`,
    [email, JSON.stringify(data)],
  )
  if (!made) return (await find())[0]!
  // An e-mail identity has no outside provider to number it, so the user's own id serves as
  // provider_id and as sub.
  await query(
    `insert into auth.identities (id, provider_id, user_id, provider, identity_data, created_at, updated_at)
     select gen_random_uuid(), id::text, id, 'email', jsonb_build_object('sub', id, 'email', email), now(), now()
     from auth.users where id = $1`,
    [made.id],
  )
  return { id: made.id, confirmed: false }
}
