import { html, nothing } from 'lit-html'
import { clip } from '../../lib/text'
import { saveButton } from './controls'
import hills1 from './heritage-assets/arkelo-hills-1.webp'
import hills2 from './heritage-assets/arkelo-hills-2.webp'
import { ACCOUNTS, type Account, COLLECTIONS, dateOf, type Entry } from './rules'

export const accountTag = (account: Account) =>
  html`<span class="tag ${ACCOUNTS[account][1]}">${ACCOUNTS[account][0]}</span>`

const LANDSCAPES = {
  1: [hills1, 'Granite slopes and vegetation at Arkelo Hills'],
  2: [hills2, 'Rounded granite boulders and trees at Arkelo Hills'],
} as const

/** A picture of the hills; `around` may make a button of it. */
export function landscape(photo: 1 | 2, around = (picture: unknown) => picture) {
  const [address, alt] = LANDSCAPES[photo]
  return html`<figure class="ht-landscape">
    ${around(html`<img src=${address} width="1280" height="853" loading="lazy" alt=${alt} />`)}
    <figcaption>
      <small>Arkelo Hills. Present-day landscape, not an archival photograph of the event described.</small>
      <small>Sample drawing made for Tavro, 1280 by 853 pixels.</small>
    </figcaption>
  </figure>`
}

/** A first line of its own that is no sentence is the heading of what follows. */
function beginning(body: string) {
  const text = clip(body, 190)
  const [, heading, rest = text] = /^([^\n]{1,60}[^\s.,:;!?…])\s*\n\s*\n\s*(.+)$/s.exec(text) ?? []
  return html`${heading ? html`<b>${heading}</b>` : nothing}${rest.replace(/\n\s*\n/g, '\n')}`
}

export const card = (entry: Entry) => html`<article class="card ht-card ${entry.photo ? 'tall' : ''}">
  ${
    entry.photo
      ? landscape(
          entry.photo,
          (picture) => html`<button type="button" data-ht="open" data-id=${entry.id}>${picture}</button>`,
        )
      : nothing
  }
  <p>
    ${accountTag(entry.account_type)}
    <small>${COLLECTIONS[entry.category]}${entry.year ? ` · ${dateOf(entry)}` : nothing}</small>
  </p>
  <h3><button class="name" type="button" data-ht="open" data-id=${entry.id}>${entry.title}</button></h3>
  <p class="as-written">${beginning(entry.body)}</p>
  <footer class="row-of"><small>${entry.credit}</small>${saveButton(entry)}</footer>
</article>`
