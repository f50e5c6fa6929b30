const STOPS =
  'a[href], button, input, select, textarea, summary, iframe, audio[controls], video[controls], [tabindex], [contenteditable]'

/** Behind the last control that the Tab key reaches comes the first again, and the other way round. */
export function tabRound(event: KeyboardEvent, layer: ParentNode = document): void {
  if (event.key !== 'Tab' || event.defaultPrevented) return
  const stops = [...layer.querySelectorAll<HTMLElement>(STOPS)].filter(isReachable)
  const [end, start] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]]
  if (document.activeElement !== end) return
  event.preventDefault()
  start?.focus()
}

const isReachable = (stop: HTMLElement) =>
  stop.tabIndex >= 0 &&
  !stop.matches(':disabled') &&
  !stop.closest('[inert]') &&
  stop.getClientRects().length > 0 &&
  getComputedStyle(stop).visibility === 'visible'
