import { go, render } from './frame'
import { preview } from './menu'
import { openMfa, openRegister, openSignIn } from './panels'
import { type Located, placeNow, places } from './places'
import { state } from './state'
import { addTaps } from './taps'

export function openHome(): void {
  Object.assign(state, { sort: 'latest', q: '' })
  go('home')
}

let leftAt = 0
/** The moderators' tool from which the post was opened. */
let tool: Located | null = null

export function openPost(id: string): void {
  if (state.view === 'list') leftAt = scrollY
  if (state.view !== 'thread') tool = placeNow().who === 'moderators' ? placeNow() : null
  go('thread', id)
}

/** Where the way back leads from the post that is open, if not to the posts. */
export const toolBehind = () => (state.view === 'thread' && state.isOwner ? tool : null)

/**
 * From a post or a tool back to the posts, in the category last chosen. From a post, reading goes on where it stopped,
 * and so does a moderator's work.
 */
export function backToList(): void {
  const behind = toolBehind()
  if (behind) return go(behind.name)
  const wasReading = state.view === 'thread'
  Object.assign(state, { view: 'list', open: null, confirm: null })
  render()
  if (wasReading) scrollTo({ top: leftAt })
}

/** What every visitor and member can do from the first moment on. */
addTaps({
  home: openHome,
  back: backToList,
  'data-open': openPost,
  'data-cat': (cat) => {
    const place = places.find((one) => one.cat === cat)
    if (place) go(place.name)
  },
  'data-visitor-category': preview,
  'data-visitor-login': () => openSignIn(),
  me: () => window.TavroCommunity.signIn(),
  'sign-in': () => openSignIn(),
  register: () => openRegister(),
  'mfa-open': () => openMfa(),
})
