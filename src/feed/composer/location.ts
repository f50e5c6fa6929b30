import { html } from 'lit-html'
import { byId } from '../../ui/draw'
import { expose } from '../../ui/expose'
import { icon } from '../../ui/icon'
import { type Place, type Point, placeLines, pointText } from './rules'

const STATES =
  'Abia,Adamawa,Akwa Ibom,Anambra,Bauchi,Bayelsa,Benue,Borno,Cross River,Delta,Ebonyi,Edo,Ekiti,Enugu,FCT Abuja,Gombe,Imo,Jigawa,Kaduna,Kano,Katsina,Kebbi,Kogi,Kwara,Lagos,Nasarawa,Niger,Ogun,Ondo,Osun,Oyo,Plateau,Rivers,Sokoto,Taraba,Yobe,Zamfara'.split(
    ',',
  )

const FIELDS = {
  street: 'postLocationStreet',
  area: 'postLocationArea',
  town: 'postLocationTown',
  state: 'postLocationState',
}
const field = (id: string) => byId<HTMLInputElement | HTMLSelectElement>(id)

let point: Point | null = null
let status = ''
/** Grows with every request and whenever the panel is emptied, so that a late answer of the device is dropped. */
let ticket = 0

/** Where the post happened, as lines for the end of its text. Fails with a sentence when the place has no state. */
export function locationText(): string {
  const words = Object.entries(FIELDS).map(([name, id]) => [name, field(id)?.value ?? ''])
  return placeLines({ ...(Object.fromEntries(words) as Omit<Place, 'point'>), point })
}

export function clearLocation(): void {
  ticket++
  point = null
  status = ''
  for (const id of Object.values(FIELDS)) {
    const box = field(id)
    if (box) box.value = ''
  }
  const panel = byId<HTMLDetailsElement>('postLocation')
  if (panel) panel.open = false
}

function findMe(redraw: () => void): void {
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
      point = { latitude: coords.latitude, longitude: coords.longitude }
      say(
        `Map pin selected (${pointText(point, 5, ', ')}). Approximate accuracy: ${Math.round(coords.accuracy)} metres. ` +
          'Add your street and state above, or remove the pin.',
      )
    },
    () => {
      if (mine === ticket) say('Location was not shared. You can enter your street and town instead.')
    },
    { enableHighAccuracy: true, timeout: 15_000, maximumAge: 0 },
  )
}

/** The folded panel in the composer. Its fields keep what the member typed; no drawing touches them. */
export const locationPanel = (redraw: () => void) => html`
  <details id="postLocation" class="cp-place well">
    <summary>${icon('place')}Add location (optional)</summary>
    <div class="stack">
      <small>This location will be visible with your post. Use a public place if you prefer to keep your home address private.</small>
      <div class="pair">
        <div class="field">
          <label for="postLocationState">State</label>
          <select id="postLocationState">
            <option value="">Choose state</option>
            ${STATES.map((name) => html`<option>${name}</option>`)}
          </select>
        </div>
        ${words('postLocationTown', 'Town / city', 'e.g. Arkelo', 80)}
        ${words('postLocationArea', 'Area / community', 'e.g. Soriba', 80)}
        ${words('postLocationStreet', 'Street / public place', 'Street, market or landmark', 120)}
      </div>
      <div class="row-of">
        <button id="postLocationCurrent" class="btn small" type="button" @click=${() => findMe(redraw)}>Use current location</button>
        <button
          id="postLocationClear"
          class="btn plain small"
          type="button"
          @click=${() => {
            clearLocation()
            redraw()
          }}
        >
          Remove location
        </button>
      </div>
      <p id="postLocationStatus" class="status" role="status">${status}</p>
    </div>
  </details>`

const words = (id: string, label: string, example: string, most: number) => html`
  <div class="field">
    <label for=${id}>${label}</label>
    <input id=${id} maxlength=${most} placeholder=${example} autocomplete="off" />
  </div>`

declare global {
  interface MediaEditor {
    locationText?(): string
    clearLocation?(): void
  }
}
expose('TavroMediaEditor', Object.assign(window.TavroMediaEditor ?? {}, { locationText, clearLocation }))
