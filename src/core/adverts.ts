import { html, nothing } from 'lit-html'
import { draw } from '../ui/draw'
import { parts } from './parts'
import { state } from './state'

const FEED = new Set(['home', 'all', 'discussion'])

/** The column beside the feed on wide screens: the referral challenge and the town's businesses. */
export function drawAdverts(): void {
  document.body.classList.toggle('desktop-feed-columns', state.view === 'list' && FEED.has(state.cat))
  draw(
    'advertRail',
    html`${parts.openReferrals ? referrals : nothing}
      <h2>Advert Corner</h2>
      ${parts.sponsorCard?.() ?? html`<p>Show your business to the Tavro community.</p>`}${parts.supporters?.() ?? nothing}
      <button class="btn" type="button" data-action="advertise">Advertise your business</button>`,
  )
}

const referrals = html`<section class="desktop-monthly-prizes card stack">
  <h2>Referral Challenge</h2>
  <p class="award">₦20,000 weekly</p>
  <p>Invite new members who join in and earn tokens.</p>
  <button class="btn" type="button" data-referral-open>See leaders &amp; invite</button>
</section>`
