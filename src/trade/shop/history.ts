import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { keptForm } from '../../core/forms/kept-form'
import { during } from '../../ui/during'
import { field, tick } from '../../ui/field'
import { saveFile } from '../../ui/save-file'
import { olderSales, SALES_A_PAGE, voidSale } from './data'
import { receiptOf } from './receipt'
import { attempt, change, save, say, till } from './record'
import { explain, format, type Sale, salesFile, time } from './rules'
import { sendingView } from './send'
import { branchName } from './stock'

export async function loadOlder(_: string, button: HTMLElement): Promise<void> {
  const { visit, branch, offset } = till
  try {
    const older = await during(button, olderSales(branch, offset))
    // A reload of the shop begins the list anew.
    if (visit !== till.visit || offset !== till.offset || branch !== till.branch) return
    const known = new Set(till.history.map(({ id }) => id))
    const more = older.filter(({ id }) => !known.has(id))
    change({ history: [...till.history, ...more], offset: offset + older.length })
    if (!more.length && older.length < SALES_A_PAGE) say('All sales are shown.')
  } catch (error) {
    if (visit === till.visit) say(explain(error as Error, OLDER_NOT_READ), true)
  }
}
const OLDER_NOT_READ = 'Older sales could not load. Check your connection and try again.'

export function exportSales(): void {
  const { history } = till
  saveFile(new Blob([salesFile(history)], { type: 'text/csv;charset=utf-8' }), 'Tavro-loaded-sales.csv')
  say(`Downloaded the ${history.length} sales currently loaded. Load older sales to include more.`)
}

export const historyView = () => html`<section class="stack">
  <div class="row-of">
    <h2>Sales & receipts · ${branchName()}</h2>
    <button class="btn" type="button" data-pos="export">Download sales CSV</button>
  </div>
  <p class="soft">Most recent ${till.history.length} sales. Times use Nigeria time.</p>
  ${
    till.history.length
      ? html`<ul class="pos-rows card">${repeat(till.history, ({ id }) => id, saleRow)}</ul>`
      : html`<p class="empty small">Your completed sales will appear here.</p>`
  }
  <div><button class="btn" type="button" data-pos="more-sales">Load older sales</button></div>
</section>`

const saleRow = ({ id, receipt_no, total_kobo, created_at, method, status, customer }: Sale) => html`<li>
  <div>
    <b>${receipt_no} · ${format(total_kobo)}</b>
    <small
      >${time(created_at)} · ${method}${status === 'voided' ? ' · VOIDED' : ''}${customer ? ` · ${customer}` : ''}</small
    >
  </div>
  <button class="btn" type="button" data-pos="receipt" data-id=${id} aria-label="View receipt ${receipt_no}">
    View receipt
  </button>
</li>`

// ---- One receipt

export const receiptView = (sale: Sale) => html`<section class="stack">
  <div>
    <button class="btn plain" type="button" data-pos="receipt-back">← Back to sales</button>
    <h2>3. Receipt ready</h2>
  </div>
  <div class="row-of">
    <button class="btn" type="button" data-pos="send-receipt">Send receipt</button>
    <button class="btn primary" type="button" data-pos="new-sale">+ New sale</button>
  </div>
  <details class="card">
    <summary>Print or download</summary>
    <div class="row-of">
      <button class="btn" type="button" data-pos="print">Print / Save PDF</button>
      <button class="btn" type="button" data-pos="save-receipt">Download receipt</button>
    </div>
  </details>
  ${sendingView()}
  <div class="card">${receiptOf(sale)}</div>
  ${sale.status === 'completed' ? voidForm(sale) : nothing}
</section>`

const voidFields = (sale: Sale) => keptForm(`shop void ${sale.id}`, () => ({ reason: '', returned: false }))

function voidForm(sale: Sale) {
  const { values, take } = voidFields(sale)
  return html`<details class="card">
    <summary>Correct a mistaken sale</summary>
    <form id="posVoidForm" class="stack" @input=${take} @submit=${submitVoid}>
      <p class="notice">
        Void only if the sale was cancelled and all items have been returned. Stock will be restored and the receipt marked
        voided. This does not refund a bank or card payment.
      </p>
      ${field({
        name: 'reason',
        id: 'pos-void-reason',
        label: 'Reason',
        value: values.reason,
        least: 3,
        most: 160,
        required: true,
      })}
      ${tick('returned', 'All items are back in my stock.', values.returned, true)}
      <div><button class="btn danger" type="submit">Void sale & restore stock</button></div>
    </form>
  </details>`
}

function submitVoid(event: Event): void {
  event.preventDefault()
  const sale = till.receipt!
  const { values, forget } = voidFields(sale)
  const void_reason = values.reason.trim()
  attempt(() => {
    if (!values.returned) throw new Error('Confirm all items have been returned first.')
    void save(async () => {
      await voidSale(sale.id, void_reason)
      forget()
      if (till.receipt?.id === sale.id) change({ receipt: { ...sale, status: 'voided', void_reason } })
    }, 'Sale voided and stock restored.')
  })
}
