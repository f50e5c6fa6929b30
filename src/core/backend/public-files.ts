import { html, nothing } from 'lit-html'
import { ratioOf, smallerOf } from '../../lib/media'
import { whenNear } from '../../ui/when-near'
import { state } from '../state'
import { BUCKET } from './vocabulary'

/** The public address of a file in the `photos` bucket. */
export const photoUrl = (path: string) =>
  `${state.cfg?.supabaseUrl ?? ''}/storage/v1/object/public/${BUCKET}/${path}`

/**
 * A photo for cards and lists: the smaller one, fetched when somebody is about to see it. Styles that show photos whole
 * find its width by its height in `--ratio`, for the room that it will take.
 */
export const cardPhoto = (path: string, alt: string) => {
  const ratio = ratioOf(path)
  return html`<img
    class=${ratio && ratio < 1 ? 'upright' : nothing}
    style=${ratio ? `--ratio: ${ratio.toFixed(3)}` : nothing}
    src=${whenNear(photoUrl(smallerOf(path)))}
    alt=${alt}
    loading="lazy"
    decoding="async"
  />`
}
