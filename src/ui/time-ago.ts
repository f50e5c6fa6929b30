import { html } from 'lit-html'
import { fmtHere, when } from '../lib/time'

/** How long ago something was, in words; the exact moment is in it for programs, and shows under the mouse. */
export const timeAgo = (time: number) =>
  html`<time datetime=${new Date(time).toISOString()} title=${fmtHere(time, { year: 'numeric' })}>${when(time)}</time>`
