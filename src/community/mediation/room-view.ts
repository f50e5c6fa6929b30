import { html, nothing } from 'lit-html'
import { closeGaps, count } from '../../lib/text'
import { field, tick } from '../../ui/field'
import { button } from './parts'
import { ground, keepTyped, tryStep, typedHere } from './record'
import { referralCard } from './referral-view'
import {
  bothTold,
  hasAccepted,
  hasAsked,
  isOpen,
  isParticipant,
  KINDS,
  kindName,
  nextStep,
  ownSide,
  READINGS,
  type Reading,
  type Room,
  type Side,
  STEPS,
  sharedGround,
  stepOf,
} from './rules'

export function roomView(room: Room) {
  const told = bothTold(room)
  const isWaiting = isParticipant(room) && ownSide(room) && !told
  return html`${progress(room)}
    <div class="ground-halves">
    <div class="stack">${next(room)}${referralCard()}${people(room)}</div>
    <div class="stack">
    ${!room.confirmed && isOpen(room) ? invitation(room) : nothing}
    ${room.confirmed && isOpen(room) && isParticipant(room) && !ownSide(room) ? statement() : nothing}
    ${
      isWaiting
        ? html`<p class="notice">Your account is submitted. The other account remains hidden until both are ready.</p>`
        : nothing
    }
    ${told ? html`${accounts(room)}${bridge(room)}${plan(room)}` : nothing}
    ${
      isParticipant(room) && isOpen(room)
        ? html`<details class="card">
            <summary>Stop this discussion</summary>
            <div class="stack">
              <p>
                You may leave voluntarily. This closes the room without a verdict. Stored records are retained; contact the site
                administrator about removal.
              </p>
              <div>${button('withdraw', 'Close this discussion', 'danger')}</div>
            </div>
          </details>`
        : nothing
    }</div></div>`
}

const progress = (room: Room) => html`<ol class="stages" aria-label="Progress">
  ${STEPS.map(
    (name, index) =>
      html`<li aria-current=${index + 1 === stepOf(room) ? 'step' : nothing}>${index + 1}. ${name}</li>`,
  )}
</ol>`

function next(room: Room) {
  const { text, target } = nextStep(room)
  return html`<section class="card stack ground-next">
    <h2>What to do next</h2>
    <p>${text}</p>
    <div class="row-of">
      ${
        target
          ? html`<button class="btn primary" type="button" data-ground-jump=${target}>Go to this step ↓</button>`
          : nothing
      }
      ${button('refresh', 'Refresh room', 'plain')}
    </div>
  </section>`
}

function people({ kind, status, person_a, person_b, mediator }: Room) {
  const standing =
    status === 'agreed'
      ? 'Both accepted a plan'
      : status === 'open'
        ? 'Private discussion'
        : 'Closed by a participant'
  return html`<div class="card ground-people">
    <p><span class="tag">A</span> <b>${person_a}</b></p>
    <span aria-hidden="true">↔</span>
    <p><span class="tag">B</span> <b>${person_b || 'Waiting for invited member'}</b></p>
    <small>${kindName(kind)} · ${standing}${mediator ? ` · Helper: ${mediator}` : ''}</small>
  </div>`
}

const invitation = ({ role, invite_code, person_b }: Room) => html`<section class="card stack">
  <h2>1. Confirm who is joining</h2>
  ${
    role === 'a'
      ? html`<p>
            Share this code privately with the person you want to invite. Anyone holding it can ask to join. Confirm with that
            person directly before continuing; a display name alone does not prove identity.
          </p>
          <p class="well ground-code"><code>${invite_code}</code></p>
          <div>${button('copy', 'Copy code')}</div>
          ${
            person_b
              ? html`<p>Is <b>${person_b}</b> the person you invited?</p>
                  <div class="actions">
                    ${button('reject', 'No, replace invitation')}${button('confirm', 'Yes, confirm this person', 'primary')}
                  </div>`
              : html`<p class="soft">Waiting for the other person to enter the code.</p>`
          }`
      : html`<p>The person who opened the room must confirm your name before either of you submits an account.</p>`
  }
</section>`

// ---- The two sides

/** Sends what a form holds, as it was typed. */
const sends = (step: string) => (event: Event) => {
  event.preventDefault()
  void tryStep(step, Object.fromEntries(new FormData(event.target as HTMLFormElement)))
}
const submit = (label: string, kind = 'primary') =>
  html`<button class="btn ${kind}" type="submit" ?disabled=${ground.busy}>${label}</button>`

function statement() {
  const typed = typedHere()
  const point = (number: 1 | 2 | 3) =>
    field({
      name: `point${number}`,
      id: `ground-point${number}`,
      label: `Point ${number}${number > 1 ? ' (optional)' : ''}`,
      value: typed[`point${number}`],
      least: number === 1 ? 5 : undefined,
      most: 250,
      required: number === 1,
      placeholder: 'One short statement the other person can respond to',
    })
  return html`<section class="card stack">
    <h2>2. Tell your side</h2>
    <p>
      Your account stays hidden from the other person until both have submitted. Check it carefully: it locks after submission.
      Later clarifications can be included in your proposed plan.
    </p>
    <form id="groundStatement" class="stack" @input=${keepTyped} @submit=${sends('statement')}>
      ${field({
        name: 'account',
        id: 'ground-account',
        label: 'What happened, in your own words?',
        value: typed.account,
        lines: 4,
        least: 20,
        most: 1500,
        required: true,
      })}
      ${point(1)}${point(2)}${point(3)}
      ${field({
        name: 'wanted',
        id: 'ground-wanted',
        label: 'What outcome would you like?',
        value: typed.wanted,
        lines: 2,
        least: 5,
        most: 600,
        required: true,
      })}
      ${tick(
        'share_consent',
        'I have checked my words and choose to share them when both accounts are submitted.',
        typed.share_consent,
        true,
      )}
      <div class="actions">${submit('Submit my side')}</div>
    </form>
  </section>`
}

