import { ref } from 'lit-html/directives/ref.js'
import { keep, recall } from './storage'

/**
 * For what comes later than the things below it: it finds the room that it had last time on this screen, and nothing
 * moves under the finger. `<div ${keepsRoom('cards', 200)}><div>…</div></div>`; `first` is for somebody new.
 */
export function keepsRoom(name: string, first: number) {
  let known = rooms.get(name)
  if (!known) {
    let letGo: (() => void) | undefined
    known = (place) => {
      letGo?.()
      letGo = place && hold(place as HTMLElement, name, first)
    }
    rooms.set(name, known)
  }
  return ref(known)
}
const rooms = new Map<string, (place?: Element) => void>()

/** How long nothing comes on the slowest line before the first of it is here. */
const PATIENCE = 10_000

function hold(place: HTMLElement, name: string, first: number): () => void {
  const key = `tavro-room-${name}-${innerWidth}`
  const last = recall(key)
  const room = Number(last ?? first)
  // In a new town nothing may come at all. How long the page itself took tells a newcomer's line.
  const patience = last ? PATIENCE : Math.min(PATIENCE, Math.max(3000, 3 * performance.now()))
  place.style.minHeight = `${room}px`
  const content = place.firstElementChild as HTMLElement
  let waiting: ReturnType<typeof setTimeout> | undefined
  const allHere = () => {
    if (!place.offsetParent) return
    const { offsetHeight: height } = content
    keep(key, `${height}`)
    // Where next to nothing has come, as in a new town, it would stay a hole.
    if (height < room / 2) place.style.minHeight = ''
  }
  const watcher = new ResizeObserver(() => {
    if (content.offsetHeight > room) keep(key, `${content.offsetHeight}`)
    clearTimeout(waiting)
    // What comes late shows how slow the line is.
    waiting = setTimeout(allHere, content.offsetHeight ? Math.max(2000, performance.now()) : patience)
  })
  watcher.observe(content)
  return () => {
    watcher.disconnect()
    clearTimeout(waiting)
  }
}
