import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { isMine } from '../../core/people/people'
import { state } from '../../core/state'
import { naira } from '../../lib/money'
import { closeGaps, count } from '../../lib/text'
import { attributes } from '../../ui/attributes'
import { byId, draw } from '../../ui/draw'
import { optionsOf } from '../../ui/field'
import { watchListEnd } from '../../ui/list-end'
import { prefersStill } from '../../ui/motion'
import { outcome } from '../../ui/outcome'
import { unfolds } from '../../ui/unfold'
import { way } from '../../ui/way'
import { clock } from './clock'
import { festivalGuide } from './festivals'
import { eventForm } from './form'
import { calendar, readOnInPast, showList } from './record'
import {
  FROM,
  isOn,
  isPast,
  KINDS,
  kindOf,
  LISTS,
  listed,
  ownTime,
  type TownEvent,
  tileOf,
  timeText,
} from './rules'
import './calendar.css'
import '../community.css'

export function drawCalendar(section: HTMLElement): void {
  const sought = calendar.isSought && calendar.events.find(({ id }) => id === calendar.linked)
  if (sought) calendar.list = isPast(sought) ? 'past' : 'upcoming'
  draw(
    section,
    html`<div class="view-head">
        <div class="row-of">
          <button class="btn plain back" type="button" data-action="home">← Home</button>
          ${
            calendar.page === 'start'
              ? nothing
              : html`<button class="btn plain back" type="button" data-cal-page="start">← Back to choices</button>`
          }
        </div>
        <h1>Festivals & events</h1>
        <p>Find out what is happening in Arkelo.</p>
      </div>
      ${outcome(calendar.status || calendar.error, !calendar.status, 'calStatus')}
      ${PAGES[calendar.page]()}`,
  )
  const card = sought && byId(`event-${sought.id}`)
  if (!card) return
  calendar.isSought = false
  card.scrollIntoView({ block: 'center', behavior: prefersStill() ? 'auto' : 'smooth' })
}

const PAGES = { start, events, heritage: () => festivalGuide, suggest }

function start() {
  const [sign, name, line] = state.isModerator
    ? (['edit', 'Add or review events', 'Manage dates and check suggestions.'] as const)
    : (['plus', 'Suggest an event', 'Tell us about an event for the community.'] as const)
  return html`<section class="cloth edge cal-start">
    <div class="plate on-sky stack">
      <h2 tabindex="-1">What would you like to see?</h2>
      <div class="ways">
        <button class="way" type="button" data-cal-page="events"
          >${way('calendar', 'Upcoming events', 'See dates and places.')}</button
        >
        <button class="way" type="button" data-cal-page="heritage"
          >${way('heritage', 'Our festivals', 'Learn about Arkelo’s celebrations.')}</button
        >
        <button class="way" type="button" data-cal-new>${way(sign, name, line)}</button>
      </div>
    </div>
  </section>`
}

function events() {
  const { list, error, loadedAt, pastSince } = calendar
  const found = listed(calendar.events, list, pastSince ?? 0)
  const isUnread = list === 'past' ? pastSince === null : !loadedAt && !found.length
  const none = list === 'past' ? 'No past events yet.' : 'No upcoming events in this list yet.'
  return html`<section class="stack">
    <div class="cal-tools">
      <h2 tabindex="-1">${list === 'past' ? 'Past events' : 'Upcoming events'}</h2>
      <label class="label" for="calShow">Show</label>
      <select id="calShow" @change=${choose}>${optionsOf(LISTS, list)}</select>
      <button class="btn plain" type="button" data-cal-refresh>Refresh</button>
    </div>
    ${
      found.length && !isUnread
        ? cards(found)
        : html`<p class="empty small">${isUnread ? error || 'Loading events…' : none}</p>`
    }
    ${list === 'past' && pastSince ? html`<p class="loading" ${ref(watchEnd)}>Loading more…</p>` : nothing}
    ${isUnread && !error ? nothing : aboutTimes}
  </section>`
}

const watchEnd = watchListEnd(readOnInPast)

const aboutTimes = html`<p class="soft">
  Event times are in Arkelo time. Your local time is shown when different. Attendance totals are public; names stay private.
</p>`

const choose = ({ target }: Event) => showList((target as HTMLSelectElement).value)

function suggest() {
  const pending = calendar.events.filter(({ isPublished }) => !isPublished)
  return html`<section class="stack">
    ${
      calendar.form
        ? eventForm(calendar.form.isNew)
        : html`<button class="btn primary" type="button" data-cal-new>Suggest an event</button>`
    }
    ${
      pending.length
        ? html`<details class="cal-waiting" ?open=${state.isModerator}>
            <summary>${state.isModerator ? 'Suggestions to review' : 'Your suggestions'} · ${pending.length}</summary>
            ${cards(pending)}
          </details>`
        : nothing
    }
  </section>`
}

const cards = (list: TownEvent[]) =>
  html`<div class="cal-list">${repeat(
    list,
    ({ id }) => id,
    (event) => card(event),
  )}</div>`

// ---- One event

