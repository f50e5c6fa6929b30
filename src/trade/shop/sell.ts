import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { choice, field, tick } from '../../ui/field'
import { holdBelow } from '../../ui/held-below'
import { icon } from '../../ui/icon'
import { leaveQuantity, submitPayment, typeQuantity } from './cart'
import { codeBar } from './codes'
import { foundItems, searchField } from './items'
import { change, itemNamed, till } from './record'
import {
  type Checkout,
  figure,
  format,
  type Item,
  isInStock,
  type Line,
  line,
  type Method,
  total,
  typed,
} from './rules'

export function saleView() {
  if (till.pending) return till.busy ? sending : retryPanel(till.pending)
  return till.step === 'payment' ? paymentStep() : itemsStep()
}

const sending = html`<p class="loading">Saving the sale… This can take up to 20 seconds.</p>`
const retryPanel = (request: Checkout) => html`<section class="card stack">
  <h2>Check the previous sale</h2>
  <p class="notice">
    The connection was interrupted during checkout. Retry this exact sale to recover its receipt. The same reference is
    reused to prevent a duplicate sale.
  </p>
  <p><b>${format(total(request.p_items))}</b> · ${request.p_method}</p>
  <div>
    <button class="btn primary" type="button" data-pos="retry">Check / retry sale</button>
  </div>
</section>`

/** Once it is on the page, which then ends above it. */
const hold = (bar?: Element) => bar && queueMicrotask(() => holdBelow(bar as HTMLElement))

const BARCODE = 'M3 7.5V4h3.5M17.5 4H21v3.5M21 16.5V20h-3.5M6.5 20H3v-3.5M8 8v8M12 8v8M16 8v8'

function itemsStep() {
  const { cart } = till
  return html`<section class="stack">
    <div class="row-of">
      <h2>1. Choose items</h2>
      ${cart.length ? html`<button class="btn plain" type="button" data-pos="clear-sale">Clear sale</button>` : nothing}
    </div>
    <div class="fold-beside pos-find">
      ${searchField('posSaleSearch', 'Type an item name')}
      <details>
        <summary class="btn">${icon(BARCODE)}Scan a barcode</summary>
        ${codeBar('sale')}
      </details>
    </div>
    ${foundItems(offer, 'No items to sell. Add items under My stock.', ({ active }) => active)}
    <div class="pos-review" ${ref(hold)}>
      <span>${cart.length ? reviewLine(cart) : 'Add items to start'}</span>
      <button class="btn primary" type="button" data-pos="review-sale" ?disabled=${!cart.length}>Review sale →</button>
    </div>
  </section>`
}

const offer = ({ id, name, price_kobo, unit, stock }: Item) => html`<li>
  <div>
    <b>${name}</b>
    <small>${format(price_kobo)} / ${unit} · ${figure(stock)} left</small>
  </div>
  <button
    class="btn"
    type="button"
    data-pos="cart-add"
    data-id=${id}
    aria-label="Add ${name}"
    ?disabled=${stock <= 0}
  >
    Add
  </button>
</li>`

/** The total, or why there is none. */
function totalOf(cart: Line[]): { due: number | null; refusal: string } {
  try {
    return { due: total(cart), refusal: '' }
  } catch (error) {
    return { due: null, refusal: (error as Error).message }
  }
}

function reviewLine(cart: Line[]) {
  const { due, refusal } = totalOf(cart)
  return due === null ? refusal : html`${cart.length} item type(s) · <b>${format(due)}</b>`
}

function paymentStep() {
  const { due, refusal } = totalOf(till.cart)
  return html`<section class="stack">
    <div>
      <button class="btn plain" type="button" data-pos="back-items">← Back to items</button>
      <h2>2. Review & take payment</h2>
    </div>
    ${
      !till.cart.length
        ? html`<p class="empty small">Tap Add beside an item. Use kg or litres for measured goods.</p>`
        : due === null
          ? html`<p class="notice err">${refusal}</p>`
          : html`<div class="pos-halves">
              <div class="stack">
                <ul class="pos-rows card">${repeat(till.cart, ({ id }) => id, cartLine)}</ul>
                <p class="pos-total"><span>Total</span><b>${format(due)}</b></p>
              </div>
              ${paymentForm(due)}
            </div>`
    }
    <p class="soft">
      Stock changes only after a sale is saved. This records a payment; it does not charge a card or confirm a bank
      transfer for you.
    </p>
  </section>`
}

const cartLine = ({ id, name, unit, price_kobo, quantity }: Line) => html`<li class="pos-line">
  <div class="pos-total"><b>${name}</b><b>${format(line(price_kobo, quantity))}</b></div>
  <div class="field">
    <label for="pos-qty-${id}">Quantity (${unit})</label>
    <div class="pos-quantity">
      <input
        id="pos-qty-${id}"
        data-pos-qty=${id}
        inputmode="decimal"
        autocomplete="off"
        aria-label="Quantity of ${name}"
        .value=${live(till.typing?.id === id ? till.typing.text : quantity)}
        @input=${({ target }: Event) => typeQuantity(id, (target as HTMLInputElement).value)}
        @change=${({ target }: Event) => leaveQuantity(id, (target as HTMLInputElement).value)}
      />
      <button class="btn" type="button" data-pos="cart-remove" data-id=${id} aria-label="Remove ${name}">Remove</button>
    </div>
    <small>${format(price_kobo)} per ${unit}${shortage(id, quantity)}</small>
  </div>
</li>`

/** Somebody else has sold of it meanwhile. */
function shortage(id: string, quantity: string) {
  const item = itemNamed(id)
  return isInStock(quantity, item)
    ? nothing
    : html` · <b class="pos-low">${figure(item?.stock ?? 0)} left</b>`
}

function fill({ target }: Event): void {
  const { name, type, checked, value } = target as HTMLInputElement
  const more = { [name]: type === 'checkbox' ? checked : value }
  // Only cash is counted by hand.
  if (name === 'method') Object.assign(more, { paid: null })
  change({ payment: { ...till.payment, ...more } })
}

function paymentForm(due: number) {
  const { customer, method, paid, confirmed } = till.payment
  return html`<form id="posCheckoutForm" class="card stack" @input=${fill} @submit=${submitPayment}>
    ${field({ name: 'customer', id: 'pos-customer', label: 'Customer name (optional)', value: customer, most: 80 })}
    ${choice({
      name: 'method',
      id: 'pos-method',
      label: 'Payment method',
      value: method,
      options: [
        ['cash', 'Cash'],
        ['transfer', 'Bank transfer'],
        ['card', 'Card terminal / POS'],
      ] satisfies [Method, string][],
    })}
    <div class="field">
      <label for="pos-paid">${method === 'cash' ? 'Cash received (₦)' : 'Amount confirmed (₦)'}</label>
      <input
        id="pos-paid"
        name="paid"
        inputmode="decimal"
        autocomplete="off"
        required
        ?readonly=${method !== 'cash'}
        .value=${live(paid ?? typed(due))}
      />
    </div>
    ${tick('confirmed', 'I have received and checked the full payment.', confirmed, true)}
    <div><button class="btn primary wide" type="submit">Save sale & get receipt</button></div>
  </form>`
}
