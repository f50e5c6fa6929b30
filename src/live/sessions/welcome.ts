import { html } from 'lit-html'
import { openSignIn } from '../../core/page/panels'
import { state } from '../../core/state'
import { type Dialog, openDialog } from '../../ui/dialog'
import { openId } from '../record'

/** The session to which a visitor came and was welcomed. */
let welcomed: string | null = null
let dialog: Dialog | null = null

/** A visitor who follows a link to a session is asked to sign in, once for each link. */
export function showWelcome(): void {
  const id = state.authResolved && !state.session ? openId() : null
  if (!id) dialog?.close()
  if (!id || id === welcomed) return
  welcomed = id
  dialog?.close()
  dialog = openDialog(
    {
      title: 'A live session on Tavro Arkelo',
      label: 'Live session invitation',
      closedBy: { 'data-mi': 'close' },
      onClose: () => {
        dialog = null
      },
    },
    card,
  )
}

const card = html`
  <div class="row-of">
    <img class="lv-mark" src="/art/mark.svg" width="44" height="44" alt="Tavro Arkelo" />
    <span class="tag good">● You're invited</span>
  </div>
  <p>Sign into Tavro, then open the invitation link from your host.</p>
  <div class="actions">
    <button class="btn" type="button" data-mi="close">Maybe later</button>
    <button class="btn primary" type="button" data-mi="signin">Sign in to join</button>
  </div>
  <small>Tavro Arkelo · Arkelo community</small>`

export function signInToJoin(): void {
  dialog?.close()
  void openSignIn()
}

/** The same link again is a new invitation. */
export function forgetWelcome(): void {
  dialog?.close()
  welcomed = null
}
