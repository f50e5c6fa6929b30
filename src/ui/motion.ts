/** Whether the member has asked the device for no motion: then results show at once. */
export const prefersStill = () => matchMedia('(prefers-reduced-motion: reduce)').matches

/** Scrolls until the element stands under the header. */
export const bringToTop = (element: Element | null | undefined) => bringUp(element, 'start')

export const bringUp = (element: Element | null | undefined, block: 'start' | 'end' | 'nearest') =>
  element?.scrollIntoView({ block, behavior: prefersStill() ? 'auto' : 'smooth' })
