import { html } from 'lit-html'

/** A line icon of the sheet at the start of the page; the words beside it say what it means. */
export const icon = (name: string) =>
  html`<svg class="i" aria-hidden="true"><use href="#i-${name}"></use></svg>`
