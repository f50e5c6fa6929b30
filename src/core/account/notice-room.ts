import { byId } from '../../ui/draw'
import { keep, recall } from '../../ui/storage'

const KEY = 'tavro-room-notice'

/** Whoever was told something last time mostly is again, a moment after the page shows: nothing moves for it then. */
export function openNoticeRoom(): void {
  const bar = byId('notice')
  const room = recall(KEY)
  if (!bar || !room) return
  bar.hidden = false
  bar.style.minHeight = `${room}px`
}

export const keepNoticeRoom = (bar: HTMLElement) =>
  keep(KEY, bar.hidden ? null : `${bar.getBoundingClientRect().height}`)
