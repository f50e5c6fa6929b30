import { ref } from 'lit-html/directives/ref.js'
import { keep, recall } from './storage'

/**
 * For what comes later than the things below it: it finds the room that it had last time on this screen, and nothing
 * moves under the finger. `<div ${keepsRoom('cards', 200)}><div>…</div></div>`; `first` is for somebody new.
 */
export function keepsRoom(name: string, first: number) {
  const known = rooms.get(name) ?? ((place?: Element) => place && hold(place as HTMLElement, name, first))
  rooms.set(name, known)
  return ref(known)
}
const rooms = new Map<string, (place?: Element) => void>()

/** By then all has come, also on a slow line. */
const ALL_HERE = 10_000

function hold(place: HTMLElement, name: string, first: number): void {
  const key = `tavro-room-${name}-${innerWidth}`
  const last = recall(key)
  const room = Number(last ?? first)
  place.style.minHeight = `${room}px`
  const content = place.firstElementChild as HTMLElement
  let isAllHere = false
  const measure = () => {
    if (place.offsetParent && (isAllHere || content.offsetHeight > room)) keep(key, `${content.offsetHeight}`)
  }
  new ResizeObserver(measure).observe(content)
  setTimeout(() => {
    isAllHere = true
    measure()
    // Where next to nothing has come, as in a new town, it would stay a hole.
    if (content.offsetHeight < room / 2) place.style.minHeight = ''
  }, ALL_HERE)
}
