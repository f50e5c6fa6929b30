import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { isMine } from '../../core/people/people'
import { isMeKnown, profileComplete, requireProfile } from '../../core/people/rights'
import { closeGaps, count } from '../../lib/text'
import { draw } from '../../ui/draw'
import { choice, field, named } from '../../ui/field'
import { icon } from '../../ui/icon'
import { closePanel, panelArea } from './panel'
import { directory, forgetAddress, load } from './record'
import { type Artisan, experienceOf, KINDS_OF_WORK, standingOf, workOf } from './rules'

export function drawDirectory(section: HTMLElement): void {
  const { mine, admin, review, status, busy, rows, total, loading } = directory
  const isMember = profileComplete() || !isMeKnown()
  draw(
    section,
    html`<div class="stack">
      <div class="view-head slim-head">
        <button class="btn plain back" type="button" data-action="back" ?disabled=${busy}>← Back</button>
        <p class="kicker row-of art-kicker">${icon('artisans')} WORKERS FROM OUR COMMUNITY</p>
        <h1>Find a Local Artisan</h1>
        <p>Need someone to do a job? Find a worker near you in Arkelo.</p>
        <div>${button('edit', mine ? 'Edit my work listing' : 'List my work')}</div>
      </div>
      <ol class="art-steps">
        <li><b>1</b> Choose the work</li>
        <li><b>2</b> Enter an address</li>
        <li><b>3</b> Contact the worker</li>
      </ol>
      ${panelArea()}${searchForm()}
      <div class="row-of">
        <h2>${heading(isMember)}</h2>
        ${button('clear', 'Clear search', 'plain')}
        ${
          admin
            ? html`<button class="btn small" type="button" data-art="review" aria-pressed=${review} ?disabled=${busy}>
                ${review ? 'Show member listings' : 'Admin: review listings'}
              </button>`
            : nothing
        }
      </div>
      <p id="artisanStatus" class="status" role="status">${status}</p>
      ${ownNote()}
      <div class="art-list">${isMember ? results() : invitation}</div>
      ${
        isMember && rows.length < total
          ? html`<button class="btn" type="button" data-art="more" ?disabled=${busy || loading}>Show more workers</button>`
          : nothing
      }
      <div class="notice">
        <p>
          <b>Talk and agree before work starts.</b> Ask about the price, timing and experience. These listings are added by
          members; Tavro has not checked their qualifications or work. Members choose which work phone number and address to
          share. You can also use private chat. Report a listing if something is wrong.
        </p>
      </div>
    </div>`,
  )
}

const button = (action: string, label: string, kind = '') =>
  html`<button class="btn ${kind}" type="button" data-art=${action} ?disabled=${directory.busy}>${label}</button>`

function heading(isMember: boolean) {
  const { loaded, total, review } = directory
  if (!isMember) return 'Find workers in Arkelo'
  if (!loaded) return 'Local workers'
  return `${count(total, 'worker')}${review ? ' · admin view' : ''}`
}

const type = ({ target }: Event) => {
  const { name, value } = target as HTMLInputElement
  directory.typed = { ...directory.typed, [name]: value }
}

function search(event: Event): void {
  event.preventDefault()
  const { q, trade, area } = directory.typed
  directory.search = { q: q.trim(), trade, area }
  closePanel()
  if (requireProfile()) void load()
}

const searchForm = () => {
  const { q, trade, area } = directory.typed
  return html`<form id="artisanSearch" @input=${type} @submit=${search}>
    ${choice({
      name: 'trade',
      id: 'art-find-trade',
      label: 'Type of work',
      value: trade,
      options: [['', 'All types of work'], ...named(KINDS_OF_WORK)],
    })}
    ${field({
      name: 'area',
      id: 'art-find-area',
      type: 'search',
      label: 'Address',
      value: area,
      most: 160,
      placeholder: 'Street, landmark or neighbourhood',
    })}
    ${field({
      name: 'q',
      id: 'art-find-q',
      type: 'search',
      label: 'Search by name or work',
      value: q,
      most: 80,
      placeholder: 'For example: tailoring or IT',
    })}
    <button class="btn primary" type="submit" ?disabled=${directory.busy}>Find workers</button>
  </form>`
}

