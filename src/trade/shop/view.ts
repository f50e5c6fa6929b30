import { html, nothing } from 'lit-html'
import { isMeKnown, profileComplete } from '../../core/people/rights'
import { draw } from '../../ui/draw'
import { optionsOf } from '../../ui/field'
import { shopView } from './details'
import { historyView, receiptView } from './history'
import { change, refresh, type Tab, till } from './record'
import { NOT_READ } from './rules'
import { saleView } from './sell'
import { stockView } from './stock'
import { formView } from './stock-forms'

const TABS: [Tab, string][] = [
  ['sale', 'New sale'],
  ['stock', 'My stock'],
  ['history', 'Sales & receipts'],
  ['shop', 'Shop details'],
]

export const drawTill = (section: HTMLElement) =>
  draw(
    section,
    html`<div class="pos stack">${profileComplete() || !isMeKnown() ? frame() : invitation}</div>`,
  )

const back = html`<button class="btn plain back" type="button" data-action="market">← Back to Buy&Sell</button>`

const invitation = html`<div class="view-head">${back}</div>
  <section class="card stack">
    <h1>Sale App</h1>
    <p>
      Create your inventory, make sales, count stock and issue receipts. Your shop records are private to your account.
    </p>
    <div><button class="btn primary" type="button" data-pos="signin">Sign in to open my shop</button></div>
  </section>`

function frame() {
  const { data, busy, loading, status, failure, tab } = till
  const rests = busy || loading
  return html`<div class="view-head slim-head">
      ${back}
      <h1>Sale App</h1>
      <p class="pos-name">
        ${data?.shop ? html`<b>${data.shop.name}</b>` : nothing} <span>Sell, keep stock and send receipts.</span>
      </p>
      <div><button class="btn" type="button" data-pos="refresh" ?disabled=${rests}>Refresh</button></div>
    </div>
    ${data && data.branches.length > 1 ? branchPicker() : nothing}
    <div class="tabs pos-tabs" role="group" aria-label="Sale App sections">
      ${TABS.map(
        ([name, label]) => html`<button
          type="button"
          data-pos="tab"
          data-tab=${name}
          aria-pressed=${name === tab || (name === 'history' && tab === 'receipt')}
          ?disabled=${rests}
        >
          ${label}
        </button>`,
      )}
    </div>
    <p class="notice pos-status ${failure ? 'err' : ''}" role="status" ?hidden=${!status}>${status}</p>
    <fieldset ?disabled=${busy}>${content()}</fieldset>`
}

function branchPicker() {
  const { data, busy, loading, pending, cart } = till
  return html`<div class="field pos-branch">
    <label for="pos-branch">Branch</label>
    <select
      id="pos-branch"
      ?disabled=${busy || loading || Boolean(pending) || cart.length > 0}
      @change=${({ target }: Event) => chooseBranch((target as HTMLSelectElement).value)}
    >
      ${optionsOf(
        data!.branches.map(({ id, name }) => [id, name]),
        data!.branch?.id,
      )}
    </select>
    ${cart.length ? html`<small>Finish or clear this sale before changing branch.</small>` : nothing}
  </div>`
}

async function chooseBranch(branch: string): Promise<void> {
  const { busy, loading, pending, cart, branch: before, visit } = till
  if (busy || loading || pending || cart.length) return
  till.branch = branch
  await refresh()
  if (visit === till.visit && till.data?.branch?.id !== branch) change({ branch: before })
}

function content() {
  const { data, loading, tab, receipt, form } = till
  if (tab === 'receipt' && receipt) return receiptView(receipt)
  if (loading || (!data && !till.asked))
    return html`<p class="loading">Loading stock… Please wait, or use Back to leave the counter.</p>`
  if (!data) return html`<p class="fail">${NOT_READ}</p>`
  if (form) return formView()
  if (tab === 'shop') return shopView()
  if (tab === 'stock') return stockView()
  if (tab === 'history') return historyView()
  return data.shop ? saleView() : shopView()
}
