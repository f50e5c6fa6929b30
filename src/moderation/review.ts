import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { bothPhotos } from '../core/backend/both-photos'
import { LONGEST } from '../core/backend/limits'
import { photoUrl } from '../core/backend/public-files'
import { REASONS, REPORTED } from '../core/backend/vocabulary'
import { added } from '../core/features/features'
import { isMine, nameOf, person, vbadge } from '../core/people/people'
import { type LogEntry, state } from '../core/state'
import { isVideo } from '../lib/media'
import { closeGaps } from '../lib/text'
import { fmtHere, ms } from '../lib/time'
import { attributes } from '../ui/attributes'
import { draw } from '../ui/draw'
import { timeAgo } from '../ui/time-ago'
import { addWord } from './decide'
import { held, queueFailed } from './queue'
import { commentItem, entryItem, groupReports, postItem, type ReportGroup, type ReviewItem } from './rules'

/** The page "Reports & review", and the panel in which a moderator warns or suspends. */
export function renderReview(): void {
  if (!state.isModerator) return draw('reviewView', nothing)
  if (state.view !== 'review') return
  const waiting = held()
  const reported = groupReports(state.reports)
  draw(
    'reviewView',
    html`<div class="view-head">
        <button class="btn plain back" type="button" data-action="back">← All posts</button>
        <h1>Reports &amp; review</h1>
        <p class="soft">
          Posts the word filter held back, reports from members, and the filter's word list. Only moderators can see this
          page.
        </p>
      </div>
      ${queueFailed ? failure : nothing}
      <div class="rev-page">
        <section class="card stack">
          <h2>Waiting for review</h2>
          <div id="revHeld">
            ${repeat(
              waiting,
              (item) => item.id,
              (item) => reviewItem(item, item.type === 'challenge_entry' ? entryDetails(item.id!) : nothing),
            )}
            ${waiting.length ? nothing : none('Nothing waiting. Posts the word filter flags will appear here.')}
          </div>
        </section>
        <section class="card stack">
          <h2>Reports</h2>
          <div id="revReports">
            ${repeat(reported, (group) => group.key, reportedItem)}
            ${reported.length ? nothing : unread('No open reports. When members tap Report, it shows up here.')}
          </div>
        </section>
        <section class="card stack">
          <h2>Word filter</h2>
          <p class="soft">
            Posts and comments with these words, or with a phone number, wait here for review before anyone else can see
            them. Chat messages with them are refused.
          </p>
          ${wordList()}
        </section>
        <section class="card stack">
          <h2>Moderator activity log</h2>
          <p class="soft">
            Every moderator and host action, recorded automatically by the database. Nobody can edit or delete it.
          </p>
          <ol id="revLog" class="rev-log">${repeat(state.modLog, (entry) => entry.id, logLine)}</ol>
          ${state.modLog.length ? nothing : unread('No moderator actions yet.')}
          <div>
            <button class="btn plain small" type="button" data-action="activity">
              See every moderator action on the Activity page →
            </button>
          </div>
        </section>
      </div>`,
  )
}

const none = (text: string) => html`<p class="soft">${text}</p>`

/** A list that could not be read is not an empty one. */
const unread = (text: string) => (queueFailed ? nothing : none(text))

const failure = html`<div class="fail" role="alert">
  <span>The newest reports could not be loaded. Please check your connection and try again.</span>
  <button class="btn" type="button" data-action="review">Try again</button>
</div>`

// ---- Held and reported things

/** `key` names the group of reports that the item stands for. */
const reviewItem = (item: ReviewItem, extra: unknown = nothing, key?: string) => html`
  <article class="rev-item">
    <p class="who-line">
      <b>${item.authorId ? nameOf(item.authorId) : 'Unknown'}</b>${item.authorId ? vbadge(item.authorId) : nothing}
      <small>· ${REPORTED[item.type]}${item.at ? html` · ${timeAgo(item.at)}` : nothing}</small>
      ${item.status === 'hidden' ? html`<span class="tag stop">Hidden</span>` : nothing}
    </p>
    ${item.title || item.text ? html`<blockquote class="rev-text">${words(item)}</blockquote>` : nothing}
    ${item.images?.map(picture)}${extra}${buttons(item, key)}
  </article>`

function words({ title, text = '' }: ReviewItem) {
  const body = closeGaps(text)
  if (!title) return body
  return html`<b>${title}</b>${body ? html`<span>${body}</span>` : nothing}`
}

/** Nobody approves what they have not seen. */
const picture = (path: string) =>
  isVideo(path)
    ? html`<video class="rev-photo" src=${photoUrl(path)} controls playsinline preload="metadata"></video>`
    : html`<button class="ph rev-photo" type="button" data-photo=${path} aria-label="Open photo">
        ${bothPhotos(path, '')}
      </button>`

