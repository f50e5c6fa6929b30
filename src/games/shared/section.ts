import { draw } from '../../ui/draw'
import { bringUp } from '../../ui/motion'

/**
 * Draws a game and keeps whoever plays by keyboard at the board: what was pressed may be gone or resting
 * afterwards, so the focus goes on to the first element of `next`, and back to the pressed one once it can be used.
 * A text that the focus may rest on in between has `tabindex="-1"`.
 */
export function keyboardPlace(place: HTMLElement, next: string) {
  let lastUsed: Element | null = null
  return (template: unknown) => {
    const now = document.activeElement
    if (place.contains(now)) {
      if (!now!.matches('[tabindex="-1"]:not(button)')) lastUsed = now
    } else if (now !== document.body) lastUsed = null
    draw(place, template)

    if (!lastUsed || place.hidden || document.querySelector('dialog[open]')) return
    const usable = lastUsed.isConnected && !lastUsed.matches(':disabled')
    const goal = usable ? lastUsed : place.querySelector(next)
    if (goal instanceof HTMLElement && goal !== document.activeElement) goal.focus({ preventScroll: true })
  }
}

/**
 * What is in play comes into view: the element that the game marks with `data-in-play`, else the game's beginning.
 * Of a table higher than the screen its end shows, where one's own cards lie.
 */
export function bringUpGame(place: HTMLElement | null | undefined) {
  const table = place?.querySelector<HTMLElement>('[data-in-play]')
  const { scrollPaddingTop } = getComputedStyle(document.documentElement)
  const isTooHigh = table && table.offsetHeight > innerHeight - Number.parseFloat(scrollPaddingTop)
  bringUp(table ?? place, isTooHigh ? 'end' : 'start')
}

/** Hears when the hub shows a game or puts it away. */
export const onShown = (place: HTMLElement, heard: (shown: boolean) => void) =>
  new MutationObserver(() => heard(!place.hidden)).observe(place, {
    attributes: true,
    attributeFilter: ['hidden'],
  })
