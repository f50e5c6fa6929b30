import { byId } from '../../ui/draw'
import { fullScreen } from '../../ui/full-screen'
import { redraw } from './visit'

/** Brings the picture to the top of the page: it goes on, or another panel has opened below it. */
export function reveal(): void {
  requestAnimationFrame(() => byId('lkSlot')?.scrollIntoView({ block: 'start' }))
}

/** The picture and its controls cover the whole page. */
let covering: HTMLElement | null = null
export const isFullScreen = () => covering !== null

/** The picture may have left the page, or another one has taken its place. */
export function syncFull(): void {
  const picture = byId('lkSlot')
  if (covering && covering !== picture) setFull(picture !== null)
}

export function setFull(on: boolean): void {
  // A class that ends takes its picture off the page, which must be free again.
  if (covering) fullScreen(covering, false)
  covering = on ? byId('lkSlot') : null
  if (covering) fullScreen(covering, true)
  redraw()
}
