import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { keyed } from 'lit-html/directives/keyed.js'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { remembered } from '../../lib/remembered'
import { count } from '../../lib/text'
import { lagosToday } from '../../lib/time'
import { draw } from '../../ui/draw'
import { choice, field } from '../../ui/field'
import { icon } from '../../ui/icon'
import { watchListEnd } from '../../ui/list-end'
import { settle } from '../../ui/settle'
import { card } from './card'
import { accountOptions, button } from './controls'
import { TavroLeaders } from './leaders'
import { change, heritage, PAGE, want } from './record'
import {
  COLLECTIONS,
  dateOf,
  type Entry,
  factOf,
  hasTimeline,
  matching,
  timelineOf,
  type Wanted,
} from './rules'
import './heritage.css'

const found = remembered(matching)

export function drawHeritage(section: HTMLElement): void {
  const { archive, wanted, saved, isEditor, error, search } = heritage
  const entries = found(archive ?? NONE, wanted, saved, heritage.found)
  draw(
    section,
    html`${TavroLeaders.render()}
      <div class="ht-hero on-sky">
        <div class="ht-head">
          <p class="kicker">OUR ROOTS · OUR STORIES</p>
          <h1>Arkelo History & Heroes</h1>
          <p class="soft-sky">Our history, past leaders and people whose service deserves to be remembered.</p>
        </div>
        ${icon('heritage')}
        <div class="ht-acts">
          ${button('contribute', 'Share a memory', 'primary')}
          <button class="btn" type="button" data-ht="saved" aria-pressed=${wanted.savedOnly}>Saved stories</button>
          ${button('quiz', 'Try the quiz')} ${button('mine', 'My contributions')}
          ${isEditor ? button('review', 'Editorial desk') : nothing}
        </div>
      </div>
      <div class="ht-know">${guide}${fact()}</div>
      ${tools()}
      <div class="row-of">
        <p id="htStatus" class="status" role="status">${status(entries.length)}</p>
        ${error || search === 'failed' ? button('refresh', 'Try again') : nothing}
      </div>
      ${hasTimeline(wanted.category) ? timeline(entries) : nothing}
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
          : isLoading() || search === 'failed'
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

/** What to know before reading. */
const guide = html`<div class="ht-about soft">
  <p>
    A growing archive, not a complete register of every leader. Office, constituency and recorded years are stated in each
    leadership profile. Inclusion is not a political endorsement or a ranking of heroes.
  </p>
  <p>Read the history here, with photographs and plain-text references. Every story has a source.</p>
  <p>
    Documented records cite written evidence; oral traditions preserve attributed memories; disputed accounts show where
    versions differ. A source can still contain errors. ${button('guide', 'How we review', 'plain small')}
  </p>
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

/** A redraw for another reason leaves what is being typed as it is. */
let typed = ''
/** A burst of keys leads to one search. */
const searchSoon = settle(() => want({ search: typed }), 240)
function search(value: string): void {
  typed = value
  searchSoon()
}

const tools = () => html`<div class="card find-by">
  ${field({
    name: 'htSearch',
    type: 'search',
    label: 'Search our archive',
    value: typed,
    typed: search,
    placeholder: 'A name, place, festival or word…',
  })}
  ${choice({
    name: 'htCategory',
    label: 'Explore',
    value: heritage.wanted.category,
    options: [['all', 'All stories'], ...Object.entries(COLLECTIONS)],
    chosen: (category) => want({ category: category as Wanted['category'] }),
  })}
  ${choice({
    name: 'htKind',
    label: 'Account type',
    value: heritage.wanted.account,
    options: [['', 'All account types'], ...accountOptions],
    chosen: (account) => want({ account: account as Wanted['account'] }),
  })}
</div>`

/** Until both have answered, nobody knows how many stories there are. */
const isLoading = () =>
  heritage.loading || heritage.search === 'under way' || !(heritage.archive || heritage.error)

function status(matches: number): string {
  const { error, notice, search, wanted } = heritage
  if (error || notice) return error || notice
  if (isLoading()) return 'Loading…'
  if (search === 'failed') return 'The search could not be finished. Check your connection and try again.'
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
