import { byId } from '../ui/draw'

/**
 * Three tall views scroll inside themselves: each is told how much of the screen is left for it,
 * above the on-screen keyboard too.
 */
export function measurePanelRoom(): void {
  let frame = 0
  const request = () => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(measure)
  }
  const seen = new MutationObserver(request)
  for (const id of ['viveveroveView', 'professionalView', 'chatView']) {
    const view = byId(id)
    if (view) seen.observe(view, { attributes: true, attributeFilter: ['hidden'], childList: true })
  }
  addEventListener('resize', request)
  visualViewport?.addEventListener('resize', request)
  visualViewport?.addEventListener('scroll', request)
  request()
}

function measure(): void {
  const screen = visualViewport
  const top = screen?.offsetTop ?? 0
  const bottom = top + (screen?.height ?? innerHeight)
  const chat = byId('chatView')
  const panels = [
    byId('viveveroveView'),
    byId('professionalView'),
    chat?.hidden ? null : chat?.querySelector<HTMLElement>('.tc-app'),
  ]
  for (const panel of panels) {
    if (!panel || panel.hidden) continue
    const isFixed = getComputedStyle(panel).position === 'fixed'
    const panelTop = isFixed ? top : Math.max(0, panel.getBoundingClientRect().top)
    panel.style.setProperty('--panel-room', `${Math.max(1, Math.floor(bottom - panelTop - 8))}px`)
  }
}