function buttons({ type, id, threadId, address, control, status, authorId }: ReviewItem, key?: string) {
  const setStatus = (to: string, label: string) => html`
    <button class="btn small" type="button" data-action="mod-status" data-type=${type} data-id=${id!} data-status=${to}>${label}</button>`
  return html`<div class="row-of">
    ${threadId ? html`<button class="btn small" type="button" data-action="act-open" data-id=${threadId}>Open</button>` : nothing}
    ${address ? html`<a class="btn small" href=${address} ${attributes(control ?? {})}>Open</a>` : nothing}
    ${status === 'held' ? setStatus('visible', 'Approve') : nothing}
    ${type !== 'member' && status && status !== 'hidden' ? setStatus('hidden', 'Hide') : nothing}
    ${key ? html`<button class="btn small" type="button" data-action="rev-dismiss" data-key=${key}>Dismiss report</button>` : nothing}
    ${
      authorId && !isMine(authorId)
        ? html`<div class="row-of"><button class="btn small plain" type="button" data-action="mod-warn" data-id=${authorId}>
              Warn ${type === 'member' ? 'member' : 'author'}
            </button>
            <button class="btn small plain danger" type="button" data-action="mod-ban" data-id=${authorId}>Suspend</button></div>`
        : nothing
    }
  </div>`
}

function reportedItem(group: ReportGroup) {
  const reasons = html`<p class="row-of">${[...group.reasons].map(
    ([reason, times]) =>
      html`<span class="tag stop">${REASONS[reason] ?? reason}${times > 1 ? ` ×${times}` : ''}</span>`,
  )}</p>
  ${group.notes.map((note) => html`<blockquote class="rev-note">${note}</blockquote>`)}`
  return reviewItem(
    subject(group),
    html`${reasons}${group.type === 'challenge_entry' ? entryDetails(group.id) : nothing}`,
    group.key,
  )
}

/** What the reports are about, as far as it is still there. */
function subject({ type, id, since }: ReportGroup): ReviewItem {
  if (type === 'member') return { type, id, authorId: id, at: since }
  if (type === 'challenge_entry') {
    const entry = state.reportedEntries.get(id)
    return entry ? entryItem(entry) : { type, text: 'This entry has been deleted.' }
  }
  const [other] = added('reported', type, id)
  if (other) return { type, id, ...other }
  const post = type === 'thread' && state.threads.find((one) => one.id === id)
  if (post) return postItem(post)
  const comment = type === 'reply' && state.replies.find((one) => one.id === id)
  if (comment) return commentItem(comment)
  return { type, id, text: 'This content has already been deleted.' }
}

function entryDetails(id: string) {
  const entry = state.reportedEntries.get(id)
  if (!entry) return nothing
  const { photo, status, challenge_id: challenge } = entry
  const setStatus = (to: string, label: string) =>
    html`<button class="btn small" type="button" data-action="ch-entry-status" data-id=${id} data-status=${to}>${label}</button>`
  return html`${photo ? picture(photo) : nothing}
  ${status === 'hidden' ? html`<p><span class="tag">Already hidden</span></p>` : nothing}
  <div class="row-of">
    <button class="btn small" type="button" data-action="challenge" data-id=${challenge}>Open challenge</button>
    ${status === 'held' ? setStatus('visible', 'Approve') : nothing}
    ${status === 'hidden' ? nothing : setStatus('hidden', 'Hide entry')}
  </div>`
}

// ---- The word filter

/** More words than these stand behind "Show all". */
const FIRST_WORDS = 8
let showsAllWords = false

function toggleWords(): void {
  showsAllWords = !showsAllWords
  renderReview()
}

const wordList = () => html`
  <ul id="revWords" class="rev-words ${showsAllWords ? 'rev-all' : ''}">${repeat(
    state.words,
    (word) => word,
    (word) => html`<li>
      ${word}<button class="icon-btn" type="button" data-action="word-del" data-word=${word} aria-label="Remove ${word}">×</button>
    </li>`,
  )}</ul>
  ${state.words.length ? nothing : unread('No words yet. Run safety.sql to add the starter list.')}
  ${
    state.words.length > FIRST_WORDS
      ? html`<div class="rev-more">
          <button class="btn plain small" type="button" aria-expanded=${showsAllWords} aria-controls="revWords" @click=${toggleWords}>
            ${showsAllWords ? 'Show fewer' : `Show all ${state.words.length} words`}
          </button>
        </div>`
      : nothing
  }
  <form id="wordForm" class="say" novalidate @submit=${addWord}>
    <input id="word-new" maxlength=${LONGEST.word} autocomplete="off" aria-label="New word or phrase" placeholder="Add a word or phrase" />
    <button class="btn" type="submit">Add</button>
  </form>`

// ---- The log

const logLine = ({ actor_id: actor, action, target_user: target, details, created_at }: LogEntry) => html`
  <li class="who">
    ${
      actor
        ? html`<img class="avatar s" src=${person(actor).avatarUrl} alt="" loading="lazy" />`
        : html`<span class="avatar s rev-gear" aria-hidden="true">⚙</span>`
    }
    <div>
      <p>${actor ? nameOf(actor) : 'Automatic'} ${action} ${target ? html`<b>${nameOf(target)}</b>` : nothing}</p>
      ${details ? html`<p class="rev-details">${details}</p>` : nothing}
      <small>${fmtHere(ms(created_at), { year: 'numeric' })} · ${timeAgo(ms(created_at))}</small>
    </div>
  </li>`
