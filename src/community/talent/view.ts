import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { cardPhoto, photoUrl } from '../../core/backend/public-files'
import { renderPlace } from '../../core/page/frame'
import { isMine, nameOf } from '../../core/people/people'
import { isVideo } from '../../lib/media'
import { clip, closeGaps } from '../../lib/text'
import { draw } from '../../ui/draw'
import { choice, field, named } from '../../ui/field'
import { icon } from '../../ui/icon'
import { whenNear } from '../../ui/when-near'
import { countText, ifNone, numberOf, searching, taggedPosts } from '../tagged-posts'
import {
  ANY,
  EVERYTHING,
  fits,
  NOWHERE,
  OFFERS,
  PLACES,
  type Search,
  type Showcase,
  showcaseOf,
  TAG,
  TALENTS,
} from './rules'

const MOST_CARDS = 60

export const showcases = taggedPosts(TAG, showcaseOf)

const find = searching(fits)

/** What the member looks for, also after another place. */
export const wanted = { search: EVERYTHING, mine: false }

const searchFor = (what: keyof Search) => (value: string) => {
  wanted.search = { ...wanted.search, [what]: value }
  renderPlace()
}

export function drawTalent(section: HTMLElement): void {
  const { search, mine } = wanted
  const all = mine || search !== EVERYTHING
  const found = find(showcases(all), search).filter(({ authorId }) => !mine || isMine(authorId))
  const many = countText(numberOf(TAG, found.length, all), 'showcase', mine ? ' by you' : '')
  draw(
    section,
    html`<div class="stack">
      <div class="view-head tl-hero">
        <p class="kicker">OUR PEOPLE. OUR CREATIVITY.</p>
        <h1>Arkelo Talent</h1>
        <p>Sing, dance, design, build or make something special? Let your people see what you can do.</p>
        <div><button class="btn primary" type="button" data-talent-new>+ Share my talent</button></div>
        <span class="tl-emblem" aria-hidden="true">✦</span>
      </div>
      <p class="soft tl-about">
        A place for Arkelo creatives at home and abroad. Show your work, learn from each other and find people to
        collaborate with.
      </p>
      ${filters()}
      <div class="tl-count">
        <button class="btn small" type="button" data-talent-mine aria-pressed=${mine}>My work</button>
        <p id="talentCount" class="status" role="status">${many}</p>
      </div>
      <div id="talentResults" class="tl-list">
        ${found.length ? repeat(found.slice(0, MOST_CARDS), ({ id }) => id, card) : ifNone(TAG, none, nothing, all)}
      </div>
      ${ifNone(TAG, guide, nothing)}
    </div>`,
  )
}

const any = (label: string, values: string[]) => [[ANY, label] as const, ...named(values)]

const list = (
  name: string,
  label: string,
  what: 'category' | 'place' | 'offer',
  options: ReturnType<typeof any>,
) => choice({ name, label, options, value: wanted.search[what], chosen: searchFor(what) })

const filters = () => html`<div class="card tl-find">
  ${field({
    name: 'talentSearch',
    type: 'search',
    label: 'Find a talent',
    value: wanted.search.text,
    most: 100,
    placeholder: 'Try singer, fashion, coding or a name…',
    typed: searchFor('text'),
  })}
  ${list('talentCategory', 'Talent category', 'category', any('All talents', TALENTS))}
  <details>
    <summary>More filters</summary>
    <div class="pair">
      ${list('talentPlace', 'Based in', 'place', any('Anywhere', [...PLACES, NOWHERE]))}
      ${list('talentOffer', 'Available for', 'offer', any('Anything', OFFERS))}
    </div>
  </details>
</div>`

const none = html`<div class="empty">
  <b>No showcases here yet</b>
  <p>Try another filter or share what you can do. Music, art, technology, handwork and other talents are welcome.</p>
  <button class="btn" type="button" data-talent-new>Share my talent</button>
</div>`

const card = (one: Showcase) => {
  const { id, authorId, headline, category, place, offer, description } = one
  return html`<article class="card tl-card">
    ${gallery(one)}
    <div class="stack">
      <div><span class="chip">${category}</span></div>
      <h2 class="title">${headline}</h2>
      <button class="name" type="button" data-member-profile=${authorId}>${nameOf(authorId)} →</button>
      <p class="soft">${place} · ${offer}</p>
      <p class="as-written">${clip(closeGaps(description), 300)}</p>
      <div class="tl-acts">
        <button class="btn" type="button" data-open=${id}>View & comment</button>
        ${
          isMine(authorId)
            ? html`<span class="tag">Your work</span>`
            : html`<button class="btn" type="button" data-talent-chat=${id}>Request a chat</button>`
        }
      </div>
    </div>
  </article>`
}

function gallery({ media, headline }: Showcase) {
  if (!media.length) return html`<div class="cloth tl-none" aria-hidden="true"><span>✦</span></div>`
  const label = `${headline} photos and videos. Swipe left or right`
  return html`<div class="gallery">
    <div class="gallery-track" role="group" tabindex="0" aria-label=${label}>
      ${media.map(
        (path, index) => html`<div>
          ${
            isVideo(path)
              ? film(path, `${headline} video ${index + 1}`)
              : cardPhoto(path, `${headline} · work sample ${index + 1}`)
          }
        </div>`,
      )}
    </div>
    ${media.length > 1 ? steps(media.length) : nothing}
  </div>`
}

const PLAY = 'M8.5 5.5v13l10-6.5z'
/** A still picture until somebody wants to watch: only then do the browser's controls lie on it. */
const film = (path: string, name: string) => html`<video
    src=${whenNear(`${photoUrl(path)}#t=0.1`)}
    playsinline
    preload="metadata"
    aria-label=${name}
  ></video>
  <button class="tl-play" type="button" data-talent-play aria-label="Play ${name}">${icon(PLAY)}</button>`

const steps = (many: number) => html`<div class="gallery-bar">
  <button class="icon-btn" type="button" data-gallery-step="-1" aria-label="Previous work sample"><span class="glyph">‹</span></button>
  <span>${many} photos / videos · swipe ↔</span>
  <button class="icon-btn" type="button" data-gallery-step="1" aria-label="Next work sample"><span class="glyph">›</span></button>
</div>`

const guide = html`<div class="card stack tl-guide">
  <h2>Three easy steps</h2>
  <ol class="steps">
    <li><b>Tell us your talent.</b> Write a little about your work.</li>
    <li><b>Show it.</b> Add photos, upload a video or record one in the post screen.</li>
    <li><b>Connect.</b> Members can comment or request a private chat.</li>
  </ol>
  <p class="soft">
    Share your own work or get permission. Keep phone numbers and private addresses out of public posts. Private chats use
    the existing approval process.
  </p>
  <p class="soft">
    Your showcase is also a Daily Update post. Open it to edit, manage, like, comment or use the usual sharing options. Older
    Daily Updates remain in Archive.
  </p>
  <div><button class="btn plain" type="button" data-action="artisans">Looking for a local artisan? →</button></div>
</div>`
