import { html, nothing } from 'lit-html'
import { cardPhoto, photoUrl } from '../../core/backend/public-files'
import { isVideo } from '../../lib/media'
import { feedVideo, ifUnplayable } from './clips'

/**
 * Photos and videos side by side, one at a time, turned by swiping or by the arrows. In `feed` mode a video is a clip
 * that plays as it comes into sight; elsewhere it is a player.
 */
export function swipeGallery(paths: string[], name = 'Member', feed = false) {
  if (!paths.length) return nothing
  const slide = (path: string, index: number) => html`
    <div class="slide" role="group" aria-label="${index + 1} of ${paths.length}">${medium(path, index + 1, name, feed)}</div>`
  return html`<div class="gallery edge-in">
    <div class="gallery-track" role="group" tabindex="0" aria-label="Photos and videos. Swipe left or right">${paths.map(slide)}</div>
    ${paths.length > 1 ? steps(paths.length) : nothing}
  </div>`
}

/** The gallery of a post page, of comments and of the moderators' queue. */
export const gallery = (paths: string[]) => swipeGallery(paths)

function medium(path: string, place: number, name: string, feed: boolean) {
  if (!isVideo(path)) {
    return html`<button type="button" data-photo=${path} aria-label="Open photo ${place}">
      ${cardPhoto(path, `Photo ${place} from ${name}`)}
    </button>`
  }
  return feed
    ? feedVideo(photoUrl(path), name)
    : html`<video src=${photoUrl(path)} controls playsinline preload="metadata" aria-label="Update video ${place}"></video>${ifUnplayable(photoUrl(path))}`
}

const steps = (count: number) => html`
  <div class="gallery-bar">
    <button class="icon-btn" type="button" data-gallery-step="-1" aria-label="Previous photo or video"><span class="glyph">‹</span></button>
    <span>${count} photos / videos · swipe or use arrows</span>
    <button class="icon-btn" type="button" data-gallery-step="1" aria-label="Next photo or video"><span class="glyph">›</span></button>
  </div>`

const IN_POSTS = '.gallery-track img:not([data-later]), .gallery-track video, .clip video'

/**
 * An upright picture shows whole: what was written on it stands at its ends. Where its name does not tell the shape, it is
 * known once the picture has come.
 */
export function watchShapes(): void {
  const mark = ({ target }: Event) => {
    const medium = target as HTMLImageElement | HTMLVideoElement
    if (!medium.matches?.(IN_POSTS)) return
    const [width, height] =
      medium instanceof HTMLVideoElement
        ? [medium.videoWidth, medium.videoHeight]
        : [medium.naturalWidth, medium.naturalHeight]
    medium.classList.toggle('upright', height > width)
  }
  for (const name of ['load', 'loadedmetadata']) document.addEventListener(name, mark, true)
}

/** A tap on an arrow turns its own gallery by one. */
export function turnGallery(arrow: HTMLElement): void {
  const track = arrow.closest('.gallery')?.querySelector('.gallery-track')
  track?.scrollBy({ left: Number(arrow.dataset.galleryStep) * track.clientWidth, behavior: 'smooth' })
}
