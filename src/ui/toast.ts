import { byId } from './draw'

let hiding: ReturnType<typeof setTimeout> | undefined

/** One short line for the member, read out politely. A new one replaces the old and starts its time anew. */
export function toast(message: string, duration = 3200): void {
  const line = byId('toast')
  if (!line) return
  line.textContent = message
  line.hidden = false
  clearTimeout(hiding)
  hiding = setTimeout(() => {
    line.hidden = true
  }, duration)
}
