import type { Session } from '@supabase/supabase-js'
import { html } from 'lit-html'
import { openDialog } from '../../ui/dialog'
import { toast } from '../../ui/toast'
import { config } from '../backend/config'
import { openSignIn } from '../page/panels'
import { state } from '../state'

const ASK_AGAIN = 'That did not work just now. Wait a moment, then tap again.'
const IS_OVER = 'This link has been used or is more than an hour old. Ask for a new one.'

/**
 * Where an e-mailed link leads: `<token>&as=<address>`. Only a tap signs in, for mail services open links to look at
 * them, and each works once. The tap also says that the account is the member's own: a stranger's link would lead into
 * the stranger's account, and what the member then writes there would be theirs.
 */
export function followSignInLink(rest: string): void {
  // It must not be copied with a shared link, nor lie in the history.
  history.replaceState(history.state, '', location.pathname + location.search)
  // Whoever asked for the letter chose what stands before its own link, perhaps one to another account.
  const link = new URLSearchParams(`token=${rest.split('#sign-in=').pop()}`)
  const email = link.get('as') ?? ''
  if (!email || email === state.session?.user.email) return

  let session: Session | 'over' | 'later' = 'later'
  let busy = false

  async function enter(): Promise<void> {
    if (busy) return
    busy = true
    dialog.draw(body(''))
    // A second tap goes on where the first one was cut off.
    if (session === 'later') session = await openSession(link.get('token')!, email)
    if (typeof session === 'object') {
      // `setSession` would read the session's end from the server's clock.
      const { error } = await state.sb!.auth.refreshSession(session)
      if (!error) {
        dialog.close()
        return toast('Signed in')
      }
      if (isFinal(error.status)) session = 'over'
    }
    busy = false
    dialog.draw(body(session === 'over' ? IS_OVER : ASK_AGAIN))
  }

  function askAnew(): void {
    dialog.close()
    void openSignIn({ anew: email })
  }

  const body = (problem: string) => html`<p>
      The link that you opened signs you in to this account. Continue only if it is yours.
    </p>
    <p class="err-line" role="alert">${problem}</p>
    <div class="actions">
      <button class="btn" type="button" @click=${() => dialog.close()}>Not my account</button>
      ${
        session === 'over'
          ? html`<button class="btn primary" type="button" @click=${askAnew}>Ask for a new link</button>`
          : html`<button class="btn primary" type="button" ?disabled=${busy} @click=${enter}>Continue</button>`
      }
    </div>`
  const dialog = openDialog({ title: `Continue as ${email}?` }, body(''))
}

/**
 * Asked without the client, which would at once put it in the place of the member's own session. A link that a stranger
 * has made to look like the member's opens another account than it names.
 */
async function openSession(token: string, email: string): Promise<Session | 'over' | 'later'> {
  const key = config().supabaseAnonKey!
  const answer = await fetch(`${state.cfg!.supabaseUrl}/auth/v1/verify`, {
    method: 'POST',
    headers: { apikey: key, authorization: `Bearer ${key}`, 'content-type': 'application/json' },
    body: JSON.stringify({ token_hash: token, type: 'email' }),
  }).catch(() => null)
  if (!answer?.ok) return isFinal(answer?.status) ? 'over' : 'later'
  const session: Session = await answer.json()
  return session.user.email === email ? session : 'over'
}

/** Other refusals are for the moment: too many ask behind one address, or the service is away. */
const isFinal = (status?: number) => status !== undefined && [400, 401, 403, 422].includes(status)
