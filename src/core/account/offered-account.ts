import { html } from 'lit-html'
import { openDialog } from '../../ui/dialog'

/**
 * Asks before a link signs somebody in that this browser did not ask for: a stranger's would lead into the stranger's
 * account, and what the member then writes there would be theirs.
 */
export function confirmAccount(email: string): Promise<boolean> {
  return new Promise((answer) => {
    const leave = (isMine: boolean) => {
      answer(isMine)
      dialog.close()
    }
    const dialog = openDialog(
      { title: `Continue as ${email}?`, onClose: () => answer(false) },
      html`<p>The link that you opened signs you in to this account. Continue only if it is yours.</p>
        <div class="actions">
          <button class="btn" type="button" @click=${() => leave(false)}>Not my account</button>
          <button class="btn primary" type="button" @click=${() => leave(true)}>Continue</button>
        </div>`,
    )
  })
}
