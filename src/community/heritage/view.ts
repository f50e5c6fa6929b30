import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { keyed } from 'lit-html/directives/keyed.js'
import { live } from 'lit-html/directives/live.js'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { remembered } from '../../lib/remembered'
import { clip, count } from '../../lib/text'
import { lagosToday } from '../../lib/time'
import { draw } from '../../ui/draw'
import { optionsOf } from '../../ui/field'
import { icon } from '../../ui/icon'
import { watchListEnd } from '../../ui/list-end'
import { TavroLeaders } from './leaders'
import { change, heritage, PAGE, want } from './record'
import {
  ACCOUNTS,
  type Account,
  COLLECTIONS,
  dateOf,
  type Entry,
  factOf,
  hasTimeline,
  matching,
  timelineOf,
} from './rules'
import '../community.css'
import './heritage.css'
import hills1 from './heritage-assets/arkelo-hills-1.webp'
import hills2 from './heritage-assets/arkelo-hills-2.webp'

const found = remembered(matching)

export function drawHeritage(section: HTMLElement): void {
  const { archive, wanted, saved, isEditor } = heritage
  const entries = found(archive ?? NONE, wanted, saved)
  draw(
    section,
    html`${TavroLeaders.render()}
      <div class="view-head ht-head">
        <div>
          <p class="kicker">OUR ROOTS · OUR STORIES</p>
          <h1>Arkelo History & Heroes</h1>
          <p>Our history, past leaders and people whose service deserves to be remembered.</p>
        </div>
        ${icon('heritage')}
      </div>
      <div class="row-of">
        ${button('contribute', 'Share a memory', 'primary')}
        <button class="btn" type="button" data-ht="saved" aria-pressed=${wanted.savedOnly}>Saved stories</button>
        ${button('quiz', 'Try the quiz')} ${button('mine', 'My contributions')}
        ${isEditor ? button('review', 'Editorial desk') : nothing}
      </div>
      ${guide}${fact()}${tools()}
      <div class="row-of">
        <p id="htStatus" class="status" role="status">${status(entries.length)}</p>
        ${heritage.error ? button('refresh', 'Try again') : nothing}
      </div>
      ${hasTimeline(wanted.category) && entries.length ? timeline(entries) : nothing}
      ${
        entries.length
          ? html`<div class="ht-grid">
                ${guard([entries, saved, heritage.shown], () =>
                  repeat(
                    entries.slice(0, heritage.shown),
                    ({ id }) => id,
                    (entry) => card(entry),
                  ),
                )}
              </div>
              ${entries.length > heritage.shown ? keyed(heritage.shown, html`<div ${ref(watchEnd)}></div>`) : nothing}`
          : heritage.loading
            ? nothing
            : empty()
      }
      <footer class="card stack">
        <h2>Keep exploring</h2>
        <div class="row-of">
          <button class="btn" type="button" data-action="family">Nerila Family · family connections</button>
          <button class="btn" type="button" data-action="learn">Learn · learning</button>
          <button class="btn" type="button" data-action="viveverove">Arkelo Viveverove · music</button>
        </div>
      </footer>`,
  )
}
const NONE: never[] = []
/** The next cards come while the member reads towards them. */
const watchEnd = watchListEnd(() => change({ shown: heritage.shown + PAGE }))

export const button = (action: string, label: unknown, style = '', id = '') =>
  html`<button class="btn ${style}" type="button" data-ht=${action} data-id=${id}>${label}</button>`

const guide = html`<div class="ht-about soft">
  <p>
    A growing archive, not a complete register of every leader. Office, constituency and recorded years are stated in each
    leadership profile. Inclusion is not a political endorsement or a ranking of heroes. Read the history here, with
    photographs and plain-text references. Every story has a source. Documented records cite written evidence; oral
    traditions preserve attributed memories; disputed accounts show where versions differ. A source can still contain errors.
  </p>
  ${button('guide', 'How we review', 'plain small')}
</div>`

function fact() {
  const entry = factOf(lagosToday(), heritage.archive ?? NONE)
  return entry
    ? html`<section class="card ht-fact">
        <h2>Did you know?</h2>
        ${button('open', `${entry.title} →`, 'plain', entry.id)}
        <small>A daily selection from the documented archive</small>
      </section>`
    : nothing
}

// ---- Finding

/** A burst of keys leads to one search. */
const PAUSE = 240
let pause: ReturnType<typeof setTimeout> | undefined
function search({ target }: Event): void {
  const { value } = target as HTMLInputElement
  typed = value
  clearTimeout(pause)
  pause = setTimeout(() => want({ search: value }), PAUSE)
}
/** A redraw for another reason leaves what is being typed as it is. */
let typed = ''

