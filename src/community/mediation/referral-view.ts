import { html, nothing } from 'lit-html'
import { state } from '../../core/state'
import { fmtDate, ms } from '../../lib/time'
import { consent } from './parts'
import { ground } from './record'
import { acceptInvitation, approval, approve, referrals } from './referrals'
import { isExpired, isLive, mayResend, type Referral } from './rules'

const button = (action: string, label: string, kind = '') =>
  html`<button class="btn ${kind}" type="button" data-ref-action=${action} ?disabled=${referrals.busy}>${label}</button>`
const submit = (label: string) =>
  html`<button class="btn primary" type="submit" ?disabled=${referrals.busy}>${label}</button>`
const status = (said: string) => html`<p class="status" data-ref-status role="status">${said}</p>`

// ---- In a room

export function referralCard() {
  const { referral, message } = referrals
  if (!referral) return nothing
  const { id, email, reviewer, approve_a, approve_b, is_a, is_b, can_propose } = referral
  const isWaiting = isLive(referral) && !isExpired(referral)
  const tools = state.isModerator
    ? [
        can_propose
          ? html`<button class="btn" type="button" data-ref-propose=${ground.id}>Propose a reviewer by email</button>`
          : nothing,
        isLive(referral) ? button('revoke', 'Remove this referral') : nothing,
        mayResend(referral) ? button('send', 'Retry invitation email') : nothing,
      ]
    : []
  return html`<section id="groundReferral" class="card stack ground-referral">
    <h2>Private reviewer</h2>
    ${
      id
        ? html`<p>Proposed reviewer: <b>${email}</b>${reviewer ? ` · ${reviewer}` : ''}</p>
            <p>
              Participant A: ${approval(approve_a, 'not approved')} · Participant B: ${approval(approve_b, 'not approved')}
            </p>`
        : nothing
    }
    <p>${standing(referral)}</p>
    ${(is_a || is_b) && isWaiting ? decision(referral) : nothing}
    ${tools.some((tool) => tool !== nothing) ? html`<div class="mod">${tools}</div>` : nothing} ${status(message)}
  </section>`
}

function standing(referral: Referral): string {
  if (!isExpired(referral)) return stateOf(referral)
  const expired = 'Invitation or reviewer access has expired.'
  return isLive(referral) ? expired : `${expired} ${stateOf(referral)}`
}

function stateOf(referral: Referral): string {
  switch (referral.status) {
    case 'pending':
      return 'Waiting for both participants to approve this exact reviewer.'
    case 'ready':
      return `Both approved. Invitation email: ${referral.mail_state}. Email queueing does not confirm delivery.`
    case 'accepted':
      return `The reviewer has accepted. Access ends ${fmtDate(ms(referral.access_until!))}.`
    case 'declined':
      return 'This reviewer proposal was declined.'
    case 'revoked':
      return 'Reviewer access was removed.'
    default:
      return 'No named reviewer has been proposed. A moderator can propose an email address after both people submit their accounts and request help.'
  }
}

const decision = ({ status, email, is_a, approve_a, approve_b }: Referral) => html`<p class="soft">
    Approval lets this named person read both submitted accounts, points and the proposed plan after signing in with the
    invited email and two-step login. They can suggest a plan, but cannot accept it for you. Either participant may remove
    access.
  </p>
  ${
    status === 'pending' && !(is_a ? approve_a : approve_b)
      ? html`<form id="groundReviewerConsent" class="stack" @submit=${approve}>
          ${consent(
            html`I freely approve <b>${email}</b> as a neutral reviewer and allow them to read this private discussion.`,
          )}
          <div>${submit('Approve this reviewer')}</div>
        </form>`
      : nothing
  }
  <div>
    ${
      status === 'pending'
        ? button('decline', 'Decline this reviewer', 'danger')
        : button('revoke', 'Remove reviewer access', 'danger')
    }
  </div>`

// ---- For the invited person

export function invitationCard() {
  const { invitation, invited, message, fault } = referrals
  if (!invitation) return nothing
  return html`<section id="groundReviewerInvitation" class="card stack ground-referral">
    <h2>You were invited to help</h2>
    <p>
      This private invitation is for the exact email address approved by both people. Sign in with that address. No case details
      are included here.
    </p>
    ${
      !state.session
        ? html`<div>${button('signin', 'Sign in with invited email', 'primary')}</div>`
        : invited
          ? acceptance(invited.status === 'accepted')
          : html`<div>${button('refresh', 'Check invitation')}</div>`
    }
    ${status(fault || message)}
  </section>`
}

const acceptance = (isAccepted: boolean) => html`<p>
    Both people have approved your invitation. Accept only if you are neutral, have no conflict of interest and can keep both
    accounts confidential. You may propose a practical plan; each participant decides whether to accept it. Access lasts up to
    30 days, and may be removed earlier.
  </p>
  <div class="row-of">
    ${button('profile', 'Finish adult profile')}${button('security', 'Confirm two-step login')}
  </div>
  <form id="groundReviewerAccept" class="stack" @submit=${acceptInvitation}>
    ${consent('I am neutral, have no conflict of interest and will keep this discussion private.')}
    <div>${submit(isAccepted ? 'Open assigned room' : 'Accept and open assigned room')}</div>
  </form>`

// ---- For moderators

export function queueCard() {
  if (!state.isModerator) return nothing
  return html`<section id="groundReferralQueue" class="card stack ground-referral">
    <h2>Reviewer invitations</h2>
    <p>Manage invitations without opening either person’s statement.</p>
    ${
      referrals.queue?.length
        ? referrals.queue.map(
            ({ case_id, reviewer_email, status, approve_a, approve_b, mail_state }) => html`<div class="mod">
              <b>${reviewer_email}</b>
              <span>
                ${status} · A: ${approval(approve_a, 'waiting')} · B: ${approval(approve_b, 'waiting')} · Email: ${mail_state}
              </span>
              <button class="btn small" type="button" data-ref-manage=${case_id}>Manage referral</button>
            </div>`,
          )
        : referrals.queue
          ? html`<p>No current reviewer invitations.</p>`
          : html`<p class="loading">Loading…</p>`
    }
  </section>`
}
