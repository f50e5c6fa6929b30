/** Whether the member has asked the device for no motion: then results show at once. */
export const prefersStill = () => matchMedia('(prefers-reduced-motion: reduce)').matches

/** Scrolls until the element stands under the header. */
export const bringToTop = (element: Element | null | undefined) => bringUp(element, 'start')

export const bringUp = (element: Element | null | undefined, block: 'start' | 'end' | 'nearest') =>
  element?.scrollIntoView({ block, behavior: prefersStill() ? 'auto' : 'smooth' })

let letGo = () => {}

/**
 * Brings an element into view, by `place`, and holds it there while photos and answers still come around it, until the
 * member goes on by themselves.
 */
export function holdInView(element: Element, place: () => void): void {
  letGo()
  // Whatever comes makes the page higher.
  const watcher = new ResizeObserver(() => (element.getClientRects().length ? place() : letGo()))
  const acts = ['pointerdown', 'wheel', 'keydown']
  letGo = () => {
    watcher.disconnect()
    for (const act of acts) removeEventListener(act, letGo, true)
  }
  for (const act of acts) addEventListener(act, letGo, { capture: true, passive: true })
  place()
  watcher.observe(document.body)
}
