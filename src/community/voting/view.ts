import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { go } from '../../core/page/frame'
import { state } from '../../core/state'
import { draw } from '../../ui/draw'
import { choice, field, optionsOf } from '../../ui/field'
import { icon } from '../../ui/icon'
import { outcome } from '../../ui/outcome'
import { pollCard } from './card'
import { change, draft, keep, load, publish, voting } from './record'
import type { Filter } from './rules'

export const drawVoting = (section: HTMLElement) =>
  draw(
    section,
    html`<div class="stack">${header()}${state.session ? PAGES[voting.page]() : invitation}</div>`,
  )

const header = () => html`<div class="view-head">
    <button class="btn plain back" type="button" data-action="home">← Home</button>
    <p class="kicker">YOUR COMMUNITY · YOUR SAY</p>
    <h1>Community Voting</h1>
    <p>Ask a question. Hear what your people think.</p>
  </div>
  ${
    voting.page === 'create'
      ? // The form says it too, aloud.
        html`<p class="notice outcome err">${voting.status}</p>`
      : outcome(voting.status || voting.fault, !voting.status)
  }`

const rules = html`<details class="card">
  <summary>How Community Voting works</summary>
  <div class="stack">
    <ul class="cv-rules">
      <li>Sign in and finish your profile to create a poll or vote.</li>
      <li>Add a respectful question, two to six different answers and a closing time.</li>
      <li>Each member gets one vote per poll. Votes cannot be changed.</li>
      <li>Results show totals, not a list of voters. Site administrators operate the database.</li>
      <li>The creator can close voting early. Moderators can remove unsuitable polls.</li>
    </ul>
    <p>
      These polls gather community opinions. They do not decide monthly prizes or official competition results. Use Report poll
      if something is unsuitable.
    </p>
  </div>
</details>`

const invitation = html`<section class="empty">
    <p><b>Have your say</b></p>
    <p>Members can create polls, vote once and see the results. Sign in to join in.</p>
    <button class="btn primary" type="button" data-cv="signin">Sign in</button>
  </section>
  ${rules}`

const PAGES = { list, create }

// ---- The list, or one poll alone

const FILTERS: [Filter, string][] = [
  ['open', 'Open polls'],
  ['closed', 'Closed polls'],
  ['mine', 'My polls'],
]

function filter({ target }: Event): void {
  const { value } = target as HTMLSelectElement
  change({ filter: value as Filter, polls: [], more: false, status: '', confirming: '', asking: null })
  if (state.open) go('voting')
  else void load()
}

const button = (action: string, label: unknown, kind = '') =>
  html`<button class="btn ${kind}" type="button" data-cv=${action} ?disabled=${voting.busy}>${label}</button>`

function list() {
  const { polls, more, isModerator } = voting
  const filters = isModerator ? [...FILTERS, ['reported', 'Reported polls'] as const] : FILTERS
  return html`<div class="cv-bar">
      <label for="cvFilter">Show</label>
      <select id="cvFilter" @change=${filter}>
        ${optionsOf(filters, voting.filter)}
      </select>
      ${button('refresh', 'Refresh')}${button('create', '＋ Create a poll', 'primary')}
    </div>
    ${state.open ? html`<div>${button('all', '← All polls', 'plain')}</div>` : nothing}
    ${polls.length ? repeat(polls, ({ id }) => id, pollCard) : voting.fault && !voting.loading ? nothing : empty()}
    ${more && !state.open ? html`<div>${button('more', 'Load more polls')}</div>` : nothing} ${rules}`
}

const NONE: Partial<Record<Filter, string>> = {
  mine: 'You have not created a poll yet',
  closed: 'No closed polls yet',
  reported: 'No polls reported',
}

const empty = () => html`<div class="empty small">
  <p class="glyph" aria-hidden="true">🗳️</p>
  ${
    voting.loading
      ? html`<p><b>Loading polls…</b></p>
          <p>Please wait a moment.</p>`
      : html`<p><b>${NONE[voting.filter] ?? 'Be the first to ask'}</b></p>
          <p>Tap Create a poll to hear from your community.</p>`
  }
</div>`

// ---- A new poll

const DAYS = [
  ['1', '1 day'],
  ['3', '3 days'],
  ['7', '1 week'],
  ['14', '2 weeks'],
] as const

function take({ target }: Event): void {
  const { name, value, dataset } = target as HTMLInputElement
  const place = Number(dataset.cvOption)
  if (dataset.cvOption)
    keep({ options: draft().options.map((one, index) => (index === place ? value : one)) })
  else keep({ [name]: value })
}

async function send(event: Event): Promise<void> {
  event.preventDefault()
  const poll = await publish()
  if (!poll) return
  change({ page: 'list', polls: [poll], more: false })
  go('voting', poll.id)
}

function create() {
  const { question, options, days } = draft()
  return html`<div>${button('cancel-create', '← All polls', 'plain')}</div>
    <form id="cvCreate" class="panel" @input=${take} @submit=${send}>
      <h2>Create a poll</h2>
      ${field({
        name: 'question',
        id: 'cv-question',
        label: 'Your question',
        value: question,
        least: 5,
        most: 180,
        required: true,
        placeholder: 'For example: Which skill should our next workshop teach?',
      })}
      <fieldset class="stack">
        <legend class="label">Answer choices · 2 to 6</legend>
        ${options.map((answer, index) => option(answer, index, options.length > 2))}
        ${options.length < 6 ? html`<div>${button('add-option', '＋ Add answer')}</div>` : nothing}
      </fieldset>
      ${choice({ name: 'days', id: 'cv-days', label: 'Close voting after', value: days, options: DAYS })}
      <small>
        The question and choices cannot be edited after publishing. You can close your poll early. Up to two new polls per member
        in 24 hours.
      </small>
      <p class="err-line" role="alert">${voting.status}</p>
      <div class="actions">
        ${button('cancel-create', 'Cancel')}
        <button class="btn primary" type="submit" ?disabled=${voting.busy}>Publish poll</button>
      </div>
    </form>`
}

const option = (answer: string, index: number, isSpare: boolean) => html`<div class="cv-answer">
  <label for="cv-option-${index}">Answer ${index + 1}</label>
  <input
    id="cv-option-${index}"
    data-cv-option=${index}
    maxlength="80"
    required
    autocomplete="off"
    .value=${live(answer)}
  />
  ${
    isSpare
      ? html`<button
          class="icon-btn"
          type="button"
          data-cv-remove-option=${index}
          aria-label="Remove answer ${index + 1}"
          ?disabled=${voting.busy}
        >
          <span class="sr">✕</span>${icon('close')}
        </button>`
      : nothing
  }
</div>`
