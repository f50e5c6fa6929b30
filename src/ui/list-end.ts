/** Does `act` whenever the end of a list comes near the screen. It is told that end after each drawing; null stops it. */
export function watchListEnd(act: () => void) {
  let watcher: IntersectionObserver | undefined
  return (end: Element | null | undefined): void => {
    watcher?.disconnect()
    if (!end) return
    watcher = new IntersectionObserver(
      (sightings) => {
        if (sightings.some((one) => one.isIntersecting)) act()
      },
      { rootMargin: '1500px 0px' },
    )
    watcher.observe(end)
  }
}
