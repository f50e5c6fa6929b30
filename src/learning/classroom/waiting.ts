import { html, nothing } from 'lit-html'
import { room } from './record'

/** In the place of what has not been read yet. Why it does not come is said above. */
export const loading = (what: string) =>
  room.hasFailed ? nothing : html`<p class="loading" role="status">Loading ${what}…</p>`
