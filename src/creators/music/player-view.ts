import { html, nothing } from 'lit-html'
import { icon } from '../../ui/icon'
import { counts } from './card'
import type { Playing } from './player'
import type { Track } from './rules'

/** The element that plays goes with whatever shows: `media` moves from the player to the dock and back. */
export function playerView(
  track: Track,
  { words, cover, status }: Playing,
  media: HTMLMediaElement,
  isOn: boolean,
  isInQueue: boolean,
) {
  const { id, title, artist, kind } = track
  return html`
    ${
      kind === 'audio'
        ? html`<div class="mu-stage ${isOn ? 'plays' : ''}">
            ${
              cover
                ? html`<img src=${cover} alt="${title} cover" />`
                : html`<span class="mu-disc" aria-hidden="true">♫</span>`
            }
            <span class="mu-bars" aria-hidden="true">${Array.from({ length: 15 }, () => html`<i></i>`)}</span>
          </div>`
        : nothing
    }
    ${media}
    <div>
      <span class="kicker">${kind === 'video' ? 'MUSIC VIDEO' : 'NOW PLAYING'}</span>
      <h3>${title}</h3>
      <p><b>${artist}</b></p>
    </div>
    <p class="status" role="status">${status || 'Playing. Use the player controls for volume and seeking.'}</p>
    <div class="row-of">
      ${
        isInQueue
          ? html`<button class="btn" type="button" data-ss="previous-track">Previous</button>
              <button class="btn" type="button" data-ss="next-track">Next</button>`
          : nothing
      }
      <button class="btn" type="button" data-ss="speaker">Play on speaker</button>
      ${
        track.status === 'visible'
          ? html`<button class="btn" type="button" data-ss="download" data-id=${id}>Download</button>
              <button class="btn" type="button" data-ss="save-playlist" data-id=${id}>+ Playlist</button>`
          : nothing
      }
    </div>
    ${
      words
        ? html`<p class="as-written">${words.details || 'The artist has not added a description yet.'}</p>
            <details class="mu-lyrics">
              <summary>Lyrics</summary>
              <p class="as-written">${words.lyrics || 'Lyrics have not been added for this recording.'}</p>
            </details>`
        : nothing
    }
    <small>Original upload · ${counts(track)}</small>
  `
}

export const dockView = (
  { title, artist }: Track,
  { status }: Playing,
  media: HTMLMediaElement,
  isOn: boolean,
  isInQueue: boolean,
) => html`
  <div hidden>${media}</div>
  <progress
    aria-label="Playback progress"
    max=${Number.isFinite(media.duration) ? media.duration : 1}
    .value=${Number.isFinite(media.duration) ? media.currentTime : 0}
  ></progress>
  <span class="mu-note" aria-hidden="true">♫</span>
  <p>
    <b>${title}</b><span>${artist}</span>
    <span class="mu-said" role="status">${status || 'Playing in the mini-player.'}</span>
  </p>
  <button class="icon-btn" type="button" data-ss="stop-player" aria-label="Stop music">
    <span class="sr">×</span>${icon('close')}
  </button>
  <button class="btn primary" type="button" data-ss="toggle-player">
    <span aria-hidden="true">${isOn ? 'Ⅱ' : '▶'}</span>${isOn ? 'Pause' : 'Play'}<span class="sr">music</span>
  </button>
  ${isInQueue ? html`<button class="btn" type="button" data-ss="next-track">Next</button>` : nothing}
  <button class="btn" type="button" data-ss="expand-player">Open</button>
`
