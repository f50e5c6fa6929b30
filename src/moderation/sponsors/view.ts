import { html, nothing } from 'lit-html'
import { photoUrl } from '../../core/backend/public-files'
import { initials, type Sponsor, safeLink } from './rules'

/** The logo, or the business's initials. */
export const logo = ({ logo, name }: Pick<Sponsor, 'logo' | 'name'>) =>
  logo
    ? html`<img class="sp-logo" src=${photoUrl(logo)} alt="" width="44" height="44" loading="lazy" />`
    : html`<span class="sp-logo" aria-hidden="true">${initials(name)}</span>`

/** Whatever stands for a business leads to it, if it has an address, and is marked as paid for. */
const leading = (
  { id, link_url }: Sponsor,
  className: string,
  inside: unknown,
  title: string | typeof nothing = nothing,
) =>
  safeLink(link_url)
    ? html`<a
        class=${className}
        href=${link_url}
        title=${title}
        target="_blank"
        rel="sponsored noopener"
        data-sponsor=${id}
        >${inside}</a
      >`
    : html`<div class=${className} title=${title}>${inside}</div>`

const words = (sponsor: Sponsor, label: string) =>
  html`<span class="kicker">${label}</span><b>${sponsor.name}</b>${
    sponsor.tagline ? html`<span>${sponsor.tagline}</span>` : nothing
  }${safeLink(sponsor.link_url) ? html`<span class="go">Visit</span>` : nothing}`

export const sponsorCard = (sponsor: Sponsor, className = 'ad') =>
  leading(sponsor, className, words(sponsor, 'SPONSORED'))

/** Over the posts of a list, where no column beside them has room for it. */
export const advertCorner = (
  banner?: Sponsor,
) => html`<section id="sponsorBanner" class="sp-corner" aria-label="Advert Corner">
  <div class="sp-head">
    <h2 class="kicker"><span aria-hidden="true">📣</span> Advert Corner</h2>
    <small>PAID ADVERTS</small>
    <small>Businesses and services from our community</small>
  </div>
  ${
    banner
      ? leading(
          banner,
          'sp-banner',
          html`${logo(banner)}<span class="sp-words">${words(banner, 'Sponsored')}</span>`,
        )
      : html`<button class="sp-banner" type="button" data-action="advertise">
          <span class="sp-logo" aria-hidden="true">+</span
          ><span class="sp-words"
            ><span class="kicker">Advertise here</span><b>Your business could be here</b
            ><span>Reach young people from Arkelo. Tap to see how.</span></span
          >
        </button>`
  }
  <div class="sp-head">
    <small>Let our community discover your business.</small>
    <button class="btn plain small" type="button" data-action="advertise">Advertise your business →</button>
  </div>
</section>`

export const supporterList = (supporters: Sponsor[]) =>
  supporters.length
    ? html`<section id="sponsorSide" class="sp-supporters desktop-supporters" aria-label="Supported by">
        <h3>Supported by</h3>
        ${supporters.map((one) => leading(one, 'sp-supporter', html`${logo(one)}<b>${one.name}</b>`, one.tagline || nothing))}
      </section>`
    : undefined
