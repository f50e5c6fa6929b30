import { type Located, titleOf } from '../features/places'

/** Where the member is, and what had the focus when they set out for it; null once they have arrived. */
let here: Located | null = null
let before: Element | null = null

/**
 * Whoever comes to another place hears its heading, and the Tab key goes on from there; the page's title names the place.
 * The heading may take a while: who has moved on meanwhile, or was led to something in the place, is left alone.
 */
export function arriveAt(place: Located, section: HTMLElement): void {
  if (place !== here) {
    here = place
    before = document.activeElement ?? document.body
    nameTab(titleOf(place))
  }
  const heading = before && section.querySelector<HTMLElement>('h1')
  if (!heading) return
  const focused = document.activeElement
  const isWaiting = !focused || focused === before || focused.matches('body, .main, [hidden] *')
  before = null
  if (!titleOf(place)) nameTab(heading.textContent.trim())
  // A page that has just opened is read out from its start.
  if (isWaiting && navigator.userActivation?.hasBeenActive) readFrom(heading)
}

/** Past the header and the menu. */
export function toHeading(): void {
  const main = document.querySelector<HTMLElement>('.main')!
  readFrom([...main.querySelectorAll('h1')].find((heading) => heading.checkVisibility?.() ?? true) ?? main)
}

function readFrom(element: HTMLElement): void {
  element.tabIndex = -1
  element.focus({ preventScroll: true })
}

const site = document.title
function nameTab(title = ''): void {
  document.title = title ? `${title} · ${site}` : site
}
