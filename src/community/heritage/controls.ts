import { html } from 'lit-html'
import { heritage } from './record'
import { ACCOUNTS, type Entry } from './rules'

export const button = (action: string, label: unknown, style = '', id = '') =>
  html`<button class="btn ${style}" type="button" data-ht=${action} data-id=${id}>${label}</button>`

export const accountOptions = Object.entries(ACCOUNTS).map(([account, [name]]) => [account, name] as const)

export function saveButton({ id, title }: Entry) {
  const isSaved = heritage.saved.has(id)
  return html`<button
    class="btn small ${isSaved ? 'pressed' : ''}"
    type="button"
    data-ht="save"
    data-id=${id}
    aria-label="${isSaved ? 'Unsave' : 'Save'} ${title}"
  >
    ${isSaved ? '★ Saved' : '☆ Save'}
  </button>`
}
