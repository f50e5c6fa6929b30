import { nothing, render } from 'lit-html'

/**
 * Draws a template into an element of the page's frame. Only what changed is touched, so typed text, focus,
 * scroll position and playing media stay. A container is drawn by one module alone. Without the element nothing happens.
 */
export function draw(place: string | HTMLElement | null, template: unknown): void {
  const element = typeof place === 'string' ? byId(place) : place
  if (element) render(template ?? nothing, element)
}

export const byId = <E extends HTMLElement = HTMLElement>(id: string) =>
  document.getElementById(id) as E | null

/** Shows or hides an element of the frame. Says whether it shows, so a renderer can stop early. */
export function show(place: string | HTMLElement | null, visible: boolean): boolean {
  const element = typeof place === 'string' ? byId(place) : place
  if (element && element.hidden === visible) element.hidden = !visible
  return visible
}
