// Bars that stay at the lower edge of the screen while the member goes on with whatever they do: a call, the music. The
// page ends above them, and each stands on the one before.

let bars: HTMLElement[] = []
let held = 0

export const isHeldBelow = (element: HTMLElement) => bars.includes(element)

/** Called with a bar after each drawing of it, and again when it has left the page or the edge. */
export function holdBelow(bar?: HTMLElement): void {
  if (bar && !bars.includes(bar)) bars.push(bar)
  bars = bars.filter((one) => getComputedStyle(one).position === 'fixed')
  let height = 0
  for (const one of bars) {
    one.style.bottom = `${height}px`
    height += one.offsetHeight
  }
  if (height === held) return
  held = height
  document.documentElement.style.setProperty('--held-below', `${height}px`)
  dispatchEvent(new Event('resize'))
}
