import { html, svg } from 'lit-html'
import type { Icon } from './icon.types'

/** A sign of the sheet at the start of `site/index.html`, or the path of a drawing that is 24 units wide and high. */
export type Sign = Icon | `M${string}`

/** A line icon; the words beside it say what it means. */
export const icon = (sign: Sign) =>
  /^M[\d.]/.test(sign)
    ? html`<svg class="i" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.75" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${svg`<path d=${sign} />`}</svg>`
    : html`<svg class="i" aria-hidden="true"><use href="#i-${sign}"></use></svg>`

/** The sign stands for screen readers and in copies of the text; some phones have no such letter. */
export const plus = html`<span class="sr">＋</span>${icon('plus')}`