function card(event: TownEvent) {
  const { id, title, place, details, isPublished } = event
  const kind = kindOf(event)
  const { name, icon } = KINDS[kind]!
  const { month, day, weekday } = tileOf(event.startsAt)
  const over = isPast(event)
  const own = ownTime(event)
  return html`<article
    id="event-${id}"
    class="card cal-event ${over ? 'past' : ''} ${calendar.linked === id ? 'sought' : ''}"
  >
    <div class="cal-tile ${kind}"><small>${month}</small><b>${day}</b><small>${weekday}</small></div>
    <div class="cal-what">
      <p class="cal-tags">
        <span class="kicker"><span aria-hidden="true">${icon}</span> ${name}</span>
        ${isPublished ? nothing : html`<span class="tag wait">Waiting for a moderator</span>`}
        ${isOn(event) ? html`<span class="tag good">Happening now</span>` : nothing}
      </p>
      <h3>${title}</h3>
      <p>${timeText(event)}</p>
      ${own ? html`<p class="soft">${own}</p>` : nothing} ${place ? html`<p>📍 ${place}</p>` : nothing}
    </div>
    <details .open=${live(calendar.expanded.has(id))}>
      <summary @click=${unfolds((isOpen) => remember(id, isOpen))}>View event details</summary>
      <div class="stack">
        ${details ? html`<p class="cal-details">${closeGaps(details)}</p>` : nothing}
        ${isPublished && !over ? html`<p class="cal-left"><span class="soft">Time left</span> ${clock(event)}</p>` : nothing}
        ${isPublished ? attendance(id, over) : nothing}
        ${
          isPublished && !over
            ? html`${reply(event)}
                <div class="cal-buttons">
                  <button class="btn" type="button" data-cal-ics=${id}>Add to my calendar</button>
                  <button class="btn" type="button" data-cal-share=${id}>Share</button>
                </div>`
            : nothing
        }
        ${tools(event)} ${calendar.deleting === id ? confirmation(event) : nothing}
      </div>
    </details>
  </article>`
}

function remember(id: string, isOpen: boolean): void {
  if (isOpen) calendar.expanded.add(id)
  else calendar.expanded.delete(id)
}

function attendance(id: string, over: boolean) {
  const { coming = 0, abroad = 0, nigeria = 0 } = calendar.totals.get(id) ?? {}
  if (!coming) return over ? nothing : html`<p>Be the first to say you’re coming</p>`
  return html`<p>
    <b>${coming}</b> coming${abroad ? html` · <b>${abroad}</b> from abroad` : nothing}${
      nigeria ? html` · <b>${nigeria}</b> from elsewhere in Nigeria` : nothing
    }
  </p>`
}

function reply({ id, price }: TownEvent) {
  const mine = calendar.mine.get(id)
  if (calendar.replying === id) {
    return html`<div class="well stack" role="group" aria-label="Where are you coming from?">
      <b>Where are you coming from?</b>
      ${FROM.map(
        ([from, label]) => html`<button
          class="btn"
          type="button"
          data-cal-go=${id}
          data-from=${from}
          aria-pressed=${mine === from}
          ?disabled=${calendar.busy}
        >
          ${label}
        </button>`,
      )}
      ${
        mine
          ? html`<button class="btn" type="button" data-cal-not=${id} ?disabled=${calendar.busy}>I’m not coming</button>`
          : html`<button class="btn plain" type="button" data-cal-close=${id}>Cancel</button>`
      }
    </div>`
  }
  if (mine) {
    const from = FROM.find(([value]) => value === mine)?.[1].replace('From', 'from')
    return html`<button class="btn" type="button" data-cal-rsvp=${id}>✓ I’m coming · ${from}</button>`
  }
  return price && !calendar.tickets.has(id)
    ? html`<button class="btn primary" type="button" data-cal-buy=${id}>🎟️ Buy ticket · ${naira(price / 100)}</button>`
    : html`<button class="btn primary" type="button" data-cal-rsvp=${id}>I’m coming</button>`
}

function tools({ id, isPublished, createdBy }: TownEvent) {
  const tool = (name: string, label: string) =>
    html`<button class="btn small" type="button" ?disabled=${calendar.busy} ${attributes({ [name]: id })}>${label}</button>`
  if (state.isModerator) {
    return html`<div class="mod">
      ${tool('data-cal-edit', 'Edit')} ${isPublished ? nothing : tool('data-cal-publish', 'Publish')} ${tool('data-cal-del', 'Delete')}
    </div>`
  }
  return !isPublished && isMine(createdBy) ? html`<div>${tool('data-cal-del', 'Withdraw')}</div>` : nothing
}

const confirmation = ({
  id,
  price,
}: TownEvent) => html`<div class="well stack" role="group" aria-label="Are you sure?">
  <p>
    ${
      state.isModerator
        ? 'Delete this event for everyone? Everyone’s “I’m coming” goes with it. This can’t be undone.'
        : 'Withdraw your suggestion?'
    }
  </p>
  ${state.isModerator && price ? html`<p role="status">${soldText(calendar.sold)}</p>` : nothing}
  <div class="actions">
    <button class="btn" type="button" data-cal-close=${id}>Keep it</button>
    <button class="btn danger" type="button" data-cal-del-yes=${id} ?disabled=${calendar.busy}>
      ${state.isModerator ? 'Delete' : 'Withdraw'}
    </button>
  </div>
</div>`

function soldText(sold: typeof calendar.sold): string {
  if (sold === undefined) return 'Counting the tickets that are sold…'
  if (sold === null) return 'The tickets that are sold could not be counted. Check your connection.'
  return `${count(sold, 'ticket')} sold.${sold ? ' Each payer hears that the money comes back.' : ''}`
}
