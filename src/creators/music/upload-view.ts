import { html, nothing } from 'lit-html'
import { state } from '../../core/state'
import { errorLine, field, tick } from '../../ui/field'
import { STILLS } from '../../ui/pictures'
import { isSiteOwner } from './record'
import { ACCEPTED, sizeHelp, TOO_MANY } from './rules'
import { pauseOrResume, publish, type Upload } from './upload'

export function uploadView({ track, fields, problem, sending }: Upload) {
  const { values, take } = fields
  const isBusy = sending !== null
  return html`<div class="stack read">
    <header class="view-head">
      ${
        // A recording on its way goes on elsewhere; only "Cancel upload" stops it.
        isBusy
          ? html`<button class="btn plain back" type="button" data-action="home">← Home</button>`
          : html`<button class="btn plain back" type="button" data-ss="cancel">← Back to Viveverove</button>`
      }
      <h1>${track ? 'Edit recording details' : 'Upload to Viveverove'}</h1>
      <p>
        ${
          track
            ? 'You can update the title, artist details and lyrics.'
            : 'Share your original recording with other Tavro members.'
        }
      </p>
    </header>
    <form id="ssUploadForm" class="card stack" @input=${take} @submit=${publish}>
      <fieldset class="stack" ?disabled=${isBusy}>
        ${field({
          name: 'title',
          id: 'ssTitle',
          label: 'Song or video title',
          value: values.title,
          most: 100,
          required: true,
        })}
        ${
          track || state.isModerator
            ? field({
                name: 'artist',
                id: 'ssArtist',
                label: 'Artist / musician name',
                value: values.artist,
                most: 80,
                required: true,
              })
            : html`<div class="field">
                <label for="ssArtist">Artist / musician name</label>
                <input id="ssArtist" readonly .value=${values.artist} />
              </div>`
        }
        ${track ? nothing : files()}
        ${field({
          name: 'details',
          id: 'ssDetails',
          label: 'About the artist',
          note: '(optional)',
          value: values.details,
          lines: 3,
          most: 1200,
          placeholder: 'Tell listeners about the musician and this recording.',
        })}
        ${field({
          name: 'lyrics',
          id: 'ssLyrics',
          label: 'Lyrics',
          note: '(optional)',
          value: values.lyrics,
          lines: 6,
          most: 12_000,
          placeholder: 'Add lyrics you wrote or have permission to share. Leave blank for an instrumental.',
        })}
        ${tick(
          'rights',
          'I have permission to share this recording, picture and lyrics, and allow Tavro members to stream and download them.',
          values.rights,
          true,
        )}
      </fieldset>
      <small>${TOO_MANY}</small>
      ${sending ? transferView(sending) : errorLine(problem)}
      <div class="actions">
        <button class="btn" type="button" data-ss="cancel">${isBusy ? 'Cancel upload' : 'Cancel'}</button>
        <button class="btn primary" type="submit" ?disabled=${isBusy}>
          ${track ? 'Save changes' : 'Publish recording'}
        </button>
      </div>
    </form>
  </div>`
}

const files = () => html`
  <div class="field">
    <label for="ssMedia">Choose a song or video</label>
    <input id="ssMedia" type="file" accept=${ACCEPTED} required />
    <small>
      MP3, M4A, OGG, WAV, MP4 or WebM. ${sizeHelp(isSiteOwner())} For clear sound, start with a good recording. We play the
      original audio without adding effects or compression.
    </small>
  </div>
  <div class="field">
    <label for="ssCover">Cover picture <small>(optional)</small></label>
    <input id="ssCover" type="file" accept=${STILLS.join()} />
    <small>Choose a JPG, PNG or WebP picture up to 5 MB.</small>
  </div>
`

const transferView = ({ phase, share, transfer, isPaused }: NonNullable<Upload['sending']>) => html`<div
  class="notice mu-transfer"
>
  <p id="ssStatus" role="status">${phase}</p>
  ${
    share > 0
      ? html`<progress id="ssProgress" max="100" .value=${Math.round(share * 100)} aria-label="Upload progress"></progress>`
      : nothing
  }
  ${
    transfer
      ? html`<button class="btn small" type="button" @click=${pauseOrResume}>${isPaused ? 'Resume' : 'Pause'}</button>`
      : nothing
  }
</div>`