const accounts = (
  room: Room,
) => html`<section id="groundAccounts" class="stack" tabindex="-1" aria-label="Both accounts">
  ${account(room, room.person_a, room.side_a!, room.review_b, room.role === 'b')}
  ${account(room, room.person_b, room.side_b!, room.review_a, room.role === 'a')}
</section>`

/** `isAsked`: the reader is the one who says how they see these points. */
const account = (
  room: Room,
  writer: string,
  { account, points, wanted }: Side,
  readings: Record<string, Reading>,
  isAsked: boolean,
) => html`<article class="card stack">
  <h2>${writer}’s account</h2>
  <p class="as-written">${closeGaps(account)}</p>
  <h3>Points to compare</h3>
  <ul class="ground-points">
    ${points.map((point, index) =>
      point
        ? html`<li>
            <p class="as-written">${closeGaps(point)}</p>
            <small>${READINGS[readings[index]!]?.note ?? 'Not reviewed by the other participant'}</small>
            ${isAsked && isOpen(room) ? choices(index, readings[index]) : nothing}
          </li>`
        : nothing,
    )}
  </ul>
  <h3>Outcome they hope for</h3>
  <p class="as-written">${closeGaps(wanted)}</p>
</article>`

const choices = (index: number, given: Reading | undefined) => html`<div class="row-of">
  ${Object.entries(READINGS).map(
    ([choice, { says }]) => html`<button
      class="btn small"
      type="button"
      data-ground-review=${index}
      data-choice=${choice}
      aria-pressed=${given === choice}
      ?disabled=${ground.busy}
    >
      ${says}
    </button>`,
  )}
</div>`

// ---- Coming together

function bridge(room: Room) {
  return html`<section class="card stack">
    <p class="kicker">YOUR AGREEMENT BRIDGE</p>
    <h2>${count(sharedGround(room), 'point')} marked as shared ground</h2>
    <p class="soft">
      Agreement means both people accept a statement; it does not independently prove what happened. Unreviewed points are not
      treated as agreement.
    </p>
    <ul class="ground-list">
      ${KINDS[room.kind]?.questions.map((question) => html`<li>${question}</li>`)}
      <li>What information could you both check? What remains uncertain?</li>
      <li>Can you try one small, specific step without forcing either person to admit blame?</li>
    </ul>
    ${isOpen(room) && isParticipant(room) ? helpRequest(room) : nothing}
  </section>`
}

const helpRequest = (room: Room) => html`<div>
    ${
      hasAsked(room)
        ? button('request', 'You requested neutral help', '', true)
        : button('request', 'Request a neutral moderator')
    }
  </div>
  <small>
    ${
      room.ask_a && room.ask_b
        ? 'Both requested help. A neutral moderator can volunteer to review this room.'
        : room.ask_a || room.ask_b
          ? 'One person requested help. The other must also choose this before a moderator can read the room.'
          : 'Both people must request help before a moderator gains access.'
    }
  </small>`

const acceptance = (name: string, accepted: boolean) =>
  html`<p>${name}: ${accepted ? 'accepted' : 'not accepted yet'}</p>`

const plan = (room: Room) => html`<section id="groundPlanSection" class="card stack" tabindex="-1">
  <h2>4. A plan you can both read</h2>
  ${
    room.plan
      ? html`<p class="well as-written">${closeGaps(room.plan)}</p>
          <div>${acceptance(room.person_a, room.accept_a)}${acceptance(room.person_b, room.accept_b)}</div>`
      : html`<p>
          No proposed plan yet. Include who will do what, by when and how you will check it together.
        </p>`
  }
  ${
    room.status === 'agreed'
      ? html`<p class="notice good">
          ✓ Both participants accepted this exact wording on Tavro. This is a record of their choices, not a court decision.
        </p>`
      : isOpen(room)
        ? proposal(room)
        : nothing
  }
</section>`

const proposal = (room: Room) => html`${
  room.plan && isParticipant(room)
    ? html`<div>${button('accept', 'I have read and accept this plan', 'primary', hasAccepted(room))}</div>`
    : nothing
}
  <form id="groundPlan" class="stack" @input=${keepTyped} @submit=${sends('plan')}>
    ${field({
      name: 'text',
      id: 'ground-plan',
      label: 'Propose or revise a plan',
      value: typedHere().text,
      lines: 4,
      least: 10,
      most: 2000,
      required: true,
      placeholder: 'What will each person do? By when? How will you check it? Include any clarifications.',
    })}
    <small>Changing the wording resets both acceptances.</small>
    <div class="actions">${submit('Share proposed plan', room.plan ? '' : 'primary')}</div>
  </form>`
