import { byId, show } from '../../ui/draw'
import { isPlaying, silence } from '../../ui/playing'
import { records } from '../features/features'
import { toHeading } from './arrival'

const isOpen = () => document.body.matches('.signup-focus, .signin-focus')
let left = 0
let before: Element | null = null

/** Puts a panel in the place of the page, and remembers where the member was. */
export function coverPage(panel: string): void {
  if (!isOpen()) {
    left = scrollY
    before = document.activeElement
  }
  show(panel, true)
  scrollTo({ top: 0 })
}

/** Follows the closing of a panel that has done its work or is not wanted: on with what the member was reading. */
export function backToReading(): void {
  // The page takes its place again once the panel's watcher has seen it close.
  if (!isOpen()) return
  setTimeout(() => {
    if (isOpen()) return
    if (before instanceof HTMLElement) before.focus({ preventScroll: true })
    findFocus()
    scrollTo({ top: left })
  })
}

/** Whether something lies over the page: a dialog, or what carries `data-panel`, as the menu and the composer do. */
export const isCovered = () => document.querySelector('dialog[open], [data-panel]:not([hidden])') !== null

/** Whether a reload now would end or lose nothing, and take nothing from under the member's fingers. */
export function isFree(): boolean {
  const players = [...document.querySelectorAll<HTMLMediaElement>('audio, video')]
  const layers = [...document.querySelectorAll<HTMLElement>('[aria-modal="true"]')]
  return (
    !isCovered() &&
    !layers.some((layer) => layer.offsetParent) &&
    !records().some(({ busy }) => busy?.()) &&
    !document.activeElement?.matches('input, textarea, select, [contenteditable]') &&
    !isPlaying() &&
    players.every(({ paused, ended }) => paused || ended) &&
    !document.querySelector('[aria-busy="true"]')
  )
}

/** What had the focus is no longer shown: the Tab key goes on from the heading of the view. */
export function findFocus(): void {
  const focused = document.activeElement
  if (!focused || focused === document.body || focused.closest('[hidden]')) toHeading()
}

/** While the sign-in or registration panel is open, only that panel shows under the header. */
export function watchPanelFocus(): void {
  const register = byId('registerPanel')
  const signIn = byId('authPanel')
  if (!register || !signIn) return
  const apply = () => {
    const registering = !register.hidden
    const signingIn = !signIn.hidden && !registering
    document.body.classList.toggle('signup-focus', registering)
    document.body.classList.toggle('signin-focus', signingIn)
    if (registering || signingIn) silence(document.querySelector('.main')!)
  }
  const watcher = new MutationObserver(apply)
  for (const panel of [register, signIn])
    watcher.observe(panel, { attributes: true, attributeFilter: ['hidden'] })
  apply()
}
