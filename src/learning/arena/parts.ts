import { html } from 'lit-html'
import { arena } from './record'

export const button = (action: string, label: unknown, kind = '') =>
  html`<button class="btn ${kind}" type="button" data-arena=${action} ?disabled=${arena.busy}>${label}</button>`

export const toStart = html`<div>
  <button class="btn plain" type="button" data-student="start">← Student Arena</button>
</div>`

export const signInCard = (title: string, line: string) => html`<section class="card stack">
  ${title ? html`<h2>${title}</h2>` : ''}
  <p>${line}</p>
  <div><button class="btn primary" type="button" data-arena="signin">Sign in</button></div>
</section>`
