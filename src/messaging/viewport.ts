import { isAtEnd, toEnd } from '../ui/scroll'

// Open conversations end where the phone's keyboard begins.

/** Tells the styles what part of the page can be seen: its height and its top, and whether the keyboard is open. */
function fitViewport(): void {
  const height = visualViewport?.height ?? innerHeight
  const followed = [...document.querySelectorAll<HTMLElement>('.tc-msgs')].filter((list) =>
    isAtEnd(list, 160),
  )
  const { style } = document.documentElement
  style.setProperty('--vv-h', `${height}px`)
  style.setProperty('--vv-top', `${visualViewport?.offsetTop ?? 0}px`)
  document.body.classList.toggle('kb-open', innerHeight - height > 120)
  for (const list of followed) toEnd(list)
}

visualViewport?.addEventListener('resize', fitViewport)
visualViewport?.addEventListener('scroll', fitViewport)
addEventListener('resize', fitViewport)
fitViewport()
