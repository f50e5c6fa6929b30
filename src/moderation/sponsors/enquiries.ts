import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { closeGaps } from '../../lib/text'
import { fmtDay, ms } from '../../lib/time'
import { during } from '../../ui/during'
import { timeAgo } from '../../ui/time-ago'
import { toast } from '../../ui/toast'
import { ask, book, reload } from './book'
import { decide } from './data'
import { reviewEnquiry } from './form'
import { isService } from './offers'
import { type Enquiry, safeLink, waLink } from './rules'
import { logo } from './view'

const WEEKS: Record<number, string | undefined> = { 1: '1 week', 2: '2 weeks', 4: '1 month', 12: '3 months' }

/** What businesses have asked for and nobody has answered yet, oldest first. */
export const enquiryList = (enquiries: Enquiry[]) =>
  enquiries.length
    ? html`<section id="adRequests" class="stack">
        <h2>Business enquiries waiting (${enquiries.length})</h2>
        ${repeat(enquiries, ({ id }) => id, enquiryCard)}
      </section>`
    : nothing

function enquiryCard(enquiry: Enquiry) {
  const { id, business, placement, weeks, preferred_start, tagline, created_at } = enquiry
  const service = isService(enquiry)
  return html`<article class="card stack">
    <div class="who sp-who">
      ${logo({ name: business, logo: enquiry.logo })}
      <div class="who-line"><b>${business}</b></div>
      <div class="who-when">
        ${placement === 'banner' ? 'Banner' : '“Supported by” logo'} · ${WEEKS[weeks] ?? `${weeks} weeks`} · from
        ${fmtDay(preferred_start, { day: 'numeric', month: 'short' })} · ${timeAgo(ms(created_at))}
      </div>
    </div>
    ${tagline ? html`<p>“${tagline}”</p>` : nothing}${details(enquiry)}
    ${
      service
        ? html`<label class="tick">
            <input type="checkbox" data-business-complete-confirm=${id} /><span
              >I contacted the requester and recorded the agreed outcome. This only closes the enquiry.</span
            >
          </label>`
        : nothing
    }
    ${book.asking === id ? declining(id) : decision(id, service)}
  </article>`
}

function details({ contact_name, phone, email, link_url, notes }: Enquiry) {
  const chat = waLink(phone)
  const link = safeLink(link_url)
  const row = (name: string, value: unknown) => html`<dt>${name}</dt><dd>${value}</dd>`
  return html`<dl class="sp-details">
    ${row('Contact', contact_name)}
    ${row('WhatsApp', html`${phone}${chat ? html` · <a href=${chat} target="_blank" rel="noopener">Open WhatsApp</a>` : nothing}`)}
    ${email ? row('Email', email) : nothing}
    ${link ? row('Link', html`<a href=${link} target="_blank" rel="noopener nofollow">${link}</a>`) : nothing}
    ${notes ? row('Package & notes', packageAndNotes(notes)) : nothing}
  </dl>`
}

/** The package's name for programs stays theirs; people read the one beside it. */
function packageAndNotes(notes: string) {
  const [, name, rest = notes] = notes.match(/^(\[TavroBusiness:[^\]]*\] ?)(.*)$/s) ?? []
  return html`${name ? html`<span hidden>${name}</span>` : nothing}${closeGaps(rest)}`
}

const decision = (id: string, service: boolean) => html`<div class="actions">
  <button class="btn" type="button" data-action="sponsor-req-ask-decline" data-id=${id}>Decline</button>
  ${
    service
      ? html`<button class="btn primary" type="button" data-action="business-request-complete" data-id=${id}>
          Mark enquiry handled
        </button>`
      : html`<button class="btn primary" type="button" data-action="sponsor-req-approve" data-id=${id}>
          Review &amp; schedule
        </button>`
  }
</div>`

const declining = (id: string) => html`<div class="notice err">
  <span>Decline this request?</span>
  <div class="actions">
    <button class="btn" type="button" data-action="sponsor-req-keep">Keep</button>
    <button class="btn danger primary" type="button" data-action="sponsor-req-decline" data-id=${id}>Decline</button>
  </div>
</div>`

// ---- Decisions

/** By another moderator, or by this one and the answer got lost. */
const ANSWERED = 'This enquiry has been answered already.'

const waiting = (id: string) => book.read?.enquiries.find((one) => one.id === id)

export function approveEnquiry(id: string): void {
  const enquiry = waiting(id)
  if (!enquiry) return
  if (isService(enquiry))
    return toast('Contact this requester to agree the service. It cannot be published as a banner.')
  reviewEnquiry(enquiry)
}

export async function closeService(id: string, button: HTMLElement): Promise<void> {
  const enquiry = waiting(id)
  if (!enquiry || !isService(enquiry)) return
  const box = document.querySelector<HTMLInputElement>(`[data-business-complete-confirm="${id}"]`)
  if (!box?.checked) {
    box?.focus()
    return toast('Confirm you have contacted the requester and recorded the agreed outcome first.')
  }
  const isDone = await during(button, decide(id, 'approved'))
  await reload()
  if (!isDone) return toast(waiting(id) ? 'Could not update this enquiry. Try again.' : ANSWERED)
  toast('Enquiry marked handled. No advert was published.')
}

export async function declineEnquiry(id: string, button: HTMLElement): Promise<void> {
  const isDone = await during(button, decide(id, 'declined'))
  await reload()
  if (!isDone && waiting(id)) return toast('Could not decline this request. Try again.')
  ask(null)
  if (!isDone) return toast(ANSWERED)
  toast('Request declined')
}
