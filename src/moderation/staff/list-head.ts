import { html } from 'lit-html'
import { reload } from './desk'
import { dutyName } from './rules'

export const listHead = (duty: string) => html`<div class="st-line">
  <h2>${dutyName(duty)}</h2>
  <button class="btn small" type="button" data-staff="load" @click=${reload}>Refresh list</button>
</div>`
