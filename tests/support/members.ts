import { nextTokens, openSession, type Session } from '../../platform/auth/sessions.ts'
import type { Town } from '../../platform/index.ts'
import { storeFile } from '../../platform/storage/service.ts'

/** Whatever a test does not care about is left out: an adult with a complete profile, who may take part in all. */
export interface Person {
  firstName?: string
  surname?: string
  email?: string
  phone?: string
  /** As `1990-01-31`. */
  born?: string
  quarter?: string
  /** False for an adult without a photo, whose profile is therefore not complete. Nobody under 18 has one. */
  photo?: boolean
  /** False for an account that has not filled in a profile yet. */
  registered?: boolean
  moderator?: boolean
  owner?: boolean
  suspended?: boolean
}

export interface Member {
  id: string
  email: string
  /** As the site shows it: "Ada O." */
  name: string
  fullName: string
  /** Opens a session; moderators and the owner have passed the second step. */
  signIn(): Promise<Session>
}

const firstNames = [
  'Ada',
  'Bola',
  'Chidi',
  'Dayo',
  'Efe',
  'Femi',
  'Gozie',
  'Halima',
  'Ife',
  'Jide',
  'Kemi',
  'Lola',
]
let count = 0

const photoOf = (id: string) => `${id}/avatar-${id.replaceAll('-', '')}.webp`
/** One grey dot, as WebP. */
const square = Buffer.from('UklGRiQAAABXRUJQVlA4IBgAAAAwAQCdASoBAAEAAgA0JaQAA3AA/vuUAAA=', 'base64')

/** Makes an account and its profile directly in the database. */
export async function makeMember(town: Town, person: Person = {}): Promise<Member> {
  const number = ++count
  const {
    firstName = firstNames[number % firstNames.length]!,
    surname = 'Obi',
    email = `${firstName}.${number}@arkelo.test`.toLowerCase(),
    phone = `+23480${String(number).padStart(8, '0')}`,
    born = '1990-01-31',
    quarter = 'Soriba',
    registered = true,
    moderator = false,
    owner = false,
    suspended = false,
  } = person
  const adult = new Date().getFullYear() - Number(born.slice(0, 4)) > 18
  const photo = person.photo ?? adult
  const fullName = `${firstName} ${surname}`
  const name = `${firstName} ${surname[0]!.toUpperCase()}.`

  const id = await town.ground.database.asService(async (query) => {
    const [account] = await query<{ id: string }>(
      `insert into auth.users (id, aud, role, email, email_confirmed_at, raw_app_meta_data, raw_user_meta_data,
         created_at, updated_at)
       values (gen_random_uuid(), 'authenticated', 'authenticated', $1, now(),
         '{"provider": "email", "providers": ["email"]}', '{}', now(), now()) returning id`,
      [email],
    )
    const id = account!.id
    if (registered) {
      await query(
        `insert into members (user_id, full_name, phone, date_of_birth, age_group, quarter, rules_accepted_at)
         values ($1, $2, $3, $4::date, $5, $6, now())`,
        [id, fullName, phone, born, ageGroup(born), quarter],
      )
      await query(`insert into profiles (id, display_name, area, avatar_path) values ($1, $2, $3, $4)`, [
        id,
        name,
        adult ? quarter : '',
        photo ? photoOf(id) : null,
      ])
    }
    if (owner) await query('select app.set_owner($1)', [id])
    else if (moderator) await query('insert into admins (user_id) values ($1)', [id])
    if (suspended) await query(`insert into bans (user_id, reason) values ($1, 'Insults')`, [id])
    return id
  })
  if (registered && photo) await storeFile(town.ground, 'photos', photoOf(id), square, 'image/webp', id)
  return { id, email, name, fullName, signIn: () => signIn(town, id, moderator || owner) }
}

/** The account `$1` has an authenticator app. */
export const GIVE_AUTHENTICATOR = `
  insert into auth.mfa_factors (id, user_id, friendly_name, factor_type, status, secret, created_at, updated_at)
  values (gen_random_uuid(), $1, 'Tavro Arkelo', 'totp', 'verified', 'JBSWY3DPEHPK3PXP', now(), now())
  on conflict do nothing`

function signIn({ ground: { database, settings } }: Town, id: string, secondStep: boolean): Promise<Session> {
  return database.asService(async (query) => {
    const session = await openSession(query, settings, id)
    if (!secondStep) return session
    await query(GIVE_AUTHENTICATOR, [id])
    const [raised] = await query<{ id: string }>(
      `update auth.sessions set aal = 'aal2'
       where id = (select session_id from auth.refresh_tokens where token = $1) returning id`,
      [session.refresh_token.split('.')[0]],
    )
    return nextTokens(query, settings, raised!.id)
  })
}

function ageGroup(born: string) {
  const age = (Date.now() - Date.parse(born)) / (365.25 * 24 * 3600 * 1000)
  if (age < 18) return 'Under 18'
  if (age < 25) return '18–24'
  if (age < 31) return '25–30'
  return age < 36 ? '31–35' : 'Over 35'
}
