import { html } from 'lit-html'

/** A link to somebody else's site, which learns nothing of this one. */
export const outside = (address: string, label: string, kind = '') =>
  html`<a class=${kind} href=${address} target="_blank" rel="noopener noreferrer">${label} ↗</a>`
