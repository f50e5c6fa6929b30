import { html } from 'lit-html'
import { expose } from '../../ui/expose'

interface Officeholder {
  /** Also the name of the portrait's file. */
  id: string
  name: string
  office: string
  /** Where they serve. */
  area: string
  years: string
  credit: string
  source: string
}

const DRAWN = 'Sample drawing made for Tavro, 560 by 700 pixels. It shows nobody.'
const MADE_UP =
  'sample record of a made-up officeholder. A real one names the official directory and its date.'

// Samples, until somebody fills in the records and portraits of those who hold these offices.
const CHECKED = '1 January 2027'
const OFFICEHOLDERS: Officeholder[] = (
  [
    ['nation', 'Sample Leader One', 'Head of the national government', 'The whole country', 2023],
    ['state', 'Sample Leader Two', 'Head of the state government', 'The whole state', 2024],
    ['senate', 'Sample Leader Three', 'Member of the upper house', 'The hill district', 2023],
    ['house', 'Sample Leader Four', 'Member of the lower house', 'Arkelo and its neighbours', 2023],
    ['assembly', 'Sample Leader Five', 'Member of the state assembly', 'Arkelo', 2025],
    ['council', 'Sample Leader Six', 'Chair of the local council', 'Arkelo', 2024],
    ['palace', 'Sample Leader Seven', 'Traditional ruler', 'Arkelo', 2019],
  ] as const
).map(([id, name, office, area, since]) => ({
  id,
  name,
  office,
  area,
  years: `${since}–present`,
  credit: DRAWN,
  source: MADE_UP,
}))

const portraits = import.meta.glob<string>('./heritage-assets/leaders/*.webp', {
  eager: true,
  import: 'default',
})

const portrait = ({ id, name, office, area, years }: Officeholder) => html`<li>
  <img
    src=${portraits[`./heritage-assets/leaders/${id}.webp`]!}
    width="560"
    height="700"
    loading="lazy"
    alt="Portrait of ${name}, ${office}"
  />
  <b>${name}</b><span>${office}</span><small>${area}</small><small>${years}</small>
</li>`

/** The wall of those who serve the town today, above its archive and apart from it. */
export const TavroLeaders = {
  render: () => html`<section class="ht-leaders" aria-labelledby="htLeaders">
    <div class="ht-title">
      <p class="kicker">PUBLIC SERVICE · CURRENT OFFICEHOLDERS</p>
      <h2 id="htLeaders">Leaders serving our community</h2>
      <small>Checked ${CHECKED}</small>
    </div>
    <p class="soft">National leadership and the representatives serving Arkelo. Swipe the frames to see everyone.</p>
    <div
      class="ht-wall"
      role="region"
      tabindex="0"
      aria-label="Framed portraits. Scroll horizontally to see all seven leaders."
    >
      <ul>${OFFICEHOLDERS.map(portrait)}</ul>
    </div>
    <details>
      <summary>Photograph credits & records</summary>
      <div class="stack">
        <p>
          These portraits are sample drawings. Photographs that take their place come from official directories and
          credited public profiles, and may be older than the current term. The frames record offices; they are not an
          endorsement or an award of historical-hero status.
        </p>
        <ul class="steps">
          ${OFFICEHOLDERS.map(
            ({ name, credit, source }) =>
              html`<li>${name}: ${credit}<br /><small>Record: ${source}</small></li>`,
          )}
        </ul>
        <p><small>Each picture keeps the rights that its credit names.</small></p>
      </div>
    </details>
  </section>`,
}

declare global {
  interface Window {
    TavroLeaders: typeof TavroLeaders
  }
}
expose('TavroLeaders', TavroLeaders)
