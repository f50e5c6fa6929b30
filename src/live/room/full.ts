import { byId } from '../../ui/draw'
import { fullScreen } from '../../ui/full-screen'
import { redraw } from './visit'

/** Brings the picture to the top of the page: it goes on, or another panel has opened below it. */
export function reveal(): void {
  requestAnimationFrame(() => byId('lkSlot')?.scrollIntoView({ block: 'start' }))
}

/** The picture and its controls cover the whole page. */
let isFull = false
export const isFullScreen = () => isFull

export function setFull(on: boolean): void {
  const room = byId('lkSlot')
  isFull = on && room !== null
  if (room) fullScreen(room, isFull)
  redraw()
}
