import { html, nothing } from 'lit-html'
import { config } from '../core/backend/config'

/**
 * A Daily Update may end with where it happened: a line that begins with the pin, and under it, when the author chose
 * a point on the map, a link whose address ends with the coordinates.
 */
const PLACE_AT_END = /(?:^|\n)📍 ([^\n]*)(?:\n(https:\/\/\S+))?\s*$/u
const POINT_AT_END = /=(-?\d+(?:\.\d+)?)(?:,|%2C)(-?\d+(?:\.\d+)?)$/i

/** The address of the map for a place in words, or for a point as `latitude,longitude`. */
export const mapLink = (place: string) =>
  (config().mapUrl || 'https://www.openstreetmap.org/search?query={place}').replace(
    '{place}',
    encodeURIComponent(place).replaceAll('%2C', ','),
  )

/** A post's text without the place at its end, the place in words, and what the map is asked for. */
export function splitPlace(text: string): { body: string; place?: string; point?: string } {
  const found = PLACE_AT_END.exec(text)
  const place = found?.[1]?.trim()
  if (!found || !place) return { body: text }
  const point = found[2] ? POINT_AT_END.exec(found[2]) : null
  if (found[2] && !point) return { body: text }
  return {
    body: text.slice(0, found.index).trim(),
    place,
    point: point ? `${point[1]},${point[2]}` : undefined,
  }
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
    html: html`<p><a class="place" href=${mapLink(point ?? place)} target="_blank" rel="noopener noreferrer" aria-label="View location: ${place} · View map ↗"
        >📍 ${place} · View map ↗</a
      ></p>`,
  }
}
