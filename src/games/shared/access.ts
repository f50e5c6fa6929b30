import type { Feature } from '../../core/features/feature'
import { expose } from '../../ui/expose'

/**
 * The gate of the games page. Every signed-in member may play; the page locks the moment nobody is signed in,
 * wherever they are on the page and even before the core has drawn it. Games ask `allowed()` before they act and hear
 * `tavro-game-access` to put away what belonged to the last member.
 */
export const TavroGameAccess = { allowed: () => memberId() !== '', sync }

/** The signed-in member, or an empty text. */
export const memberId = () => window.TavroCommunity?.session?.user?.id ?? ''

/** Online rooms also ask for a finished registration. */
export const mayPlayOnline = () =>
  Boolean(window.TavroCommunity?.client && memberId() && window.TavroCommunity.isRegistered())

let shown = false
let lastMember = ''

function sync(visible = shown) {
  shown = visible
  const member = memberId()
  document.documentElement.dataset.gamesLocked = String(!member)
  const signIn = document.getElementById('gamesSignIn')
  if (signIn) signIn.hidden = !visible || member !== ''
  if (member === lastMember) return
  lastMember = member
  dispatchEvent(new Event('tavro-game-access'))
}

const LOCKED =
  '#gamesHub, #arkeloWordGame, #arkeloLudo, #arkeloWhot, #arkeloAyo, #arkeloSweetMatch, #arkeloHillsAdventure'

function refuseVisitors(event: Event) {
  if (TavroGameAccess.allowed() || !(event.target instanceof Element && event.target.closest(LOCKED))) return
  event.preventDefault()
  event.stopImmediatePropagation()
  sync()
}

// Every game loads after this module, so these listeners hear a press before any game does.
for (const type of ['click', 'pointerdown', 'pointerup', 'keydown', 'submit']) {
  document.addEventListener(type, refuseVisitors, true)
}

/** Awake on every page: whoever signs out elsewhere leaves the games too. */
export default { refresh: () => sync(), signedOut: () => sync() } satisfies Feature

expose('TavroGameAccess', TavroGameAccess)
addEventListener('tavro-game-access', () => window.TavroWhotUI?.render())

declare global {
  interface Window {
    TavroGameAccess?: typeof TavroGameAccess
  }
  interface WindowEventMap {
    'tavro-game-access': Event
  }
}
