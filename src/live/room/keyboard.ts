// On a phone the foot of the page is taken by the keyboard or by the controls of the class. The styles hear how much of it,
// so that the class chat stays above both.

const tell = (name: string, height: number) =>
  document.documentElement.style.setProperty(name, `${Math.max(0, Math.round(height))}px`)

function follow(): void {
  const screen = visualViewport
  tell('--live-keyboard-offset', screen ? innerHeight - screen.height - screen.offsetTop : 0)
}
visualViewport?.addEventListener('resize', follow)
visualViewport?.addEventListener('scroll', follow)
follow()

/** The controls grow with what they say, and with the pages of a file. */
const watcher = new ResizeObserver(([entry]) =>
  tell('--live-dock-height', (entry!.target as HTMLElement).offsetHeight),
)
export function followDock(dock?: Element): void {
  watcher.disconnect()
  if (dock) watcher.observe(dock)
  else tell('--live-dock-height', 0)
}
