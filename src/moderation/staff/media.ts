import { html, nothing } from 'lit-html'
import { bothPhotos } from '../../core/backend/both-photos'
import { photoUrl } from '../../core/backend/public-files'
import { isVideo } from '../../lib/media'

/** The first photos and clips of something that staff look at. */
export const media = (paths: string[]) =>
  paths.length
    ? html`<div class="st-media">${paths
        .slice(0, 4)
        .map((path) =>
          isVideo(path)
            ? html`<video src=${photoUrl(path)} controls playsinline preload="metadata"></video>`
            : bothPhotos(path, 'Uploaded media for this listing or post'),
        )}</div>`
    : nothing
