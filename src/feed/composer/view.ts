import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { LONGEST, MOST_BYTES, MOST_MEDIA } from '../../core/backend/limits'
import { PHOTOS } from '../../core/forms/picker'
import { megabytes } from '../../lib/text'
import { stopwatch } from '../../lib/time'
import { emojiButton } from '../../ui/emoji-button'
import { icon } from '../../ui/icon'

interface Composer {
  title: string
  body: string
  /** Media are being prepared, edited, filmed or published: nothing else may begin. */
  locked: boolean
  publishing: boolean
  /** What the publish button says. */
  label: string
  status: string
  /** How much of the media has travelled, from 0 to 100; null when none is on its way. */
  sent: number | null
  problem: string
  filming: { picture: MediaStream; seconds: number } | null
  photos: unknown
  clips: unknown
  location: unknown
}

interface ComposerAct {
  typed(event: Event): void
  changed(): void
  choose(event: Event): void
  film(): void
  filmed(event: Event): void
  stopFilming(): void
  discardFilm(): void
  stopUpload(): void
  cancel(): void
  publish(event: Event): void
}

export const composerView = (composer: Composer, act: ComposerAct) => html`
  <h1>Share a Daily Update</h1>
  <form id="postForm" class="stack" novalidate @submit=${act.publish} @input=${act.changed}>
    <input id="post-title" type="hidden" .value=${composer.title} />
    <div class="field">
      <label for="post-body">Details</label>
      <div class="cp-text">
        <textarea
          id="post-body"
          rows="5"
          maxlength=${LONGEST.post}
          placeholder="Share your daily news, experiences or community moments."
          .value=${live(composer.body)}
          @input=${act.typed}
          ?readonly=${composer.publishing}
        ></textarea>
        ${emojiButton('post-body')}
      </div>
    </div>

    <div class="field" role="group" aria-labelledby="post-media-label">
      <span id="post-media-label" class="label">Photos and video (optional)</span>
      <div class="row-of cp-media">
        <button id="add-story-media" class="btn" type="button" ?disabled=${composer.locked} @click=${open('post-media')}>
          ${icon('photo')}Add photos or video
        </button>
        <button id="record-story-video" class="btn" type="button" ?disabled=${composer.locked} @click=${act.film}>
          ${icon('video')}Record video
        </button>
      </div>
      <small>Up to ${MOST_MEDIA.post} photos and videos together. Each video: up to ${megabytes(MOST_BYTES.clip)}. MP4 works best on Android and iPhone.</small>
      <input
        id="post-media"
        type="file"
        multiple
        hidden
        accept="${PHOTOS},video/mp4,video/webm,video/quicktime,.mp4,.webm,.mov"
        @change=${act.choose}
      />
      <input id="post-record" type="file" accept="video/*" capture="environment" hidden @change=${act.filmed} />
    </div>

    <div id="story-recorder" class="cp-film" ?hidden=${!composer.filming}>
      ${composer.filming ? filming(composer.filming, act) : nothing}
    </div>
    <div id="post-thumbs" ?hidden=${composer.photos === nothing}>${composer.photos}</div>
    <div id="post-video-preview" class="stack" aria-live="polite" ?hidden=${composer.clips === nothing}>${composer.clips}</div>
    <p id="story-media-status" class="status" role="status">${composer.status}</p>

    ${composer.location}

    ${composer.sent === null ? nothing : onTheWay(composer.sent, act)}
    <p id="postErr" class="err-line" role="alert">${composer.problem}</p>
    <div class="actions">
      <button id="cancelPost" class="btn" type="button" ?disabled=${composer.publishing} @click=${act.cancel}>Cancel</button>
      <button id="submitPost" class="btn primary" type="submit" ?disabled=${composer.locked}>${composer.label}</button>
    </div>
  </form>`

const onTheWay = (percent: number, act: ComposerAct) => html`<div class="cp-way">
  <progress max="100" .value=${percent} aria-label="Upload"></progress>
  <span>${percent}%</span>
  <button class="btn small" type="button" @click=${act.stopUpload}>Stop upload</button>
</div>`

const filming = ({ picture, seconds }: NonNullable<Composer['filming']>, act: ComposerAct) => html`
  <video
    id="story-camera"
    .srcObject=${live(picture)}
    .muted=${true}
    autoplay
    playsinline
    aria-label="Camera preview"
  ></video>
  <p id="story-record-status" class="status" role="timer">
    Recording · ${stopwatch(seconds)}
  </p>
  <div class="row-of">
    <button id="stop-story-recording" class="btn primary" type="button" @click=${act.stopFilming}>Stop and use video</button>
    <button id="cancel-story-recording" class="btn plain" type="button" @click=${act.discardFilm}>Discard recording</button>
  </div>`

const open = (input: string) => () => document.getElementById(input)?.click()
