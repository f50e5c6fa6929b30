import { html, nothing } from 'lit-html'
import './outcome.css'

/** How the last action ended, or, as a fault, why a place could not be read. */
export const outcome = (said: string, isFault: boolean, id?: string) =>
  html`<p id=${id ?? nothing} class=${`notice outcome${isFault ? ' err' : ''}`} role="status">${said}</p>`
