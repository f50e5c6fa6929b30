import './full-screen.css'
import { isHeldBelow } from './held-below'
import { tabRound } from './tab-round'

const keepInside = (event: KeyboardEvent) => tabRound(event)

const open = new WeakMap<HTMLElement, () => void>()

/**
 * Lets a section of the page cover the whole screen, or puts it back. Bars at the lower edge stay in reach, such as that of
 * a call whose microphone is on. While it covers, nothing behind it can be reached or scrolled, and the focus returns afterwards to where it was. Calling it again with the same answer
 * changes nothing, so a redraw may call it every time.
 */
export function fullScreen(section: HTMLElement, on: boolean) {
  if (on === open.has(section)) return
  if (!on) {
    open.get(section)!()
    open.delete(section)
    return
  }
  const before = document.activeElement
  const behind = everythingBeside(section).filter((element) => !element.inert)
  const had = { role: section.getAttribute('role'), tabindex: section.getAttribute('tabindex') }
  for (const element of behind) element.inert = true
  section.classList.add('full-screen')
  section.setAttribute('role', 'dialog')
  section.setAttribute('aria-modal', 'true')
  section.addEventListener('keydown', keepInside)
  document.documentElement.classList.add('full-screen-open')
  // Also after a click beside its controls the section hears the keys.
  section.tabIndex = -1
  if (!section.contains(before)) section.focus({ preventScroll: true })
  open.set(section, () => {
    for (const element of behind) element.inert = false
    section.removeEventListener('keydown', keepInside)
    section.classList.remove('full-screen')
    section.removeAttribute('aria-modal')
    for (const [name, value] of Object.entries(had)) {
      if (value === null) section.removeAttribute(name)
      else section.setAttribute(name, value)
    }
    document.documentElement.classList.remove('full-screen-open')
    if (before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true })
  })
}

/** All that is neither in the section nor around it. Dialogs, messages above the page and the bars below it stay usable. */
function everythingBeside(section: HTMLElement): HTMLElement[] {
  const beside: HTMLElement[] = []
  for (let inner: HTMLElement = section; inner !== document.body; inner = inner.parentElement!) {
    for (const element of inner.parentElement?.children ?? []) {
      const stays = element.matches('dialog, [role="status"]') || isHeldBelow(element as HTMLElement)
      if (element !== inner && element instanceof HTMLElement && !stays) beside.push(element)
    }
    if (!inner.parentElement) break
  }
  return beside
}
