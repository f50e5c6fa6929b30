import { html, nothing } from 'lit-html'
import { smallerOf } from '../../lib/media'
import { photoUrl } from './public-files'
import './both-photos.css'

/**
 * A photo for whoever decides about it, and below it the smaller one that cards show: its sender has made both, and they may
 * be two pictures.
 */
export const bothPhotos = (path: string, alt: string) => {
  const small = smallerOf(path)
  return html`<img src=${photoUrl(path)} alt=${alt} loading="lazy" />${
    small === path
      ? nothing
      : html`<img class="on-cards" src=${photoUrl(small)} alt="The same on cards" title="The same on cards" loading="lazy" />`
  }`
}
