import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { renderPlace } from '../../core/page/frame'
import { nameOf } from '../../core/people/people'
import { fmtDate } from '../../lib/time'
import { draw } from '../../ui/draw'
import { choice, field, named } from '../../ui/field'
import type { Sign } from '../../ui/icon'
import { drawn, wayCard } from '../../ui/way'
import { countText, ifNone, numberOf, searching, taggedPosts } from '../tagged-posts'
import {
  AREAS,
  type Entry,
  EVERYTHING,
  entryOf,
  excerptOf,
  fits,
  NOT_STATED,
  type Search,
  TAG,
  TYPES,
  type Type,
  typeNames,
} from './rules'

const MOST_CARDS = 50

export const entries = taggedPosts(TAG, entryOf)
const find = searching(fits)

/** It stays for the life of the page. */
let search = EVERYTHING

export function searchFor(more: Partial<Search>): void {
  search = { ...search, ...more }
  renderPlace()
}

export const drawVoice = (section: HTMLElement) =>
  draw(
    section,
    html`<div class="stack">
      ${head} ${choices} ${board()} ${snapshot()} ${help}
    </div>`,
  )

const head = html`<div class="view-head">
  <p class="kicker">YOUR COMMUNITY. YOUR IDEAS.</p>
  <h1>Community Voice</h1>
  <p>What does your area need? What could help our young people? Share it with your community.</p>
  <p class="soft">
    An independent Tavro community space. Suggestions are public discussions, not official complaints or promises of
    government action.
  </p>
</div>`

const way = (
  letter: string,
  sign: Sign,
  title: string,
  text: string,
  button: TemplateResult,
  more?: TemplateResult,
) => wayCard(drawn(letter, sign), html`<h2>${title}</h2>`, text, button, more)
const SPROUT =
  'M12 20.5V10.5M12 14c0-4.2-2.7-6.5-8-6.5 0 4.4 2.7 6.5 8 6.5ZM12 10.5c0-4 2.6-6.5 8-6.5 0 4.4-2.6 6.5-8 6.5Z'
const lead = (action: string, label: string) =>
  html`<button class="btn" type="button" data-action=${action}>${label}</button>`

const notice = wayCard(
  'alerts',
  html`<b>Have a useful public notice?</b>`,
  'Share the original source and explain who it is for. Readers should check the source before applying or acting.',
  html`<button class="way-go" type="button" data-voice-new="notice">Share a notice</button>`,
)

const choices = html`<div class="ways vo-ways">
  ${way(
    '📍',
    'place',
    'Raise a local need',
    'Tell us about water, roads, schools or another need in your area.',
    html`<button class="way-go" type="button" data-voice-new="need">Share a need</button>`,
  )}
  ${way(
    '🌱',
    SPROUT,
    'Suggest a youth project',
    'Propose training, learning or a small project that helps young people.',
    html`<button class="way-go" type="button" data-voice-new="youth">Share a project idea</button>`,
  )}
  ${way(
    '🤝',
    'members',
    'Find useful support',
    'Look for opportunities, learn a skill or connect with local businesses.',
    html`<button class="way-go" type="button" data-action="learn">Find opportunities</button>`,
    html`<details>
        <summary>More ways to take part</summary>
        <div class="row-of">
          ${lead('artisans', 'Local artisans')} ${lead('market', 'Buy&Sell')} ${lead('arena', 'Student Arena')}
          ${lead('home-abroad', 'Home & Abroad')}
        </div>
      </details>`,
  )}
  ${notice}
</div>`

// ---- The board

