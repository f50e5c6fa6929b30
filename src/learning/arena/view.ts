import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { state } from '../../core/state'
import { count } from '../../lib/text'
import { draw } from '../../ui/draw'
import { outcome } from '../../ui/outcome'
import { way } from '../../ui/way'
import { drawBoard, rulesOf } from './board'
import { button, signInCard, toStart } from './parts'
import { drawPractice } from './practice'
import { arena, takesPart, wanted } from './record'
import { KINDS, type Kind, type Status, type Summary } from './rules'

export const drawArena = (section: HTMLElement) =>
  draw(
    section,
    html`<div class="stack">
      <div class="view-head">
        <p class="kicker">LEARN • SPEAK • SHINE</p>
        <h1>Student Arena</h1>
        <p>Debate or spell with students in Arkelo and abroad.</p>
      </div>
      ${outcome(arena.said || arena.fault, !arena.said, 'arenaStatus')}
      ${state.open ? drawBoard() : SCREENS[arena.page]()}
    </div>`,
  )

const SCREENS = { start: () => start, practice: drawPractice, competitions, study: () => study }

// ---- Start and study

const WAYS = [
  ['🔤', 'Spelling Practice', 'Complete five words. Learn at your own pace.', 'practice'],
  ['🏅', 'Join a Competition', 'Take part in a spelling bee or debate.', 'competitions'],
  ['📚', 'Study Corner', 'Plan your reading and ask a study question.', 'study'],
] as const

const start = html`<h2>What would you like to do?</h2>
  ${WAYS.map(
    ([sign, name, line, screen]) =>
      html`<button class="way" type="button" data-student=${screen}>${way(html`${sign}`, name, line, 'Open')}</button>`,
  )}
  <p class="soft">
    Practice is just for learning. Competition scores and winners are confirmed by an approved adult host.
  </p>`

const STEPS = [
  ['Read for 20 minutes.', 'Put distractions aside and focus on one topic.'],
  ['Close the book.', 'Explain three things you remember in your own words.'],
  ['Try a question.', 'Check your answer, then correct any mistakes.'],
  ['Take a short break.', 'Return to the difficult parts later.'],
]

const study = html`${toStart}
  <section class="card stack">
    <h2>A little progress, every day</h2>
    <p>Choose one subject and one small goal before you begin.</p>
    <ol class="ar-list">
      ${STEPS.map(([lead, line]) => html`<li><b>${lead}</b> ${line}</li>`)}
    </ol>
    <details>
      <summary>How to ask a useful study question</summary>
      <div class="stack">
        <p>
          Say the subject, write the question and explain what you have already tried. Ask for an explanation so you can learn
          the method.
        </p>
        <p>Keep your phone number, address and school timetable private.</p>
      </div>
    </details>
    <div class="row-of">
      <button class="btn primary" type="button" data-student="question">Ask a study question</button>
      <button class="btn" type="button" data-action="learn">Find learning opportunities</button>
    </div>
    <p class="soft">
      Ask a study question opens a public post draft. Review it before posting; nothing is published automatically. Support
      comes from the community and is not guaranteed.
    </p>
  </section>`

// ---- Competitions

const STATUS: Record<Status, string> = {
  waiting: 'Open to join',
  running: 'In progress',
  finished: 'Results',
  cancelled: 'Cancelled',
}

function competitions() {
  const { kind } = wanted
  return html`${toStart}
    <div class="ar-pair">
      ${(Object.keys(KINDS) as Kind[]).map(
        (one) => html`<button class="way" type="button" data-arena-kind=${one} aria-pressed=${kind === one}
          >${way(html`${KINDS[one].sign}`, KINDS[one].name, KINDS[one].line, kind === one ? 'Selected' : 'Choose')}</button
        >`,
      )}
    </div>
    ${
      takesPart()
        ? list()
        : signInCard(
            'Sign in to take part',
            'Members can join as contestants or watch. An approved adult host leads each competition.',
          )
    }
    ${kind ? rulesOf(kind) : nothing}
    <section class="well">
      <h3>Using Tavro Live</h3>
      <p>
        Open the competition, then open Tavro Live for speaking and listening. The Arena keeps the shared timer and scores.
        Microphones use the existing moderator controls.
      </p>
    </section>`
}

function list() {
  const { kind } = wanted
  const found = arena.list?.filter((one) => !kind || one.kind === kind)
  return html`<h2>${kind ? `${KINDS[kind].name} competitions` : 'Competitions'}</h2>
    ${
      arena.canHost
        ? html`<div>${button('create', `+ Create ${kind ? KINDS[kind].name : 'competition'}`, 'primary')}</div>`
        : html`<p class="soft">
            A teacher with approved host access or a moderator creates competitions. Ask them to set one up.
          </p>`
    }
    ${
      found?.length
        ? repeat(found, ({ id }) => id, summary)
        : found
          ? html`<p class="empty small">No competitions here yet. Your host can create the first one.</p>`
          : arena.fault
            ? html`<div>${button('refresh', 'Try again')}</div>`
            : html`<p class="loading">Loading…</p>`
    }`
}

const summary = ({ id, kind, status, title, host, players }: Summary) => html`<article class="card stack">
  <div>
    <p class="soft">${KINDS[kind].name} · ${STATUS[status]}</p>
    <h3>${title}</h3>
    <p class="soft">Host: ${host} · ${count(players, 'student')}</p>
  </div>
  <div>
    <button class="btn" type="button" data-arena-open=${id}>
      ${status === 'finished' ? 'View results' : 'Open competition'} →
    </button>
  </div>
</article>`
