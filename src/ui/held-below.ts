import './held-below.css'

// Bars that stay at the lower edge of the screen while the member goes on with whatever they do: a call, the music. The
// page ends above them, and each stands on the one before.

let bars: HTMLElement[] = []
let held = 0
/** A phone that is turned, or larger letters, give a bar another height. */
let watcher: ResizeObserver | undefined

export const isHeldBelow = (element: HTMLElement) => bars.includes(element)

/** Called with a bar after each drawing of it, and again when it has left the page or the edge. */
export function holdBelow(bar?: HTMLElement): void {
  watcher ??= new ResizeObserver(() => holdBelow())
  if (bar && !bars.includes(bar)) {
    bars.push(bar)
    watcher.observe(bar)
  }
  bars = bars.filter((one) => {
    const isHeld = getComputedStyle(one).position === 'fixed'
    if (!isHeld) watcher!.unobserve(one)
    return isHeld
  })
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
