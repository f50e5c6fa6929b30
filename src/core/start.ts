import { recall } from '../ui/storage'
import { forgetPlace, leadOn } from './account/asked-for'
import { awaited, openClient, SIGNING_IN, savedSession, useLink } from './account/session'
import { config } from './backend/config'
import { SIGNUP_TYPE_KEY } from './features/api'
import { openAddress } from './features/places'
import { followLink } from './features/ways-in'
import { followChanges } from './news/changes'
import { wake } from './news/wake'
import { openHome } from './page/actions'
import { closePanels, render } from './page/frame'
import { openRegister, openSignIn } from './page/panels'
import { loadMe } from './people/me'
import { loadAll } from './posts/forum'
import { state } from './state'

const arrival = location.hash
// An e-mailed link comes back with a session in the address, or with an error when it was used or is too old.
const link = new URLSearchParams(arrival.slice(1))
const comesByLink = link.has('access_token') || link.has('error_code')

/** Sets what is known before anything travels: who is here, and the view that the address names. */
export function begin(): void {
  const { supabaseUrl = '', supabaseAnonKey = '' } = config()
  if (supabaseUrl && supabaseAnonKey && !supabaseUrl.includes('YOUR-PROJECT')) {
    state.cfg = { supabaseUrl: supabaseUrl.replace(/\/+$/, '') }
    state.session = savedSession()
    state.authResolved = !comesByLink
  }
  state.preferBusinessSignup = recall(SIGNUP_TYPE_KEY) === 'business'
  if (!comesByLink && !isSigningIn()) forgetPlace()
  openAddress(arrival)
  // A link pasted into the open page leads on too, and the browser's Back from there leads home. A drawing in between
  // may have written the old place's address over it.
  window.addEventListener('hashchange', ({ newURL }) => follow(new URL(newURL).hash))
}

/** Goes where an address of the site leads, be it pasted, gone back to, or that of a tapped notice. */
export function follow(address: string): void {
  if (!address) return openHome()
  if (openAddress(address)) {
    Object.assign(state, { confirm: null })
    closePanels()
    scrollTo({ top: 0 })
    render()
  }
  void known.then(() => followLink(address))
}

let memberKnown: () => void
/** Resolves when it is known who is here and what they may do. */
const known = new Promise<void>((done) => {
  memberKnown = done
})

export async function start(): Promise<void> {
  if (!state.cfg) {
    state.status = 'unconfigured'
    return render()
  }
  openClient()
  if (comesByLink) await useArrivalLink()
  followHeldRoute()
  dispatchEvent(new Event('tavro-auth-changed'))

  setTimeout(() => {
    state.isLate = true
    if (state.status === 'loading') render()
  }, 3000)
  const firstLoad = loadAll()
  void followChanges()
  await loadMe()
  wake()
  render()
  memberKnown()
  followLink(arrival)
  await firstLoad
  if (state.session && state.preferBusinessSignup) void openRegister()
}

/** Takes the session out of the address at once: it must not be copied with a shared link, nor lie in the history. */
async function useArrivalLink(): Promise<void> {
  const answer = link.has('error_code') ? 'refused' : await useLink(link)
  state.authResolved = true
  // Without an answer the page can be loaded again.
  if (answer === 'unanswered') return
  history.replaceState(history.state, '', location.pathname + location.search)
  if (answer === 'accepted') leadOn()
  if (answer === 'refused' && !state.session) void openSignIn({ linkFailed: true })
}

/** A place for members that was asked for before it was known who is here. */
function followHeldRoute(): void {
  const held = state.pendingMemberRoute
  state.pendingMemberRoute = null
  if (held && state.session) Object.assign(state, held)
  else if (held || isSigningIn()) void openSignIn()
}

/** The page was loaded anew while the member looked for the code. */
const isSigningIn = () => !state.session && awaited() !== null && recall(SIGNING_IN, 'tab') !== null
