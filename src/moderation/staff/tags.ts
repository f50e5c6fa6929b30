import { html } from 'lit-html'
import { dutyName } from './rules'

export const dutyTags = (duties: string[]) =>
  html`<p class="row-of">${duties.map((duty) => html`<span class="tag">${dutyName(duty)}</span>`)}</p>`
