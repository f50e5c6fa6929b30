import { html } from 'lit-html'

/** What could not be read, and the way to ask for it once more. */
export const failed = (sentence: string, again: () => unknown) =>
  html`<div class="fail" role="alert">
    <span>${sentence}</span><button class="btn" type="button" @click=${() => again()}>Try again</button>
  </div>`
