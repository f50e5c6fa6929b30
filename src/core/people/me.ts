import { merged } from '../../ui/merged'
import { toast } from '../../ui/toast'
import { allPages } from '../backend/backend'
import { toSuspension } from '../backend/rows'
import { render } from '../page/frame'
import { type Assurance, type OwnMember, type StaffAccess, state } from '../state'
import { holdPeople, uid } from './people'

/** Somebody else is here, or nobody: what only the last member could read or had begun is gone at once. */
export function forgetMember(): void {
  forgetMe()
  Object.assign(state, {
    threads: state.threads.filter((post) => post.status === 'visible'),
    replies: state.replies.filter((reply) => reply.status === 'visible'),
    myLikes: new Set(),
    myReposts: new Set(),
    members: new Map(),
    team: new Set(),
    hosts: new Set(),
    bans: new Map(),
    allRoles: new Map(),
    reports: [],
    words: [],
    modLog: [],
    reportedEntries: new Map(),
    modAction: null,
    reporting: null,
    confirm: null,
    codeEmail: '',
    sort: 'latest',
    q: '',
  })
}

/** What the page knows of the member's own standing while nobody, or somebody new, is signed in. */
function forgetMe(): void {
  Object.assign(state, {
    meLoaded: false,
    staff: {},
    isOwner: false,
    adminRow: false,
    aal: 'aal1',
    nextAal: 'aal1',
    ban: null,
    warnings: [],
    incomplete: false,
    myMember: null,
    roles: new Set(),
  })
}

/**
 * Reads the member's standing: moderator row, assurance, suspension, warnings, private details, staff access.
 * The old record stays in force until the new one is whole, and a value that could not be read stays as it was.
 */
export const loadMe = merged(readMe)

async function readMe(): Promise<undefined> {
  const { sb } = state
  const me = uid()
  if (!sb || !me) forgetMe()
  if (!sb || !me || !navigator.onLine) return

  const [admin, levels, ban, warnings, member, roles, staff] = await Promise.all([
    sb.from('admins').select('user_id').eq('user_id', me).maybeSingle(),
    sb.auth.mfa.getAuthenticatorAssuranceLevel(),
    sb.from('bans').select('until, reason').eq('user_id', me).maybeSingle(),
    sb
      .from('warnings')
      .select('id, message, created_at')
      .eq('user_id', me)
      .is('seen_at', null)
      .order('created_at'),
    sb.from('members').select('*').eq('user_id', me).maybeSingle(),
    sb.from('staff_roles').select('role').eq('user_id', me),
    staffAccess(),
  ])
  if (me !== uid()) return

  if (!admin.error) state.adminRow = Boolean(admin.data)
  if (!levels.error) {
    state.aal = (levels.data.currentLevel ?? 'aal1') as Assurance
    state.nextAal = (levels.data.nextLevel ?? 'aal1') as Assurance
  }
  state.isOwner = state.adminRow && state.aal === 'aal2'
  if (!ban.error) state.ban = toSuspension(ban.data)
  if (!warnings.error) state.warnings = warnings.data
  if (!member.error) {
    state.myMember = member.data as OwnMember | null
    state.incomplete = member.data !== null && !member.data.date_of_birth
    state.meLoaded = true
  }
  // Until the details have come, nobody can tell whether the profile is complete.
  clearTimeout(askingAgain)
  if (!state.meLoaded) askingAgain = setTimeout(() => void loadMe().then(() => render()), 20_000)
  if (!roles.error) state.roles = new Set(roles.data.map((row) => row.role))
  if (staff) state.staff = staff
  awaitEndOfSuspension()
}

let askingAgain: ReturnType<typeof setTimeout> | undefined
let ending: ReturnType<typeof setTimeout> | undefined
/** A suspension that runs out ends on the open page too. */
function awaitEndOfSuspension(): void {
  clearTimeout(ending)
  const left = (state.ban?.until ?? Number.POSITIVE_INFINITY) - Date.now()
  // Timers hold 24 days at most; who is suspended for longer will have opened the page anew.
  if (left < 2 ** 31) ending = setTimeout(() => void loadMe().then(() => render()), left + 1000)
}

/** The member's staff access, an empty record for everybody else; null when it cannot be read: then the last one holds. */
export async function staffAccess(): Promise<StaffAccess | null> {
  if (!state.sb || !uid()) return {}
  const { data, error } = await state.sb.rpc('tav_staff_self')
  return error ? null : ((data ?? {}) as StaffAccess)
}

/** Everybody's private details, suspensions and roles, for moderators. */
export async function loadMembers(): Promise<void> {
  const { sb, isOwner } = state
  if (!sb || !isOwner) return
  const me = uid()
  const [profiles, members, hosts, admins, bans, roles] = await Promise.all([
    allPages((from, to) => sb.from('profiles').select('*').order('id').range(from, to)),
    allPages((from, to) => sb.from('members').select('*').order('user_id').range(from, to)),
    sb.from('hosts').select('user_id'),
    sb.from('admins').select('user_id'),
    sb.from('bans').select('user_id, until, reason'),
    sb.from('staff_roles').select('user_id, role'),
  ])
  if (me !== uid()) return
  // An empty register would say that nobody gave a name.
  if (members.error || profiles.error)
    return toast('The private details could not be read. Check your connection and try again.')

  holdPeople(profiles.data)
  state.members = new Map(
    members.data.map((row) => [
      row.user_id,
      {
        fullName: row.full_name ?? '',
        phone: row.phone ?? '',
        ageGroup: row.age_group ?? '',
        dob: row.date_of_birth ?? '',
        quarter: row.quarter ?? '',
      },
    ]),
  )
  state.team = new Set((admins.data ?? []).map((row) => row.user_id))
  state.hosts = new Set((hosts.data ?? []).map((row) => row.user_id))
  state.bans = new Map(
    (bans.data ?? []).flatMap((row) => {
      const running = toSuspension(row)
      return running ? [[row.user_id, running] as const] : []
    }),
  )
  const allRoles = new Map<string, Set<string>>()
  for (const { user_id, role } of roles.data ?? []) {
    allRoles.set(user_id, (allRoles.get(user_id) ?? new Set()).add(role))
  }
  state.allRoles = allRoles
}
