import { html } from 'lit-html'

const FESTIVALS = [
  {
    name: 'Ọdún Ẹgúngún',
    about:
      'Families welcome their ancestors back for a few days. Masked dancers in layered cloth go from compound to compound, bless the houses and settle old quarrels.',
    link: 'https://en.wikipedia.org/wiki/Egungun',
  },
  {
    name: 'Ọdún Ìjẹṣu, the new yam',
    about:
      'Nobody eats of the new harvest before it has been shown and shared. The first yams are cut in the open, and every household cooks for its neighbours.',
    link: 'https://en.wikipedia.org/wiki/Yam_(vegetable)',
  },
  {
    name: 'Ọdún Ògún',
    about:
      'The day of everybody who works with iron: smiths, hunters, farmers, drivers. Tools are cleaned and laid down, and the hunters sing their long chants.',
    link: 'https://en.wikipedia.org/wiki/Ogun',
  },
  {
    name: 'Ọdún Ifá',
    about:
      'Those who know the verses of Ifá recite them for the year that begins, and the town hears what it should take care of.',
    link: 'https://en.wikipedia.org/wiki/If%C3%A1',
  },
]

/** A guide for whoever grew up elsewhere. */
export const festivalGuide = html`<section class="stack">
  <h2 tabindex="-1">Celebrate our roots</h2>
  <p>A little guide to the festivals that bring Arkelo’s history and community together.</p>
  <div class="cal-guide">
    ${FESTIVALS.map(
      ({ name, about, link }) => html`<details class="card">
        <summary><b>${name}</b></summary>
        <p>${about}</p>
        <a href=${link} target="_blank" rel="noopener noreferrer" referrerpolicy="no-referrer">Learn more ↗</a>
      </details>`,
    )}
  </div>
  <p class="soft">
    Traditional festival dates can change. Confirm dates and visitor guidance with local organisers, respect sacred areas,
    and ask before photographing ceremonies.
  </p>
</section>`
