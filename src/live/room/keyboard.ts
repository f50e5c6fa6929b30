/** Tells the styles how much of the page a phone's keyboard covers, so that the class chat stays above it. */
function follow(): void {
  const screen = visualViewport
  const hidden = screen ? innerHeight - screen.height - screen.offsetTop : 0
  document.documentElement.style.setProperty('--live-keyboard-offset', `${Math.max(0, Math.round(hidden))}px`)
}
visualViewport?.addEventListener('resize', follow)
visualViewport?.addEventListener('scroll', follow)
follow()
