import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { dropPhotos } from '../../core/backend/files'
import { count, figure } from '../../lib/text'
import { fmtDay, localToday } from '../../lib/time'
import { draw } from '../../ui/draw'
import { during } from '../../ui/during'
import { toast } from '../../ui/toast'
import { ask, book, loadBook, reload } from './book'
import { type Book, deleteSponsor, pauseSponsor } from './data'
import { enquiryList } from './enquiries'
import { sponsorForm } from './form'
import { type Sponsor, standing } from './rules'
import { logo } from './view'

/** The moderators' page. */
export function drawSponsors(section: HTMLElement): void {
  const { read, failed } = book
  draw(
    section,
    html`<div class="stack">
      <div class="view-head slim-head">
        <button class="btn plain back" type="button" data-action="back">← All posts</button>
        <h1>Sponsors</h1>
        <p class="soft">
          Paid spots everyone sees, always labelled “Sponsored”. Each spot switches on and off by its dates. Only
          moderators see this page and the click counts.
        </p>
        ${read ? html`<div><button class="btn small" type="button" data-action="sponsor-new">Add sponsor</button></div>` : nothing}
      </div>
      ${
        failed
          ? html`<div class="fail" role="alert">
              <span>The sponsors could not be loaded. Check your connection and try again.</span>
              <button class="btn" type="button" data-again @click=${loadBook}>Try again</button>
            </div>`
          : nothing
      }
      ${read ? contents(read) : failed ? nothing : html`<p class="card loading">Loading sponsors…</p>`}
    </div>`,
  )
}

function contents({ sponsors, clicks, enquiries }: Book) {
  const today = localToday()
  const running = sponsors.filter((one) => standing(one, today) === 'live').length
  return html`${sponsorForm()}${enquiryList(enquiries)}
    <b id="sponsorsCount">${count(sponsors.length, 'sponsor')} · ${figure(running)} running now</b>
    ${
      sponsors.length
        ? html`<table id="sponsorsTable" class="table tools sp-table">
            <thead>
              <tr><th>Sponsor</th><th>Placement</th><th>Dates</th><th>Status</th><th>Clicks</th><th></th></tr>
            </thead>
            <tbody>${repeat(
              sponsors,
              ({ id }) => id,
              (one) => row(one, today, clicks.get(one.id) ?? 0),
            )}</tbody>
          </table>`
        : html`<div class="card empty">
            <h3>No sponsors yet</h3>
            <p>Add a local business or partner to show their banner or logo on the forum.</p>
          </div>`
    }`
}

const STANDINGS = {
  live: ['Live', 'good'],
  scheduled: ['Scheduled', 'wait'],
  ended: ['Ended', ''],
  paused: ['Paused', 'stop'],
} as const

const dated = (day: string) => fmtDay(day, { day: 'numeric', month: 'short', year: 'numeric' })

function row(sponsor: Sponsor, today: string, clicks: number) {
  const { id, name, tagline, placement, starts_on, ends_on, paused } = sponsor
  const [words, look] = STANDINGS[standing(sponsor, today)]
  const button = (action: string, label: string, more = '') =>
    html`<button class="btn small ${more}" type="button" data-action=${action} data-id=${id}>${label}</button>`
  return html`<tr>
    <td>
      <div class="who sp-who">
        ${logo(sponsor)}
        <div class="who-line"><b>${name}</b></div>
        <div class="who-when">${tagline}</div>
      </div>
    </td>
    <td data-label="Placement">${placement === 'banner' ? 'Banner' : 'Supported by'}</td>
    <td data-label="Dates">${dated(starts_on)} – ${dated(ends_on)}</td>
    <td data-label="Status"><span class="tag ${look}">${words}</span></td>
    <td data-label="Clicks">${figure(clicks)}</td>
    <td>
      <div class="row-of">
        ${
          book.asking === id
            ? html`${button('sponsor-keep', 'Keep')}${button('sponsor-delete', 'Delete', 'danger primary')}`
            : html`${button('sponsor-edit', 'Edit')}${button('sponsor-pause', paused ? 'Resume' : 'Pause')}
              ${button('sponsor-ask-delete', 'Delete', 'danger')}`
        }
      </div>
    </td>
  </tr>`
}

const stored = (id: string) => book.read?.sponsors.find((one) => one.id === id)

export async function pauseSpot(id: string, button: HTMLElement): Promise<void> {
  const sponsor = stored(id)
  if (!sponsor) return
  const { name, paused } = sponsor
  const isChanged = await during(button, pauseSponsor(id, !paused))
  await reload()
  // Where the answer got lost, what is read next tells whether it was done.
  if (!isChanged && stored(id)?.paused !== !paused) return toast('Could not change this sponsor. Try again.')
  toast(paused ? `${name} is showing again` : `${name} is paused`)
}

export async function deleteSpot(id: string, button: HTMLElement): Promise<void> {
  const sponsor = stored(id)
  if (!sponsor) return
  const isDeleted = await during(button, deleteSponsor(id))
  await reload()
  if (!isDeleted && stored(id)) return toast('Could not delete this sponsor. Try again.')
  if (sponsor.logo) void dropPhotos([sponsor.logo])
  ask(null)
  toast('Sponsor deleted')
}
