import { recall } from '../ui/storage'
import { closeBrowsePanels, openHome } from './actions'
import { SIGNUP_TYPE_KEY } from './api'
import { followChanges } from './changes'
import { config } from './config'
import { loadAll } from './forum'
import { everythingHere, render, renderCats } from './frame'
import { loadMe } from './me'
import { parts } from './parts'
import { placeAt } from './places'
import { isRegistered, isSiteAdminMe } from './rights'
import { openClient, savedSession, useLink } from './session'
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
  openAddress(arrival)
}

/** Sets the view that an address names; false when it names none. */
function openAddress(address: string): boolean {
  const found = placeAt(address)
  if (!found) return false
  const { place, id = null } = found
  state.view = place.view
  if (place.cat) state.cat = place.cat
  if (place.view === 'thread') state.open = id
  if (place.view === 'session') state.pendingSession = id
  if (place.view === 'site-page') state.pageId = id ?? ''
  return true
}

export async function start(): Promise<void> {
  if (!state.cfg) {
    state.status = 'unconfigured'
    return render()
  }
  openClient()
  if (comesByLink) await followLink()
  followHeldRoute()
  dispatchEvent(new Event('tavro-auth-changed'))

  const firstLoad = loadAll()
  void followChanges()
  await loadMe()
  await Promise.all([firstLoad, everythingHere])
  render()
  void parts.loadSponsors?.()
  if (state.isOwner) {
    await parts.loadReview?.()
    renderCats()
  }
  if (state.session && state.preferBusinessSignup) parts.openRegister?.()
  followAddress(arrival)
  // A link pasted into the open page leads on too, and the browser's Back from there leads home.
  window.addEventListener('hashchange', ({ newURL }) => {
    // A drawing in between may have written the old place's address over it.
    const address = new URL(newURL).hash
    if (!address) openHome()
    else if (openAddress(address)) {
      Object.assign(state, { confirm: null })
      closeBrowsePanels()
      render()
      scrollTo({ top: 0 })
      if (state.view === 'session') parts.openSession?.(state.pendingSession!)
    }
    followAddress(address)
  })
}

/** Takes the session out of the address at once: it must not be copied with a shared link, nor lie in the history. */
async function followLink(): Promise<void> {
  const answer = link.has('error_code') ? 'refused' : await useLink(link)
  state.authResolved = true
  // Without an answer the page can be loaded again.
  if (answer === 'unanswered') return
  history.replaceState(history.state, '', location.pathname + location.search)
  if (answer === 'accepted') parts.closeSignIn?.()
  else if (!state.session) parts.openSignIn?.({ linkFailed: true })
}

/** A place for members that was asked for before it was known who is here. */
function followHeldRoute(): void {
  const held = state.pendingMemberRoute
  state.pendingMemberRoute = null
  if (held && state.session) Object.assign(state, held)
  else if (held) parts.openSignIn?.()
}

/** The rest of the way, where an address needs loaded data. */
function followAddress(address: string): void {
  if (state.view === 'challenge') parts.openChallenge?.()
  if (state.view === 'prizes') {
    if (isSiteAdminMe()) parts.openPrizes?.()
    else {
      state.view = 'list'
      render()
    }
  }
  if (address === '#my-prizes') state.session ? parts.openRegister?.() : parts.openSignIn?.()
  const chatRoom = /^#chat-([a-z0-9-]{3,40})$/.exec(address)?.[1]
  if (chatRoom) {
    history.replaceState(history.state, '', location.pathname + location.search)
    if (isRegistered()) parts.openChatRoomFromAlert?.(chatRoom)
  }
}
