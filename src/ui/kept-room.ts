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

function hold(place: HTMLElement, name: string, first: number): () => void {
  const key = `tavro-room-${name}-${innerWidth}`
  const room = Number(recall(key) ?? first)
  place.style.minHeight = `${room}px`
  const content = place.firstElementChild as HTMLElement
  let kept = room
  const keepHeight = () => {
    kept = content.offsetHeight
    keep(key, `${kept}`)
  }
  const show = () => {
    const { offsetHeight: height } = content
    content.style.opacity = height ? '' : '0'
    // In a new town next to nothing may come. The room stays for this visit, since somebody reads below it. A large
    // gap shows a picture.
    place.classList.toggle('has-room', room - height > 200)
  }
  let showing: ReturnType<typeof setTimeout> | undefined
  let waiting: ReturnType<typeof setTimeout> | undefined
  const watcher = new ResizeObserver(() => {
    if (!place.offsetParent) {
      // While something covers the page, nobody sees the cards move.
      clearTimeout(showing)
      content.style.opacity = ''
      return
    }
    const { offsetHeight: height } = content
    if (height > kept) keepHeight()
    // How long the page itself took tells how slow the line is.
    const patience = Math.min(10_000, Math.max(2000, performance.now()))

    // Cards that come late come in any order, and the upper ones would push the others down: they show together.
    clearTimeout(showing)
    if (!height) content.style.opacity = '0'
    // At a first visit the room is a guess: no card more would find a place in the rest.
    if (height >= 0.9 * room) show()
    else showing = setTimeout(show, height ? patience / 2 : patience)

    clearTimeout(waiting)
    waiting = setTimeout(() => place.offsetParent && keepHeight(), height ? patience : 3 * patience)
  })
  watcher.observe(content)
  return () => {
    watcher.disconnect()
    clearTimeout(showing)
    clearTimeout(waiting)
  }
}
