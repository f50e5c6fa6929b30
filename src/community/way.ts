import { html } from 'lit-html'

/** What stands on the card of a choice; the card itself is a button, `class="slim"`. */
export const way = (name: string, line: string, sign: unknown = '→') =>
  html`<b>${name}</b><small>${line}</small><span class="end go" aria-hidden="true">${sign}</span>`
