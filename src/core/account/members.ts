import { html } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { count } from '../../lib/text'
import { ageOn, fmtDate, fmtHere, localToday } from '../../lib/time'
import { draw } from '../../ui/draw'
import { copyText } from '../../ui/share'
import { toast } from '../../ui/toast'
import { added, additionsMark } from '../features/features'
import { obadge, person, vbadge } from '../people/people'
import { rolesOf } from '../people/rights'
import { type MemberId, type Suspension, state } from '../state'
import { spreadsheet } from './spreadsheet'
import './members.css'

/** A line of the register: what moderators know of a member. */
export interface Registered {
  id: MemberId
  displayName: string
  area: string
  interests: string[]
  joinedAt: number
  fullName: string
  phone: string
  ageGroup: string
  minor: boolean
  verified: boolean
  isMod: boolean
  ban?: Suspension
  isHost: boolean
  roles: Set<string>
}

/** Everybody who has registered, newest first. */
function memberRows(): Registered[] {
  const today = localToday()
  return [...state.people]
    .map(([id, one]): Registered => {
      const details = state.members.get(id)
      const age = details?.dob ? ageOn(details.dob, today) : null
      return {
        id,
        displayName: one.displayName,
        area: details?.quarter || one.area,
        interests: one.interests,
        joinedAt: one.joinedAt,
        fullName: details?.fullName ?? '',
        phone: details?.phone ?? '',
        ageGroup: age === null ? (details?.ageGroup ?? '') : String(age),
        minor: age === null ? details?.ageGroup === 'Under 18' : age < 18,
        verified: one.verified,
        isMod: state.team.has(id),
        ban: state.bans.get(id),
        isHost: state.hosts.has(id),
        roles: rolesOf(id),
      }
    })
    .sort((a, b) => b.joinedAt - a.joinedAt)
}

export function renderMembers(): void {
  if (state.view !== 'members') return
  // Before the register has come, the page knows only those whom it shows.
  const rows = state.members.size ? memberRows() : []
  draw(
    'membersView',
    html`<div class="view-head">
        <button class="btn plain back" type="button" data-action="back">← All posts</button>
        <h1>Registered members</h1>
        <p>
          Only moderators can see this page. Full names, phone numbers and age groups stay private to moderators.
        </p>
      </div>
      <div class="row-of">
        <b id="membersCount">${rows.length ? count(rows.length, 'registered member') : 'Loading…'}</b>
        <button class="btn small push" type="button" data-action="copy-members">Copy as spreadsheet rows</button>
      </div>
      <div id="membersTable">${table(rows)}</div>`,
  )
}

const table = (rows: Registered[]) => html`<table class="table tools members">
  <thead>
    <tr>
      ${['Member', 'Phone', 'Age', 'Quarter', 'Interests', 'Joined', 'Status', 'Actions'].map(
        (name) => html`<th scope="col">${name}</th>`,
      )}
    </tr>
  </thead>
  <tbody>
    ${repeat(
      rows,
      (row) => row.id,
      (row) => html`<tr>${guard(shownOf(row), () => line(row))}</tr>`,
    )}
  </tbody>
</table>`

/** Everything that a line shows: in a register of thousands, only a line that changed is drawn anew. */
const shownOf = (row: Registered) => [
  ...Object.values({ ...row, interests: 0, ban: 0, roles: 0 }),
  row.interests.join(),
  row.ban?.until,
  [...row.roles].join(),
  state.people.get(row.id)?.avatarPath,
  state.badgeHolders,
  state.roles,
  additionsMark(),
]

const line = (row: Registered) => html`<td>
    <div class="who">
      <img class="avatar s" src=${person(row.id).avatarUrl} alt="" loading="lazy" />
      <div class="who-line"><b>${row.displayName}</b>${vbadge(row.id)}${obadge(row.id)}</div>
      <div class="who-when">${row.fullName || 'Full name not given'}</div>
    </div>
  </td>
  <td data-label="Phone">${row.phone}</td>
  <td data-label="Age">${row.ageGroup}</td>
  <td data-label="Quarter">${row.area}</td>
  <td data-label="Interests">${row.interests.map((interest) => html`<span class="tag">${interest}</span> `)}</td>
  <td data-label="Joined">${fmtDate(row.joinedAt)}</td>
  <td data-label="Status">${standing(row)}</td>
  <td><div class="mod">${added('register-tools', row)}</div></td>`

function standing(row: Registered) {
  const suspended =
    row.ban && `Suspended${Number.isFinite(row.ban.until) ? ` until ${fmtHere(row.ban.until)}` : ''}`
  const tags = [
    row.verified && html`<span class="tag good">Verified</span>`,
    row.isMod && html`<span class="tag">Moderator</span>`,
    row.isHost && html`<span class="tag">Live host</span>`,
    row.roles.has('admin') && html`<span class="tag">Admin</span>`,
    row.minor && html`<span class="tag">Under 18</span>`,
    suspended && html`<span class="tag stop">${suspended}</span>`,
    ...added('register-status', row.id),
  ].filter(Boolean)
  return tags.length ? tags.map((tag) => html`${tag} `) : html`<span class="soft">Active</span>`
}

export async function copyMembers(): Promise<void> {
  const copied = await copyText(spreadsheet(memberRows()))
  toast(
    copied
      ? 'Copied. Paste into Excel or Google Sheets.'
      : 'Copy was blocked. Select the table and copy it instead.',
  )
}