function ownNote() {
  const { mine } = directory
  if (mine?.blocked) {
    return html`<p class="notice err">
      Your listing is hidden by an admin. ${mine.moderation_note || 'Please contact a site admin if you need help.'}
    </p>`
  }
  if (!mine || mine.enabled) return nothing
  return html`<p class="notice">
    <span>
      Your listing is hidden.
      ${button('edit', 'Edit and publish it again', 'plain')} when you are ready.
    </span>
  </p>`
}

const invitation = html`<div class="empty small">
  <p><b>Sign in to find a worker</b></p>
  <p>Members can see work listings and send private chat requests.</p>
  <button class="btn primary" type="button" data-art="signin">Sign in</button>
</div>`

function results() {
  const { rows, loaded, failed, search } = directory
  if (rows.length) return repeat(rows, ({ user_id }) => user_id, card)
  if (failed) {
    return html`<div class="fail"><span>We could not load the directory.</span>${button('retry', 'Try again')}</div>`
  }
  if (!loaded) return html`<p class="loading">Loading workers…</p>`
  return search.q || search.trade || search.area
    ? html`<div class="empty small">
        <p><b>No workers match this search yet</b></p>
        <p>Try another type of work or address, or clear the search.</p>
        ${button('clear', 'See all workers')}
      </div>`
    : html`<div class="empty small">
        <p><b>No artisans listed yet</b></p>
        <p>Do you work as an artisan in Arkelo? Add your work so members can find you.</p>
        ${button('edit', 'List my work')}
      </div>`
}

const card = (artisan: Artisan) => {
  const { user_id, business_name, display_name, address, area, phone, description, availability } = artisan
  const own = isMine(user_id)
  return html`<article class="card stack art-card" data-artisan=${user_id}>
    ${photo(artisan)}
    <p><span class="tag">${workOf(artisan)}</span></p>
    <div>
      <h3>${business_name}</h3>
      <p class="soft">${display_name}${own ? ' · You' : ''}</p>
    </div>
    ${fact('Address', address || area || 'Not added')}${fact('Experience', experienceOf(artisan))}
    ${fact('Phone', phone && html`<a href="tel:${phone.replace(/[^\d+]/g, '')}">${phone}</a>`)}
    <p class="as-written">${closeGaps(description)}</p>
    ${fact('Available', availability)}
    ${buttons(artisan, own)}
  </article>`
}

const fact = (name: string, what: unknown) =>
  what ? html`<p><span class="art-name">${name}:</span> ${what}</p>` : nothing

const photo = ({ photo_path, business_name }: Artisan) => {
  const address = directory.photos.get(photo_path)
  return html`<div class="art-photo">
    ${icon('artisans')}<small>Work photo not added</small>
    ${
      address
        ? html`<img
            src=${address}
            alt="Work photo shared by ${business_name}"
            loading="lazy"
            @error=${() => forgetAddress(photo_path)}
          />`
        : nothing
    }
  </div>`
}

function buttons(artisan: Artisan, own: boolean) {
  const { user_id: id, blocked, enabled } = artisan
  const { busy, review } = directory
  return html`<div class="row-of art-acts">
      ${
        own
          ? html`${button('edit', 'Edit my listing')}${!blocked && enabled ? button('hide', 'Hide my listing') : nothing}`
          : html`<button class="btn primary" type="button" data-art-contact=${id} ?disabled=${busy}>Contact artisan</button>
              <button class="btn plain small art-report" type="button" data-art-report=${id} ?disabled=${busy}>Report listing</button>`
      }
    </div>
    ${
      review
        ? html`<div class="mod">
            <span>${standingOf(artisan)}</span>
            <button class="btn small" type="button" data-art-admin=${id} data-blocked=${blocked} ?disabled=${busy}>
              ${blocked ? 'Restore listing' : 'Hide as admin'}
            </button>
            <button class="btn small" type="button" data-art-reports=${id} ?disabled=${busy}>Read reports</button>
          </div>`
        : nothing
    }`
}
