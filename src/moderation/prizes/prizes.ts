import { html } from 'lit-html'
import type { Feature, Tap } from '../../core/features/feature'
import { isSiteAdminMe } from '../../core/people/rights'
import { state } from '../../core/state'
import { draw } from '../../ui/draw'
import { settle } from '../../ui/settle'
import { adminTaps, amounts, drawPrizes, forgetDesk, loadAmounts, loadDesk } from './admin'
import { forgetMine, loadMine, myPrizes, replace } from './mine'
import { openMine } from './notices'
import { winnersHills } from './winners-hills'

declare module '../../core/features/feature' {
  interface Community {
    /** What the first three places of a month win, in naira; null while the page does not know. */
    monthlyPrizes: readonly number[] | null
  }
}

const drawRules = (section: HTMLElement) =>
  draw(
    section,
    html`<div class="stack">
      <div class="pz-poster on-sky edge">
        <div class="view-head">
          <button class="btn plain back" type="button" data-action="home">← Home</button>
          <h1>Monthly prize rules</h1>
          <p>Every month, the top 3 eligible members on Top Voices win cash prizes, picked automatically.</p>
        </div>
        ${winnersHills}
      </div>
      <div id="prizeRulesBody" class="card pz-invite">
        <h2>Referral Challenge</h2>
        <p>
          Invite new members who actively join in. The highest weekly referral token score wins
          <b>₦20,000</b> after review.
        </p>
        <button class="btn primary" type="button" data-referral-open>Open Referral Challenge</button>
      </div>
    </div>`,
  )

const forAdmins = Object.fromEntries(
  Object.entries(adminTaps).map(([name, tap]): [string, Tap] => [
    name,
    (id, button) => (isSiteAdminMe() ? tap(id, button) : undefined),
  ]),
)

export default {
  draw: { 'prize-rules': drawRules, prizes: drawPrizes },
  enter: { prizes: loadDesk },
  adds: { me: myPrizes },
  refresh: loadMine,
  news: {
    member_notices: settle(() => void loadMine(), 400),
    prize_settings: () => (isSiteAdminMe() ? loadDesk() : amounts() && loadAmounts()),
  },
  links: { '#my-prizes': openMine },
  taps: { 'pz-pay-replace': replace, 'pz-pay-cancel': () => replace(null), ...forAdmins },
  signedOut() {
    forgetMine()
    forgetDesk()
  },
  community: {
    get monthlyPrizes() {
      if (!amounts() && state.sb) void loadAmounts()
      return amounts()
    },
  },
} satisfies Feature
