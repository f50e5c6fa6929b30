import { state } from '../state'
import { isCovered } from './focus'

// The device's Back in the browser: it does what it does in the Android app, as long as there is a step to go back.
// The history stays as it is.

export const isHome = () => state.view === 'list' && state.cat === 'home'

const isStep = () => !isHome() || isCovered() || document.body.classList.contains('ss-open')

/** Calls `goBack` when the browser is asked to close something and no dialog of its own is meant. */
export function watchBack(goBack: () => unknown): void {
  if (!('CloseWatcher' in window) || window.TAVRO_NATIVE) return
  let watcher: CloseWatcher | null = null
  /** The request was meant for others: each panel knows the Escape key by itself, and a dialog its own requests. */
  let isTheirs = false
  const leaveToThem = () => {
    isTheirs = true
    setTimeout(() => {
      isTheirs = false
    })
  }

  const follow = () => {
    // It would lie over the dialog and take its requests.
    if (document.querySelector('dialog[open]') || isStep() === Boolean(watcher)) return
    if (watcher) {
      watcher.destroy()
      watcher = null
      return
    }
    watcher = new CloseWatcher()
    watcher.onclose = () => {
      watcher = null
      if (!isTheirs) goBack()
      setTimeout(follow)
    }
  }

  const byKey = ({ key }: KeyboardEvent) => {
    if (key === 'Escape') leaveToThem()
  }
  addEventListener('keydown', byKey, true)
  addEventListener('cancel', leaveToThem, true)
  addEventListener('close', () => setTimeout(follow), true)
  // Places and panels come and go by being hidden, the search by its mark on the page.
  const changes = new MutationObserver(follow)
  changes.observe(document.documentElement, { subtree: true, attributeFilter: ['hidden'] })
  changes.observe(document.body, { attributeFilter: ['class'] })
  follow()
}
