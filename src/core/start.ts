import { createClient, type Session } from '@supabase/supabase-js'
import { recall } from '../ui/storage'
import { SIGNUP_TYPE_KEY } from './api'
import { followChanges } from './changes'
import { config } from './config'
import type { Database } from './database.types'
import { loadAll } from './forum'
import { render, renderCats } from './frame'
import { forgetMe, loadMe } from './me'
import { parts } from './parts'
import { uid } from './people'
import { placeAt } from './places'
import { isRegistered, isSiteAdminMe } from './rights'
import { state } from './state'

const arrival = location.hash
const chatRoom = /^#chat-([a-z0-9-]{3,40})$/.exec(arrival)?.[1]
// The sign-in service answers a used or expired link with an error in the address.
const linkFailed = /[#&]error_code=/.test(arrival)

/** Sets the view that the address names. Runs before the first drawing. */
export function readAddress(): void {
  state.preferBusinessSignup = recall(SIGNUP_TYPE_KEY) === 'business'
  const found = placeAt(arrival)
  if (!found) return
  const { place, id = null } = found
  state.view = place.view
  if (place.cat) state.cat = place.cat
  if (place.view === 'thread') state.open = id
  if (place.view === 'session') state.pendingSession = id
  if (place.view === 'site-page') state.pageId = id ?? ''
}

export async function start(): Promise<void> {
  const { supabaseUrl = '', supabaseAnonKey = '' } = config()
  if (!supabaseUrl || !supabaseAnonKey || supabaseUrl.includes('YOUR-PROJECT')) {
    state.status = 'unconfigured'
    return render()
  }
  state.cfg = { supabaseUrl: supabaseUrl.replace(/\/+$/, '') }
  const sb = createClient<Database>(state.cfg.supabaseUrl, supabaseAnonKey)
  state.sb = sb

  state.session = (await sb.auth.getSession()).data.session
  state.authResolved = true
  followHeldRoute()
  dispatchEvent(new Event('tavro-auth-changed'))

  const firstLoad = loadAll()
  await loadMe()
  sb.auth.onAuthStateChange((_event, session) => {
    // The client holds its lock while it calls; work that needs the client starts once it has let go.
    setTimeout(() => void sessionChanged(session))
  })
  followChanges()
  await firstLoad
  render()
  void parts.loadSponsors?.()
  if (state.isOwner) {
    await parts.loadReview?.()
    renderCats()
  }
  followArrival()
}

function followHeldRoute(): void {
  const held = state.pendingMemberRoute
  state.pendingMemberRoute = null
  if (held && state.session) Object.assign(state, held)
  else if (linkFailed && !state.session) {
    history.replaceState(history.state, '', location.pathname + location.search)
    queueMicrotask(() => parts.openSignIn?.({ linkFailed: true }))
  } else if (held) queueMicrotask(() => parts.openSignIn?.())
}

/** The links that need loaded data. */
function followArrival(): void {
  if (state.view === 'challenge') parts.openChallenge?.()
  if (state.view === 'prizes') {
    if (isSiteAdminMe()) parts.openPrizes?.()
    else {
      state.view = 'list'
      render()
    }
  }
  if (state.session && state.preferBusinessSignup) parts.openRegister?.()
  if (arrival === '#my-prizes') state.session ? parts.openRegister?.() : parts.openSignIn?.()
  if (chatRoom) {
    history.replaceState(history.state, '', location.pathname + location.search)
    if (isRegistered()) parts.openChatRoomFromAlert?.(chatRoom)
  }
}

async function sessionChanged(session: Session | null): Promise<void> {
  const isSameMember = (session?.user.id ?? null) === uid()
  state.session = session
  if (isSameMember) {
    // Two-step login raises the same session; the change feed learns of it only when told.
    void state.sb!.realtime.setAuth(session?.access_token ?? null)
    return
  }

  forgetMe()
  Object.assign(state, { myLikes: new Set(), replyTo: null, replyDraft: '' })
  parts.forgetRegistration?.()
  dispatchEvent(new Event('tavro-auth-changed'))
  if (!session) {
    Object.assign(state, { view: 'list', cat: 'home', sort: 'latest', q: '', open: null, confirm: null })
    scrollTo({ top: 0 })
  }
  parts.resetChat?.()
  render()
  await loadMe()
  await loadAll()
  void parts.loadSponsors?.()
  await parts.loadReview?.()
  render()
  if (session && state.preferBusinessSignup) parts.openRegister?.()
}
