/** Tells a tall view, which scrolls inside itself, how much of the screen is left for it, also above the keyboard. */
export function fitToScreen(view: HTMLElement): void {
  let frame = 0
  const request = () => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(() => view.hidden || measure(view))
  }
  new MutationObserver(request).observe(view, {
    attributes: true,
    attributeFilter: ['hidden'],
    childList: true,
  })
  // They have the room of what goes above: a notice after "Got it", and the header where letters are large.
  const above = new ResizeObserver(request)
  for (const bar of document.querySelectorAll('#notice, .site-header')) above.observe(bar)
  addEventListener('resize', request)
  visualViewport?.addEventListener('resize', request)
  visualViewport?.addEventListener('scroll', request)
}

function measure(view: HTMLElement): void {
  const screen = visualViewport
  const top = screen?.offsetTop ?? 0
  const bottom = top + (screen?.height ?? innerHeight)
  const isFixed = getComputedStyle(view).position === 'fixed'
  const viewTop = isFixed ? top : Math.max(0, view.getBoundingClientRect().top)
  const held = Number.parseFloat(getComputedStyle(view).getPropertyValue('--held-below')) || 0
  // The keyboard lies over a bar at the lower edge.
  const taken = Math.max(0, held - (innerHeight - bottom))
  view.style.setProperty('--panel-room', `${Math.max(1, Math.floor(bottom - viewTop - taken - 8))}px`)
}
