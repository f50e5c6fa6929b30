import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { state } from '../../core/state'
import { count } from '../../lib/text'
import { icon } from '../../ui/icon'
import { outcome } from '../../ui/outcome'
import { card } from './card'
import { listed, search } from './library'
import { playlistsView } from './playlists'
import { isReviewer, isSiteOwner, music, openReports, waiting } from './record'
import { reportsView } from './reports'
import { type Kind, sizeHelp, type Track } from './rules'

export function libraryView() {
  const { said, isFault, isLoading, showsReports, part } = music
  const tracks = listed()
  return html`<div class="stack mu">
    <header class="view-head mu-head">
      <button class="btn plain back" type="button" data-action="home">← Home</button>
      <span class="kicker">THE SOUND OF OUR PEOPLE</span>
      <h1>Arkelo Viveverove</h1>
      <p>Discover songs, watch videos and meet the talent behind them.</p>
      <div class="row-of">
        ${artistButtons()}
        <button class="btn plain small push" type="button" data-ss="refresh" ?disabled=${isLoading}>Refresh</button>
        <small>${sizeHelp(isSiteOwner())}</small>
      </div>
    </header>
    ${said ? outcome(said, isFault, 'ssStatus') : nothing} ${tools()}
    ${showsReports && isReviewer() ? reportsView() : nothing}
    ${part === 'playlists' ? playlistSection() : tracks || isLoading ? recordings(tracks) : nothing}
  </div>`
}

/** A sign of music leads each. */
const artistButton = (label: string, what: string) =>
  html`<button class="btn" type="button" data-artist=${what}>${icon('viveverove')}${label}</button>`

export function artistButtons() {
  const { artist } = music
  const own =
    artist?.status === 'approved'
      ? 'Artist studio'
      : artist
        ? 'Artist application'
        : state.isModerator
          ? 'Artist profile'
          : 'Artist registration'
  const { artists } = waiting
  return html`
    ${
      state.isModerator
        ? html`<button class="btn primary" type="button" data-owner-music-upload>
            ${icon('viveverove')}Upload song
          </button>`
        : nothing
    }
    ${artistButton(own, 'open')}
    ${isReviewer() ? artistButton(`Review artists${artists ? ` · ${artists}` : ''}`, 'review') : nothing}
  `
}

const KINDS: [Kind, string][] = [
  ['all', 'All'],
  ['audio', 'Songs'],
  ['video', 'Videos'],
]

function tools() {
  const { kind, showsOwn, part, query, showsReports } = music
  const isLibrary = part === 'library'
  const reports = openReports()
  const toggle = (what: string, label: string, isOn: boolean, value?: string) =>
    html`<button
      type="button"
      data-ss=${what}
      data-value=${value ?? nothing}
      aria-pressed=${isOn}
    >
      ${label}
    </button>`
  return html`<div class="stack mu-tools">
    <div class="tabs">
      <div class="mu-kinds" role="group" aria-label="Recording type">
        ${KINDS.map(([id, label]) => toggle('filter', label, isLibrary && kind === id, id))}
      </div>
      ${toggle('mine', 'My uploads', isLibrary && showsOwn)} ${toggle('playlists', 'My playlists', !isLibrary)}
      ${
        isReviewer()
          ? toggle('review', `Review reports${reports ? ` · ${reports}` : ''}`, showsReports)
          : nothing
      }
    </div>
    <div class="search-field">
      ${icon('search')}
      <input
        id="ssSearch"
        type="search"
        maxlength="100"
        aria-label="Search music"
        placeholder="Type a song title or musician’s name"
        .value=${live(query)}
        @input=${({ target }: Event) => search((target as HTMLInputElement).value)}
      />
    </div>
  </div>`
}

const playlistSection = () => html`<section class="stack">
  <p id="ssCount" class="soft">Your playlists are private.</p>
  <div id="ssResults" class="stack">${playlistsView()}</div>
</section>`

function recordings(tracks: Track[] | null) {
  if (!tracks) return html`<p class="loading" role="status">Opening Viveverove…</p>`
  const isSearching = music.isSearching && !tracks.length
  return html`<section class="stack mu-found">
    <p id="ssCount" class="soft" role="status">${isSearching ? 'Searching…' : count(tracks.length, 'recording')}</p>
    <div id="ssResults" class=${tracks.length ? 'card mu-list' : ''}>
      ${
        tracks.length
          ? repeat(
              tracks,
              ({ id }) => id,
              (track) => card(track),
            )
          : isSearching
            ? nothing
            : none()
      }
    </div>
    <p class="soft">
      Plays count after listening. Each member counts once per recording per day. Download totals count requests after the
      file loads, not confirmed saves.
    </p>
  </section>`
}

const none = () =>
  html`<div class="empty">
    <b>${music.query.trim() ? 'No music found' : 'No recordings here yet'}</b>
    <p>
      ${
        music.query.trim()
          ? 'Try another song title or musician’s name.'
          : 'Artists can apply through Artist registration before sharing their recordings.'
      }
    </p>
  </div>`
