import { html, nothing } from 'lit-html'
import type { Feature } from '../../core/features/feature'
import { tellNotLoaded } from '../../core/page/not-loaded'
import { openSignIn } from '../../core/page/panels'
import { profileComplete } from '../../core/people/rights'
import { state } from '../../core/state'
import { SECOND } from '../../lib/time'
import { draw } from '../../ui/draw'
import { expose } from '../../ui/expose'
import { captureCode, pendingCode, withCode } from './code'
import { forgetTokens, refreshIfDue, refreshTokens, tokens } from './tokens'
import './referrals.css'

// The weekly referral challenge: the link that brought somebody here, and the tokens in the header and on the home page.

export const TavroReferral = {
  open: async () => {
    if (!state.session) return void openSignIn()
    const dialog = await import('./dialog').catch(tellNotLoaded)
    dialog?.openReferrals()
  },
  redirectUrl: withCode,
  signupData() {
    const code = pendingCode()
    return code ? { tavro_referral: code } : undefined
  },
  refresh: refreshTokens,
}
expose('TavroReferral', TavroReferral)
captureCode()

const number = (count: number | undefined) => count?.toLocaleString() ?? '—'

function drawChip(): void {
  const { data, failed } = tokens
  draw(
    'siteClock',
    state.session
      ? html`<button
          id="referralTokenBar"
          type="button"
          data-referral-open
          title=${failed ? 'Tokens are temporarily unavailable. Tap to try again.' : nothing}
        >
          <span class="sr">Open your tokens and Referral Challenge:</span>
          <span aria-hidden="true">✧</span> Tokens <b>${number(data?.tokens)}</b> · Ref <b>${number(data?.referral.tokens)}</b>
        </button>`
      : nothing,
  )
}

const homeCard = () =>
  state.session
    ? html`<section id="referralHome" aria-label="Weekly token leaders">${cardContent()}</section>`
    : undefined

function cardContent() {
  const { data } = tokens
  if (data?.needs_profile && !profileComplete()) {
    return html`<button class="slim" type="button" data-action="me"><b>Finish your profile to earn tokens</b></button>`
  }
  return html`<button class="slim" type="button" data-referral-open>
    <b>Referral Challenge</b>
    <small
      >${
        data
          ? `${number(data.referral.active)} active invitees · ${number(data.referral.tokens)} tokens`
          : 'Loading weekly tokens…'
      }</small
    >
    <span class="end"><b>₦20,000</b><br /><small>weekly</small></span>
  </button>`
}

const column = () => html`<section class="desktop-monthly-prizes card stack">
  <h2>Referral Challenge</h2>
  <p class="award">₦20,000 weekly</p>
  <p>Invite new members who join in and earn tokens.</p>
  <button class="btn" type="button" data-referral-open>See leaders &amp; invite</button>
</section>`

// Tokens come from joining in: a page that nobody touches has nothing to ask.
let touched = false
for (const touch of ['pointerdown', 'keydown']) {
  addEventListener(
    touch,
    () => {
      touched = true
    },
    { passive: true },
  )
}
setInterval(() => {
  if (!touched || document.hidden || !state.session) return
  const asked = refreshIfDue()
  if (asked) touched = false
}, 10 * SECOND)
document.addEventListener('visibilitychange', () => !document.hidden && refreshTokens())

export default {
  refresh: refreshTokens,
  everywhere: drawChip,
  adds: { 'home-top': [30, homeCard], column: [10, column] },
  taps: { 'data-referral-open': TavroReferral.open, 'prize-rules': TavroReferral.open },
  signedOut: forgetTokens,
} satisfies Feature