const chosen = ({ target }: Event) => (target as HTMLSelectElement).value as never

const tools = () => html`<div class="card ht-tools">
  <div class="field">
    <label for="htSearch">Search our archive</label>
    <input
      id="htSearch"
      type="search"
      placeholder="A name, place, festival or word…"
      autocomplete="off"
      .value=${live(typed)}
      @input=${search}
    />
  </div>
  <div class="field">
    <label for="htCategory">Explore</label>
    <select id="htCategory" @change=${(event: Event) => want({ category: chosen(event) })}>
      ${optionsOf([['all', 'All stories'], ...Object.entries(COLLECTIONS)], heritage.wanted.category)}
    </select>
  </div>
  <div class="field">
    <label for="htKind">Account type</label>
    <select id="htKind" @change=${(event: Event) => want({ account: chosen(event) })}>
      ${optionsOf([['', 'All account types'], ...accountOptions], heritage.wanted.account)}
    </select>
  </div>
</div>`

export const accountOptions = Object.entries(ACCOUNTS).map(([account, [name]]) => [account, name] as const)

function status(matches: number): string {
  const { error, loading, notice, wanted } = heritage
  if (error || notice) return error || notice
  if (loading) return 'Loading…'
  return count(
    matches,
    wanted.savedOnly ? 'saved story' : 'story',
    wanted.savedOnly ? 'saved stories' : 'stories',
  )
}

const timeline = (entries: Entry[]) => html`<section class="card stack" aria-label="Historical timeline">
  <h2>Follow the timeline</h2>
  <ol class="ht-timeline">
    ${timelineOf(entries).map(
      (entry) => html`<li>
        <button type="button" data-ht="open" data-id=${entry.id}><small>${dateOf(entry)}</small><b>${entry.title}</b></button>
      </li>`,
    )}
  </ol>
  <small>Only sourced dates are shown. A date may refer to a document or a period, not an exact event day.</small>
</section>`

function empty() {
  if (heritage.wanted.savedOnly)
    return html`<div class="empty">
      <h2>No saved stories here yet</h2>
      <p>Open a story and tap Save.</p>
      ${button('saved', 'Show all stories')}
    </div>`
  return html`<div class="empty">
    <h2>${heritage.wanted.category === 'all' ? 'No matching stories' : 'Help build this collection'}</h2>
    <p>
      Approved contributions will appear here. We do not fill gaps with invented history, images or pronunciation.
    </p>
    ${button('contribute', 'Share a memory')}
  </div>`
}

// ---- One entry

export const accountTag = (account: Account) =>
  html`<span class="tag ${ACCOUNTS[account][1]}">${ACCOUNTS[account][0]}</span>`

export function saveButton({ id, title }: Entry) {
  const isSaved = heritage.saved.has(id)
  return html`<button
    class="btn small"
    type="button"
    data-ht="save"
    data-id=${id}
    aria-pressed=${isSaved}
    aria-label="${isSaved ? 'Unsave' : 'Save'} ${title}"
  >
    ${isSaved ? '★ Saved' : '☆ Save'}
  </button>`
}

const LANDSCAPES = {
  1: [hills1, 'Granite slopes and vegetation at Arkelo Hills'],
  2: [hills2, 'Rounded granite boulders and trees at Arkelo Hills'],
} as const

/** A picture of the hills; `around` may make a button of it. */
export function landscape(photo: 1 | 2, around = (picture: unknown) => picture) {
  const [address, alt] = LANDSCAPES[photo]
  return html`<figure class="ht-landscape">
    ${around(html`<img src=${address} width="1280" height="853" loading="lazy" alt=${alt} />`)}
    <figcaption>
      <small>Arkelo Hills. Present-day landscape, not an archival photograph of the event described.</small>
      <small>Sample drawing made for Tavro, 1280 by 853 pixels.</small>
    </figcaption>
  </figure>`
}

const card = (entry: Entry) => html`<article class="card ht-card">
  ${
    entry.photo
      ? landscape(
          entry.photo,
          (picture) => html`<button type="button" data-ht="open" data-id=${entry.id}>${picture}</button>`,
        )
      : nothing
  }
  <p>
    ${accountTag(entry.account_type)}
    <small>${COLLECTIONS[entry.category]}${entry.year ? ` · ${dateOf(entry)}` : nothing}</small>
  </p>
  <h3><button class="name" type="button" data-ht="open" data-id=${entry.id}>${entry.title}</button></h3>
  <p class="ht-gist">${clip(entry.body, 190).replace(/\n\s*\n/g, '\n')}</p>
  <footer class="row-of"><small>${entry.credit}</small>${saveButton(entry)}</footer>
</article>`
