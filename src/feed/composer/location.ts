import { html } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { draftOf, keepDraft } from '../../core/forms/drafts'
import { byId } from '../../ui/draw'
import { expose } from '../../ui/expose'
import { icon } from '../../ui/icon'
import { type Place, type Point, placeLines, pointText } from './rules'

const STATES =
  'Abia,Adamawa,Akwa Ibom,Anambra,Bauchi,Bayelsa,Benue,Borno,Cross River,Delta,Ebonyi,Edo,Ekiti,Enugu,FCT Abuja,Gombe,Imo,Jigawa,Kaduna,Kano,Katsina,Kebbi,Kogi,Kwara,Lagos,Nasarawa,Niger,Ogun,Ondo,Osun,Oyo,Plateau,Rivers,Sokoto,Taraba,Yobe,Zamfara'.split(
    ',',
  )

const NOWHERE: Place = { street: '', area: '', town: '', state: '', point: null }
const place = () => draftOf<Place>('place of the post') ?? NOWHERE
const change = (change: Partial<Place>) => keepDraft('place of the post', { ...place(), ...change })

/** How the device's answer stands. What it answered is part of the place. */
let status = ''
/** Grows with every request and whenever the panel is emptied, so that a late answer of the device is dropped. */
let ticket = 0

/** Where the post happened, as lines for the end of its text. Fails with a sentence when the place has no state. */
export const locationText = () => placeLines(place())

export const hasLocation = () => place() !== NOWHERE

export function clearLocation(): void {
  ticket++
  status = ''
  keepDraft('place of the post', null)
  redraw()
  // The template folds only a panel in which something stood.
  const panel = byId<HTMLDetailsElement>('postLocation')
  if (panel) panel.open = false
}
let redraw = () => {}

/** Leads to what a place lacks. */
export function showState(): void {
  byId<HTMLDetailsElement>('postLocation')!.open = true
  byId('postLocationState')!.focus()
}

function findMe(): void {
  const say = (text: string) => {
    status = text
    redraw()
  }
  if (!navigator.geolocation) {
    say('Location is unavailable. Enter your street or town instead.')
    return
  }

  const mine = ++ticket
  say('Waiting for your location permission…')
  navigator.geolocation.getCurrentPosition(
    ({ coords }) => {
      if (mine !== ticket) return
      const { latitude, longitude, accuracy } = coords
      change({ point: { latitude, longitude, accuracy } })
      say('')
    },
    () => {
      if (mine === ticket) say('Location was not shared. You can enter your street and town instead.')
    },
    { enableHighAccuracy: true, timeout: 15_000, maximumAge: 0 },
  )
}

/** Nobody gives away where they are without reading it, also when the draft comes back after a reload. */
const selected = (point: Point) =>
  `Map pin selected (${pointText(point, 5, ', ')}). Approximate accuracy: ${Math.round(point.accuracy)} metres. ` +
  'Add your street and state above, or remove the pin.'

/** The folded panel in the composer, which `redraw` draws again. */
export const locationPanel = (drawAgain: () => void) => {
  redraw = drawAgain
  const now = place()
  return html`
  <details id="postLocation" class="cp-place" ?open=${hasLocation()}>
    <summary class="btn">${icon('place')}Add location (optional)</summary>
    <div class="stack">
      <small>This location will be visible with your post. Use a public place if you prefer to keep your home address private.</small>
      <div class="pair">
        <div class="field">
          <label for="postLocationState">State</label>
          <select
            id="postLocationState"
            @input=${(event: Event) => change({ state: (event.target as HTMLSelectElement).value })}
          >
            <option value="">Choose state</option>
            ${STATES.map((name) => html`<option .selected=${live(name === now.state)}>${name}</option>`)}
          </select>
        </div>
        ${words('town', 'postLocationTown', 'Town / city', 'e.g. Arkelo', 80)}
        ${words('area', 'postLocationArea', 'Area / community', 'e.g. Soriba', 80)}
        ${words('street', 'postLocationStreet', 'Street / public place', 'Street, market or landmark', 120)}
      </div>
      <div class="row-of">
        <button id="postLocationCurrent" class="btn small" type="button" @click=${findMe}>Use current location</button>
        <button id="postLocationClear" class="btn plain small" type="button" @click=${clearLocation}>Remove location</button>
      </div>
      <p id="postLocationStatus" class="status" role="status">${[status, now.point && selected(now.point)].filter(Boolean).join(' ')}</p>
    </div>
  </details>`
}

const words = (
  part: 'town' | 'area' | 'street',
  id: string,
  label: string,
  example: string,
  most: number,
) => html`
  <div class="field">
    <label for=${id}>${label}</label>
    <input
      id=${id}
      maxlength=${most}
      placeholder=${example}
      autocomplete="off"
      .value=${live(place()[part])}
      @input=${(event: Event) => change({ [part]: (event.target as HTMLInputElement).value })}
    />
  </div>`

declare global {
  interface MediaEditor {
    locationText?(): string
    clearLocation?(): void
  }
}
expose('TavroMediaEditor', { locationText, clearLocation })
