import { html, nothing, type TemplateResult } from 'lit-html'
import { icon, type Sign } from './icon'
import './way.css'

/** The sign of a thing in its soft square. */
export const tile = (sign: Sign | TemplateResult) =>
  html`<span class="tile" aria-hidden="true">${typeof sign === 'string' ? icon(sign) : sign}</span>`

/** A sign that the texts give as a letter: some phones have no such letter, so they see the sheet's icon of the same meaning. */
export const drawn = (letter: string, sign: Sign) => html`<span class="sr">${letter}</span>${icon(sign)}`

/** What stands on the card of a choice, and in words what a tap does, if they say so. The card itself is a button, `class="way"`. */
export const way = (sign: Sign | TemplateResult, name: string, line: string, go = '') =>
  html`${tile(sign)}<b>${name}</b><small>${line}</small>${
    go ? html`<span class="way-go">${go} <span class="sr">→</span></span>` : nothing
  }${icon('next')}`

/** The same card where the button has words of its own. Below it there may be `more`; all the rest leads where the button leads. */
export const wayCard = (
  sign: Sign | TemplateResult,
  name: TemplateResult,
  line: string,
  button: TemplateResult,
  more?: unknown,
) =>
  html`<section class="way">${tile(sign)}${name}<small>${line}</small>${button}${icon('next')}${more}</section>`
