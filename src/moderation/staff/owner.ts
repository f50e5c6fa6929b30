import { html, nothing } from 'lit-html'
import { config } from '../../core/backend/config'
import { PART_SET_UP } from '../../core/backend/vocabulary'
import { carryOut } from '../../core/features/taps'
import { ask } from '../../core/forms/question'
import { state } from '../../core/state'
import { during } from '../../ui/during'
import { choice, tick } from '../../ui/field'
import { icon } from '../../ui/icon'
import { toast } from '../../ui/toast'
import { control, type Found, type FullRole } from './data'
import { type Area, reload, say } from './desk'
import { findForm, search } from './find'

/** The owner's way into everything, and who else has full access. */
export const owner: Area<FullRole[]> = {
  load: () => control<FullRole[]>('full_roles'),
  draw: (roles) => html`
    <section class="card stack">
      <h2>Your Owner Control Centre</h2>
      <p>
        Your protected Owner account has full website management access after two-step login. Choose a section below. Member
        rules and staff limits still apply to other accounts.
      </p>
      ${GROUPS.map(
        ([name, buttons]) => html`<div class="stack">
          <h3>${name}</h3>
          <div class="row-of">${buttons}</div>
        </div>`,
      )}
    </section>
    <section class="card stack">
      <h2>Full administrators &amp; moderators</h2>
      <p>
        Use limited roles for normal staff work. Full roles give broad access to existing moderator tools. Only your owner
        account can grant or remove full roles.
      </p>
      <div id="adminFullRoles">${roles.map(roleRow)}${roles.length ? nothing : html`<p>No full roles found.</p>`}</div>
      ${findForm(finder)}
    </section>
    ${dashboards()}`,
}

const tab = (name: string, label: string) =>
  html`<button class="btn small" type="button" data-staff-tab=${name}>${label}</button>`
const place = (name: string, label: string) =>
  html`<button class="btn small" type="button" data-owner-open=${name}>${label}</button>`
const tool = (name: string, label: string) =>
  html`<button class="btn small" type="button" data-owner-tool=${name}>${label}</button>`

const GROUPS = [
  [
    'Music & media',
    [
      html`<button class="btn small" type="button" data-owner-music-upload>♫ Upload song</button>`,
      place('viveverove', 'Music library'),
      tool('artist-review', 'Review artists'),
      tool('video-review', 'Review creator videos'),
      tab('content', 'Posts, comments & reports'),
      html`<button class="btn small" type="button" data-action="compose">
        <span class="sr">＋ </span>${icon('plus')}Create an update
      </button>`,
    ],
  ],
  [
    'People & responsibilities',
    [
      tab('team', 'Staff & limited moderators'),
      tab('members', 'Members & account controls'),
      place('members', 'Member directory'),
    ],
  ],
  [
    'Website & business',
    [
      tab('website', 'Edit website & create pages'),
      tab('marketplace', 'Manage Buy&Sell'),
      place('sponsors', 'Adverts & sponsors'),
      place('activity', 'Website activity'),
    ],
  ],
  [
    'Live, learning & community',
    [
      tab('live', 'Approve Live requests'),
      place('live', 'Open Tavro Live'),
      tool('dj', 'DJ Booth'),
      tab('opportunities', 'Manage Learn'),
      place('heritage', 'Arkelo history'),
      tab('mediation', 'Settle a matter'),
    ],
  ],
] as const

// ---- Ways into other features

/** The place that a shortcut leads to, and what it calls there. */
const TOOLS: Record<string, { place?: string; object: string; call: string } | undefined> = {
  '': { place: 'viveverove', object: 'TavroArtists', call: 'openUpload' },
  'artist-review': { place: 'viveverove', object: 'TavroArtists', call: 'openReviews' },
  'video-review': { place: 'vantu', object: 'TavroVantu', call: 'openReviewQueue' },
  dj: { object: 'TavroDJs', call: 'open' },
}

