import { html, nothing } from 'lit-html'
import type { Feature } from '../../core/feature'
import { keep } from '../../ui/storage'
import { outcomeOf } from './data'
import { closePanel, LEFT_FOR, openPanel } from './panel'
import { CHECKING, notConfirmed, type Receipt, receiptOf } from './rules'

// The payment service sends the payer back to the site with the payment's name in the address.

async function comeBack(): Promise<void> {
  const asked = new URLSearchParams(location.search)
  const reference = asked.get('pay') || asked.get('reference') || asked.get('trxref')
  if (!reference) return
  // Loaded anew, the page does not ask again.
  history.replaceState(history.state, '', location.pathname + location.hash)
  keep(LEFT_FOR, null, 'tab')
  const tell = openReceipt(reference)
  tell(await outcomeOf(reference).then(receiptOf, (error: Error) => notConfirmed(error.message)))
}

/** Says that the payment is being looked for; the returned function says what became of it. */
function openReceipt(reference: string) {
  let checking = true
  const panel = openPanel({ title: CHECKING.title, mayClose: (beside) => beside || !checking })
  const draw = (receipt: Receipt) => {
    panel.element.classList.toggle('pay-checking', checking)
    panel.draw(body(receipt, reference, checking ? undefined : panel.close), receipt)
  }
  draw(CHECKING)
  return (receipt: Receipt) => {
    checking = false
    draw(receipt)
  }
}

const body = ({ logo, text }: Receipt, reference: string, close?: () => void) => html`
  <div class="stack" role="status">
    <p class="pay-lead"><span class="pay-logo" aria-hidden="true">${logo}</span>${text}</p>
    ${close ? nothing : html`<p class="loading"></p>`}
    <small class="pay-reference">Reference: ${reference}</small>
  </div>
  ${
    close
      ? html`<div class="actions">
          <button class="btn primary" type="button" data-tavpay="close" @click=${close}>Done</button>
        </div>`
      : nothing
  }`

void comeBack()

export default { close: closePanel } satisfies Feature
