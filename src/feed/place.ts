import { html, nothing } from 'lit-html'
import { config } from '../core/backend/config'

/**
 * A Daily Update may end with where it happened: a line that begins with the pin, and under it, when the author chose
 * a point on the map, the link to it. That may lead to another map than today's, and older posts ask it by `/search`.
 */
const PLACE_AT_END = /(?:^|\n)📍 ([^\n]*)(?:\n(https:\/\/\S+))?\s*$/u
const MAP_LINK = /^[^?#]+\/(?:maps\?q|search\?query)=(-?\d+(?:\.\d+)?,-?\d+(?:\.\d+)?)$/

const map = () => config().mapUrl || 'https://www.google.com'
/** Leads to a point, given as `latitude,longitude`. */
export const pointLink = (point: string) => `${map()}/maps?q=${point}`
const searchLink = (place: string) => `${map()}/maps/search/?api=1&query=${encodeURIComponent(place)}`

/** A post's text without the place at its end, the place in words, and the point on the map. */
export function splitPlace(text: string): { body: string; place?: string; point?: string } {
  const found = PLACE_AT_END.exec(text)
  const place = found?.[1]?.trim()
  if (!found || !place) return { body: text }
  const [, point] = MAP_LINK.exec(found[2] ?? '') ?? []
  if (found[2] && !point) return { body: text }
  return { body: text.slice(0, found.index).trim(), place, point }
}

/**
 * The text of a post, and the line that leads to its place on the map. The link is made anew from the coordinates:
 * what a member typed never decides where it leads.
 */
export function postLocation(text: string) {
  const { body, place, point } = splitPlace(text)
  if (!place) return { body, html: nothing }
  return {
    body,
    // What is read out begins with what the link is for and holds all the words that are seen.
    html: html`<p><a class="place" href=${point ? pointLink(point) : searchLink(place)} target="_blank" rel="noopener noreferrer" aria-label="View location: ${place} · View map ↗"
        >📍 ${place} · View map ↗</a
      ></p>`,
  }
}
