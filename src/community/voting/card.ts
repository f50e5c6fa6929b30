import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { isMine } from '../../core/people/people'
import { requireProfile } from '../../core/people/rights'
import { fmtDate, ms } from '../../lib/time'
import { act, change, voting } from './record'
import { isDone, type Poll, REPORT_REASONS, shareOf, votesOf } from './rules'

const TIME = { day: 'numeric', month: 'short', year: 'numeric', hour: '2-digit', minute: '2-digit' } as const

const button = (action: string, id: string, label: unknown, kind = '', isOff = false) =>
  html`<button class="btn ${kind}" type="button" data-cv=${action} data-id=${id} ?disabled=${voting.busy || isOff}>
    ${label}
  </button>`

export function pollCard(poll: Poll) {
  const { id, question, author, closed, closed_at, closes_at, removed } = poll
  // Whoever may not read it any more learns why.
  if (!question) return html`<article class="card stack" data-poll=${id}>${removedNotice(poll)}</article>`
  const state = removed ? 'Removed' : closed ? 'Closed' : 'Open to vote'
  return html`<article class="card stack" data-poll=${id}>
    <div class="row-of">
      <span class="tag ${isDone(poll) ? '' : 'good'}">${state}</span><small class="push">${votesOf(poll)}</small>
    </div>
    <div>
      <h2>${question}</h2>
      <small>
        By ${author} · ${closed ? 'Closed' : 'Closes'} ${fmtDate(ms(closed_at ?? closes_at), TIME) || 'Unavailable'}
      </small>
    </div>
    ${ownPart(poll)}${results(poll)}
    <p class="status" role="status">${voting.notes[id]}</p>
    ${tools(poll)}${voting.asking?.id === id ? QUESTIONS[voting.asking.about](poll) : nothing}
  </article>`
}

const removedNotice = ({ removal_reason }: Poll) =>
  html`<p class="notice">Removed by a moderator. ${removal_reason}</p>`

// ---- Voting

function ownPart(poll: Poll) {
  const { options, my_vote, removed } = poll
  if (removed) return removedNotice(poll)
  if (my_vote !== null) {
    const label = options.find(({ number }) => number === my_vote)?.label ?? 'Recorded'
    return html`<p>✓ Your vote: <b>${label}</b></p>`
  }
  return isDone(poll) ? html`<p>Voting has ended.</p>` : ballot(poll)
}

function ballot({ id, options }: Poll) {
  const chosen = voting.chosen[id]
  const choose = ({ target }: Event) => {
    voting.chosen[id] = Number((target as HTMLInputElement).value)
    // What is confirmed is what is chosen.
    change({ confirming: '' })
  }
  const vote = (event: Event) => {
    event.preventDefault()
    if (!voting.busy && chosen && requireProfile()) change({ confirming: id, asking: null })
  }
  return html`<form class="stack" data-cv-ballot=${id} @change=${choose} @submit=${vote}>
    <fieldset class="cv-ballot" ?disabled=${voting.busy}>
      <legend class="label">Choose one answer</legend>
      ${options.map(
        ({ number, label }) => html`<label class="tick">
          <input
            type="radio"
            name="vote-${id}"
            data-cv-choice=${id}
            value=${number}
            required
            .checked=${live(number === chosen)}
          /><span>${label}</span>
        </label>`,
      )}
    </fieldset>
    <small>One vote per member. Your vote cannot be changed.</small>
    ${
      voting.confirming === id
        ? html`<div class="notice">
            <p>Vote for “${options.find(({ number }) => number === chosen)?.label}”?</p>
            <div class="actions">
              ${button('cancel-vote', id, 'Go back')}${button('confirm-vote', id, 'Confirm my vote', 'primary')}
            </div>
          </div>`
        : html`<div><button class="btn primary" type="submit" ?disabled=${voting.busy}>Vote</button></div>`
    }
  </form>`
}

function results(poll: Poll) {
  const { id, options, total, my_vote } = poll
  const isOpen = voting.results[id] ?? (my_vote !== null || isDone(poll))
  const turn = (event: Event) => {
    event.preventDefault()
    voting.results[id] = !isOpen
    change({})
  }
  return html`<details data-cv-results=${id} .open=${live(isOpen)}>
    <summary @click=${turn}>See results</summary>
    <div class="stack">
      ${options.map(({ label, votes }) => {
        const share = shareOf(votes, total)
        return html`<div>
          <p class="cv-total"><span>${label}</span><b>${votes} · ${share}%</b></p>
          <meter min="0" max="100" value=${share} aria-label=${label}></meter>
        </div>`
      })}
      <small>Only totals are shown to members. Percentages are rounded.</small>
    </div>
  </details>`
}

// ---- What else can be done

function tools(poll: Poll) {
  const { id, owner_id, removed, can_manage, is_moderator, report_count, reported } = poll
  const reports = report_count ? ` · ${report_count} reports` : ''
  return html`<div class="row-of">
    ${button('share', id, 'Share poll', 'plain')}
    ${can_manage && !isDone(poll) ? button('close', id, 'Close voting', 'plain') : nothing}
    ${
      removed
        ? nothing
        : is_moderator
          ? html`<span class="mod">${button('remove', id, `Remove poll${reports}`, 'small')}</span>`
          : isMine(owner_id)
            ? nothing
            : button('report', id, reported ? 'Reported' : 'Report poll', 'plain', reported)
    }
  </div>`
}

const answers = (id: string, yes: unknown) =>
  html`<div class="actions">${button('cancel-manage', id, 'Cancel')}${yes}</div>`
/** Asks for a reason, and sends it. */
const reasonForm = (
  kind: 'report' | 'remove',
  id: string,
  words: Record<'asks' | 'note' | 'sends', string>,
  field: unknown,
) => {
  const send = (event: Event) => {
    event.preventDefault()
    void act(kind, id, { reason: new FormData(event.target as HTMLFormElement).get('reason') })
  }
  return html`<form class="well stack" data-cv-manage=${id} data-kind=${kind} @submit=${send}>
    <div class="field"><label for="cv-reason">${words.asks}</label>${field}</div>
    <small>${words.note}</small>
    ${answers(
      id,
      html`<button class=${`btn primary${kind === 'remove' ? ' danger' : ''}`} type="submit" ?disabled=${voting.busy}>
        ${words.sends}
      </button>`,
    )}
  </form>`
}

const QUESTIONS = {
  close: ({ id }: Poll) => html`<div class="well stack">
    <h3>Close this poll now?</h3>
    <p>Members will still see the results. No more votes will be accepted.</p>
    ${answers(id, button('confirm-close', id, 'Yes, close voting', 'primary'))}
  </div>`,

  report: ({ id }: Poll) =>
    reasonForm(
      'report',
      id,
      {
        asks: 'Why are you reporting this poll?',
        note: 'A moderator will review your report.',
        sends: 'Send report',
      },
      html`<select id="cv-reason" name="reason" required>
        ${REPORT_REASONS.map((reason) => html`<option>${reason}</option>`)}
      </select>`,
    ),

  remove: ({ id }: Poll) =>
    reasonForm(
      'remove',
      id,
      {
        asks: 'Reason for removing this poll',
        note: 'This hides the poll from members and stops voting.',
        sends: 'Remove poll',
      },
      html`<input id="cv-reason" name="reason" minlength="3" maxlength="200" required autocomplete="off" />`,
    ),
}