/** Each destination checks the member's rights as well. */
export async function ownerTool(name: string, button: HTMLElement): Promise<void> {
  const { data, error } = await during(button, state.sb!.rpc('tav_viveverove_owner_upload'))
  if (error || data !== true) {
    return toast('Confirm your Owner account with two-step login to use these controls.')
  }
  const shortcut = 'ownerOpen' in button.dataset ? { place: name } : TOOLS[name]
  if (!shortcut) return
  try {
    if (shortcut.place) await carryOut(shortcut.place, button)
    if ('object' in shortcut) await call(shortcut.object, shortcut.call)
  } catch (failure) {
    toast((failure as Error).message || 'Could not open this control.')
  }
}

async function call(object: string, name: string): Promise<void> {
  const feature = (window as unknown as Record<string, Record<string, () => unknown> | undefined>)[object]
  if (!feature?.[name]) throw new Error(PART_SET_UP)
  await feature[name]()
}

// ---- Full roles

const roleRow = (role: FullRole) => html`<div class="st-row st-line">
  <p>
    <b>${role.display_name}</b><br />${
      role.owner ? 'Owner · protected' : role.administrator ? 'Full site administrator' : 'Full moderator'
    }
  </p>
  ${
    role.owner
      ? nothing
      : html`<button class="btn small danger" type="button" @click=${() => remove(role)}>Remove full access</button>`
  }
</div>`

const finder = search({
  id: 'adminFullSearch',
  label: 'Find a member for full access',
  placeholder: 'Member’s display name',
  find: (query) => control<Found[]>('member_search', { query }),
  standing,
  isClosed: (one) => Boolean(one.owner),
  none: 'No matching members.',
  choose: grant,
})

export function standing({ owner, full_moderator, verified }: Found): string {
  return owner ? 'Owner' : full_moderator ? 'Full moderator' : verified ? 'Verified member' : 'Member'
}

function grant({ id, display_name }: Found): void {
  let values = { administrator: 'false', trusted: false }
  ask({
    title: `Full access for ${display_name}?`,
    confirm: 'Grant full access',
    fields: {
      take({ target }) {
        const { name, value, checked } = target as HTMLInputElement
        values = { ...values, [name]: name === 'trusted' ? checked : value }
      },
      forget() {},
    },
    body: () => html`<p>
        This gives broad access to moderation tools. The member must be an adult with a complete profile and verified two-step
        login. For selected duties, use a limited moderator role instead.
      </p>
      ${choice({
        name: 'administrator',
        label: 'Full role',
        value: values.administrator,
        options: [
          ['false', 'Full moderator'],
          ['true', 'Full site administrator'],
        ],
      })}
      ${tick('trusted', 'I trust this person with full access and have reviewed the responsibilities.', values.trusted, true)}`,
    async act() {
      const administrator = values.administrator === 'true'
      await control('grant_full', { user_id: id, administrator, confirm_full_access: values.trusted })
      finder.clear()
      say('Full access saved. Two-step login is required.')
      reload()
    },
  })
}

function remove({ user_id, display_name }: FullRole): void {
  ask({
    title: 'Remove full access?',
    body: () => html`<p>
      Remove full administrator and moderator roles from ${display_name}? Normal membership and any separately assigned limited
      staff duties remain.
    </p>`,
    async act() {
      await control('remove_full', { user_id, confirm_full_access: true })
      reload()
    },
  })
}

// ---- Where the site itself lives

function dashboards() {
  const { hosting, database } = config().dashboards ?? {}
  const link = (address: string | undefined, label: string) =>
    address
      ? html`<a class="btn small" href=${address} target="_blank" rel="noopener noreferrer">${label} ↗</a>`
      : nothing
  if (!hosting && !database) return nothing
  return html`<details class="card">
    <summary>Advanced hosting &amp; database access</summary>
    <p>
      These dashboards manage source files, deployments, database configuration and backups. Sign into your existing owner
      accounts there. Passwords and private keys stay in those services.
    </p>
    <div class="row-of">${link(hosting, 'Open website hosting')}${link(database, 'Open database dashboard')}</div>
  </details>`
}
