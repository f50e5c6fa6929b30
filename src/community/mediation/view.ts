/*
 * Draws the mediation page from the shared `ground` record and the session state. `drawGround`
 * sets the invitation card, the heading and one outcome line above whatever `screen` picks: a
 * loading card, the introduction, the list of rooms or one open room. The list in turn takes its
 * rooms and requests from `ground.listing`. Nothing here changes `ground`; the buttons carry data
 * attributes that name the action and the id it concerns.
 */
import { html, nothing } from 'lit-html'
import { isMeKnown, profileComplete } from '../../core/people/rights'
import { state } from '../../core/state'
import { fmtDate, ms } from '../../lib/time'
import { draw } from '../../ui/draw'
import { plus } from '../../ui/icon'
import { drawn, tile, way } from '../../ui/way'
import { TERMS } from './dialogs'
import { button } from './parts'
import { ground } from './record'
import { invitationCard, queueCard } from './referral-view'
import { roomView } from './room-view'
import { kindName } from './rules'
import './mediation.css'
import { outcome } from '../../ui/outcome'

/**
 * A fault takes the place of the status, and the second argument tells `outcome` which of the two
 * it was given. The line stands outside `screen`, so a message stays visible whichever screen is
 * chosen.
 */
export const drawGround = (section: HTMLElement) =>
  draw(
    section,
    html`<div class="stack ground">
      ${invitationCard()}${header()}
      <div class="stack">${outcome(ground.fault || ground.status, Boolean(ground.fault), 'groundStatus')}${screen()}</div>
    </div>`,
  )

/**
 * The way back to the rooms depends on `ground.id` alone, so it is there even while the chosen
 * room has not loaded. The negative tabindex lets code move the focus to the heading without
 * making it a stop for the Tab key.
 */
const header = () => html`<div class="view-head ground-head">
    <div class="row-of">
      <button class="btn plain back" type="button" data-action="home">← Home</button>
      ${ground.id ? button('back', '← My rooms', 'plain') : nothing}
    </div>
    <p class="kicker">TAVRO COMMON GROUND</p>
    <h1 id="groundHeading" tabindex="-1">Settle a matter</h1>
    ${tile('settle')}
    <p>Talk privately. Hear both sides. Agree on a way forward.</p>
    <div class="ground-about soft">
      <p>For adult members · both people choose to take part</p>
      <p>
        Guided discussion, not an AI judge or a legal verdict. A neutral helper can help only if both people ask. A named
        reviewer needs both people’s approval too.
      </p>
    </div>
  </div>`

/**
 * The order of the checks matters. While the member is not yet known, an incomplete profile says
 * nothing, so loading comes before the introduction. An id without data is a room that was chosen
 * but has not arrived: the card offers another try, and a fault takes away its loading look.
 */
function screen() {
  if (!isMeKnown()) return html`<p class="card loading">Loading your private rooms…</p>`
  if (!profileComplete()) return intro()
  if (!ground.id) return list()
  if (ground.data) return roomView(ground.data)
  return html`<div class="card stack">
    <p class=${ground.fault ? '' : 'loading'}>Loading your private room…</p>
    <div>${button('refresh', 'Try again')}</div>
  </div>`
}

/**
 * Visitors and members with an unfinished profile both land here. One action serves both, and just
 * its label follows `state.session`.
 */
const intro = () => html`<section class="card stack">
  <h2>A fair hearing starts here</h2>
  <ul class="ground-list">
    <li>Invite the other person and confirm it is them.</li>
    <li>Each person submits their account before seeing the other’s.</li>
    <li>Mark shared points, explain differences and propose a plan.</li>
    <li>Both must accept the same plan. Neither person is declared guilty.</li>
  </ul>
  <div>${button('signin', state.session ? 'Finish profile to begin' : 'Sign in to begin', 'primary')}</div>
</section>`

/**
 * The undefined in the type makes every reader provide for a status outside the table; `rooms`
 * then shows the raw word.
 */
const STATUS: Record<string, string | undefined> = {
  open: 'Discussion open',
  agreed: 'Both accepted a plan',
  withdrawn: 'Discussion closed',
}

/**
 * Both ways into a room are disabled while `ground.busy` is set, so a second click cannot start
 * another request meanwhile.
 */
const list = () => html`<p class="ground-steps">
    <span><b>1.</b> Invite one person</span><span class="sr"> · </span><span><b>2.</b> Tell your sides</span
    ><span class="sr"> · </span><span><b>3.</b> Agree a plan</span>
  </p>
  <div class="ground-halves">
  <div class="ways ground-ways">
    <button class="way" type="button" data-ground="create" ?disabled=${ground.busy}
      >${way(plus, 'Open a private room', 'Invite one person to talk it through.')}</button
    >
    <button class="way" type="button" data-ground="join" ?disabled=${ground.busy}
      >${way(drawn('↗', 'sign-in'), 'Join with a code', 'Choose freely whether to take part.')}</button
    >
  </div>
  <section class="card">
    <div class="row-of"><h2>Your rooms</h2><span class="push">${button('refresh', 'Refresh rooms', 'plain')}</span></div>
    ${rooms()}
  </section>
  ${requests()}
  <details class="card">
    <summary>Privacy and ground rules</summary>
    <div class="stack">
      ${TERMS}
      <p>
        Closing a room stops the discussion; it does not delete stored records. Ask the site administrator about removing
        private records.
      </p>
    </div>
  </details>
  ${queueCard()}
  </div>`

/**
 * An empty list is not yet proof that there are no rooms. `isListed` tells an answer without rooms
 * from one that is still awaited, and without it a member would read "No rooms yet" during
 * loading.
 */
function rooms() {
  const { cases } = ground.listing
  if (!cases.length) {
    return ground.isListed
      ? html`<p>No rooms yet. Your discussions are not listed publicly.</p>`
      : html`<p class="loading">Loading your private rooms…</p>`
  }
  return html`<ul class="ground-rows">
    ${cases.map(
      ({ id, kind, status, created_at }) => html`<li>
        <button type="button" data-ground-open=${id} ?disabled=${ground.busy}>
          <span>
            <b>${kindName(kind)}</b>
            <small>${STATUS[status] ?? status} · ${fmtDate(ms(created_at), DAY, 'en-GB')}</small>
          </span>
          <span class="ground-go">Open →</span>
        </button>
      </li>`,
    )}
  </ul>`
}
/**
 * Stands below its reader, which works because `rooms` runs after the whole module has been
 * evaluated. A call during loading would fail on it.
 */
const DAY = { day: '2-digit', month: '2-digit', year: 'numeric' } as const

/**
 * Without requests the whole section is left out, heading included. A moderator gets a second
 * button with the same case id, to refer the case by email.
 */
function requests() {
  const { requests: wanted } = ground.listing
  if (!wanted.length) return nothing
  return html`<section class="card stack">
    <h2>Requests for a neutral helper</h2>
    <p>Both participants requested help. Accept only if you are neutral and have no conflict of interest.</p>
    ${wanted.map(
      ({ id, kind }) => html`<div class="row-of">
        <b>${kindName(kind)}</b>
        <button class="btn" type="button" data-ground-claim=${id} ?disabled=${ground.busy}>Review neutrality & help</button>
        ${
          state.isModerator
            ? html`<button class="btn plain" type="button" data-ref-propose=${id}>Refer by email</button>`
            : nothing
        }
      </div>`,
    )}
  </section>`
}
