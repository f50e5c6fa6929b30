import { keyed } from 'lit-html/directives/keyed.js'
import { draw } from '../ui/draw'

/**
 * Puts the page of a session into its body. Its picture and what is being typed go on through every redraw; another session
 * begins anew. `live` says that the room shows.
 */
export function renderSession(body: HTMLElement, page: unknown, id: string | null, live: boolean): void {
  body.dataset.liveSession = (live && id) || ''
  draw(body, keyed(id, page))
}