function board() {
  const all = search !== EVERYTHING
  const found = find(entries(all || summary.isWanted), search)
  const isNarrowed = search.type !== 'all' || search.area !== 'all' || search.text
  const number = all ? numberOf(TAG, found.length, true) : sum(typeNames.map(numberOfType))
  const types = [['all', 'All posts'], ...typeNames.map((type) => [type, TYPES[type].name])]
  return html`<h2>Community board</h2>
    <div class="tabs tight" role="group" aria-label="Show">
      ${types.map(
        ([type, name]) =>
          html`<button type="button" data-voice-filter=${type} aria-pressed=${search.type === type}>${name}</button>`,
      )}
    </div>
    <div class="find-by">
      ${choice({
        name: 'voiceArea',
        label: 'Area',
        value: search.area,
        options: [['all', 'All areas'], ...named([...AREAS, NOT_STATED])],
        chosen: (area) => searchFor({ area }),
      })}
      ${field({
        name: 'voiceSearch',
        type: 'search',
        label: 'Search',
        value: search.text,
        most: 100,
        placeholder: 'Try water, school, cocoa…',
        typed: (text) => searchFor({ text }),
      })}
    </div>
    <p id="voiceCount" class="status" role="status">${countText(number, 'post', isNarrowed ? ' matching your filters' : '')}</p>
    <div id="voicePosts" class="stack">
      ${found.length ? repeat(found.slice(0, MOST_CARDS), ({ id }) => id, card) : ifNone(TAG, none, nothing, all)}
    </div>`
}

const none = html`<div class="empty">
  <b>No posts here yet.</b>
  <p>Try another filter, or share a need, project idea or useful notice.</p>
</div>`

const card = (one: Entry) => html`<article class="card vo-post">
  <div class="row-of">
    ${[TYPES[one.type].name, one.area, one.topic].map((tag) => html`<span class="tag">${tag}</span>`)}
  </div>
  <h3>${one.headline}</h3>
  <div class="vo-text">
    ${excerptOf(one)
      .split(/\n\s*\n/)
      .map((paragraph) => html`<p class="as-written">${paragraph}</p>`)}
  </div>
  <p class="soft">
    Shared by ${nameOf(one.authorId)} ·
    ${fmtDate(one.createdAt, { day: '2-digit', month: '2-digit', year: 'numeric' }, 'en-NG')}
  </p>
  ${
    one.type === 'notice'
      ? html`<p class="soft">
          Member-shared information ·
          ${
            one.source
              ? html`<a href=${one.source} target="_blank" rel="noopener noreferrer">Check original source ↗</a>`
              : 'Source not available. Verify before acting.'
          }
        </p>`
      : nothing
  }
  <div><button class="btn" type="button" data-open=${one.id}>Open & comment</button></div>
</article>`

const numberOfType = (type: Type) =>
  numberOf(TAG, entries().filter((one) => one.type === type).length, false, `${TAG} ${TYPES[type].tag}:_%`)
const sum = (numbers: (number | undefined)[]) =>
  numbers.reduce((all, one) => (all === undefined || one === undefined ? undefined : all + one), 0)

/** It counts the older posts too, and waits for them. */
export const summary = { isWanted: false }

const snapshot = () => html`<div class="card stack">
  <h2>Community snapshot</h2>
  <p>
    See the topics appearing on this board. Community leaders can use the summary to start a conversation with residents.
  </p>
  <dl id="voiceTotals" class="vo-totals">
    ${typeNames.map(
      (type) => html`<div>
        <dt>${TYPES[type].name}s</dt>
        <dd>${numberOfType(type) ?? '…'}</dd>
      </div>`,
    )}
  </dl>
  <div>
    <button class="btn" type="button" data-voice-export aria-busy=${summary.isWanted}>Download summary</button>
  </div>
  <p class="soft">
    Counts cover the currently loaded, visible board posts only. They are not a survey, verified cases, votes or a measure of
    all Arkelo residents. The download contains counts by type, area and topic—not names, contact details or post text. Older
    posts follow Tavro’s existing archive rules.
  </p>
</div>`

const help = html`<details class="card">
  <summary>How this helps our community</summary>
  <div class="stack">
    <ol class="steps">
      <li>Residents share a need or an idea in simple words.</li>
      <li>Members open the post to comment, suggest help or add an update.</li>
      <li>Community leaders review recurring topics and discuss possible action.</li>
      <li>Share any response with its source so others can check it.</li>
    </ol>
    <p class="soft">
      Tavro does not automatically send these posts to government. A public notice or comment is member-shared unless its
      source independently confirms an official response. Do not use this page for emergencies.
    </p>
  </div>
</details>`
