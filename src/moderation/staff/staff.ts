import { html, nothing } from 'lit-html'
import type { Feature } from '../../core/features/feature'
import { closeQuestion } from '../../core/forms/question'
import { render } from '../../core/page/frame'
import { loadMe } from '../../core/people/me'
import { type StaffAccess, state, uid } from '../../core/state'
import { fmtDate, ms } from '../../lib/time'
import { byId, draw } from '../../ui/draw'
import { expose } from '../../ui/expose'
import { manage } from './data'
import { type Area, attempt, clearDesk, desk, enterArea, openTabName, reload, say } from './desk'
import { forgetSelected, members } from './members'
import { myLimits, readMyLimits, standing } from './my-limits'
import { opportunities } from './opportunities'
import { owner, ownerTool } from './owner'
import { live, marketplace } from './requests'
import { content } from './review'
import { stage, tabName, tabsFor } from './rules'
import { dutyTags } from './tags'
import { forgetTeam, team } from './team'
import { website } from './website'
import './staff.css'
import { failed } from '../../ui/failed'

/** The workspace of those who hold duties, of who shares them out, and of the site's owner. */
export default {
  draw: { staff: drawStaff },
  everywhere: drawOutside,
  enter: {
    staff() {
      if (stage(state.staff) === 'member') void readMyLimits()
      reload()
    },
  },
  taps: {
    'data-staff-tab': openTab,
    'data-owner-open': ownerTool,
    'data-owner-tool': ownerTool,
  },
  signedOut() {
    closeQuestion()
    clearDesk()
    forgetTeam()
    forgetSelected()
  },
} satisfies Feature

const AREAS: Record<string, Area | undefined> = {
  owner,
  team,
  content,
  live,
  marketplace,
  opportunities,
  members,
  website,
  mediation: {
    draw: () => html`<section class="card stack">
      <h2>Help both people find common ground</h2>
      <p>
        Only rooms where both participants requested help appear in the neutral-helper queue. Accept only if you have no
        conflict of interest. Private email referrals require both people to approve the exact reviewer.
      </p>
      <div>
        <button class="btn primary" type="button" data-action="ground" data-staff="ground">Open Settle a matter</button>
      </div>
    </section>`,
  },
}

function openTab(tab: string): void {
  Object.assign(desk, { tab, message: '' })
  reload()
}

function drawStaff(section: HTMLElement): void {
  const access = state.staff
  draw(
    section,
    html`<div class="stack">
      <div class="view-head slim-head">
        <button class="btn plain back" type="button" data-action="home">← Home</button>
        <h1>${access.owner_account ? 'Owner control centre' : 'Staff workspace'}</h1>
        ${statusLine()}
        <div><button class="btn small" type="button" data-staff="refresh" @click=${refreshAccess}>Refresh access</button></div>
      </div>
      ${STAGES[stage(access)](access)}
    </div>`,
  )
}

const STAGES = {
  member: () => html`<section class="card stack">
    <p>This page is for assigned staff. Your normal member account is ready to use.</p>
    ${myLimits()}
  </section>`,

  'two-step': () => html`<section class="card stack">
    <h2>Confirm two-step login</h2>
    <p>Staff tools require an adult, complete profile and two-step login every session.</p>
    <div>
      <button class="btn primary" type="button" data-action="mfa-open" data-staff="security">Set up or confirm two-step login</button>
    </div>
  </section>`,

  ended: () => html`<section class="card stack">
    <p>
      Your staff access is currently unavailable. A role or delegation may have expired or been removed. Ask the owner to
      review it.
    </p>
  </section>`,

  consent,
  work,
}

const refreshAccess = ({ currentTarget }: Event) =>
  attempt(currentTarget as HTMLElement, async () => {
    const before = state.staff
    await loadMe()
    // What is known stays when it could not be read.
    if (state.staff === before) throw new Error('Unable to check staff access.')
    render()
    reload()
  })

function consent({ title, duties = [], expires_at }: StaffAccess) {
  return html`<section class="card stack">
    <h2>${title || 'Your responsibilities'}</h2>
    ${dutyTags(duties)}
    <p>${expires_at ? `Access ends ${fmtDate(ms(expires_at))}` : 'Until a moderator removes access'}.</p>
    <p>
      Use these tools only for your assigned work. Keep private information confidential, remain impartial and follow
      Tavro’s community rules. Every change is recorded. You cannot appoint staff or access payment details.
    </p>
    <label class="tick"
      ><input id="staffConsent" type="checkbox" /><span>I understand and accept these responsibilities.</span></label
    >
    <div class="actions">
      <button class="btn" type="button" data-action="register">Finish profile</button>
      <button class="btn primary" type="button" data-staff="accept" @click=${accept}>Accept responsibilities</button>
    </div>
  </section>`
}

function accept({ currentTarget }: Event): void {
  const box = byId<HTMLInputElement>('staffConsent')
  if (!box?.checked) {
    box?.focus()
    return say('Tick the responsibility statement first.')
  }
  void attempt(currentTarget as HTMLElement, async () => {
    await manage('accept', { consent: true })
    await loadMe()
    render()
  })
}

function work(access: StaffAccess) {
  const { manager, title, expires_at } = access
  const open = openTabName()
  return html`<p class="soft">
      ${manager ? 'Choose a team member’s responsibilities or open a work area.' : title}${
        expires_at ? ` · Ends ${fmtDate(ms(expires_at))}` : nothing
      }
    </p>
    <div class="tabs" role="group" aria-label="Staff work areas">${tabsFor(access).map(
      (tab) =>
        html`<button type="button" data-staff-tab=${tab} aria-pressed=${tab === open}>${tabName(tab)}</button>`,
    )}</div>
    <div id="staffContent" class="stack">${openArea()}</div>`
}

/** The area whose tab is open; it reads what it needs first. */
function openArea() {
  const area = AREAS[openTabName()]
  if (area) void enterArea(area)
  if (desk.failure && !area?.atOnce) {
    return failed(desk.failure, reload)
  }
  const isThere = area && (!area.load || area.atOnce || desk.data !== undefined)
  return isThere ? area.draw(desk.data) : html`<p class="card loading">${area?.loading ?? 'Loading…'}</p>`
}

const statusLine = () => {
  const said = desk.message || (AREAS[openTabName()]?.atOnce ? desk.failure : '')
  return html`<p class="status" role="status" data-staff-status data-admin-status>${said}</p>`
}

// ---- For pages and features that show some of it

expose('TavroStaff', {
  async refresh() {
    await window.TavroCommunity.refreshStaffAccess()
    reload()
  },
  context: () => ({ access: state.staff, tab: openTabName() }),
})

expose('TavroAdminControl', {
  /** Draws one of these three areas into an element of theirs, in place of the workspace. */
  async renderPanel(host: HTMLElement, tab: string) {
    if (!['owner', 'members', 'website'].includes(tab)) return
    Object.assign(desk, { outside: host, tab, message: '' })
    reload()
  },
  async renderMyLimits(host: HTMLElement | null) {
    if (!host || !uid() || !state.sb) return
    await readMyLimits()
    if (host.isConnected) draw(host, standing())
  },
})

function drawOutside(): void {
  if (desk.outside?.isConnected) draw(desk.outside, html`${statusLine()}${openArea()}`)
  else desk.outside = null
}
