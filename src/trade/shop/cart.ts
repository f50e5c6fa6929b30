import { sell } from './data'
import { attempt, begin, change, itemNamed, keepPending, read, say, showSold, till, UNPAID } from './record'
import {
  type Checkout,
  checkPaid,
  checkQuantity,
  explain,
  isInStock,
  isRefused,
  linesOf,
  total,
  typed,
  withOneMore,
} from './rules'

export function addToCart(id: string): void {
  const item = itemNamed(id)
  if (!item || till.pending) return
  attempt(() => change({ cart: withOneMore(till.cart, item), status: '', failure: false }))
}

const BEGINNING = { typing: null, payment: UNPAID }

export const dropLine = (id: string) =>
  change({ ...BEGINNING, cart: till.cart.filter((line) => line.id !== id) })

export const clearSale = () => change({ ...BEGINNING, cart: [], step: 'items' })
export const backToItems = () => change({ ...BEGINNING, step: 'items' })

export function reviewSale(): void {
  if (!till.cart.length) return
  begin({ ...BEGINNING, step: 'payment' })
}

export const retry = () => till.pending && checkout(till.pending)

/** The line follows what is typed as long as it can be sold. */
export function typeQuantity(id: string, text: string): void {
  till.typing = { id, text }
  attempt(() => {
    checkQuantity(text, itemNamed(id))
    const cart = till.cart.map((line) => (line.id === id ? { ...line, quantity: text.trim() } : line))
    // Refuses more than a sale may come to, while the line can still be put right.
    total(cart)
    const before = till.payment
    const isTotal = before.paid === typed(total(till.cart)) || before.method !== 'cash'
    change({
      cart,
      payment: { ...before, confirmed: false, ...(isTotal && { paid: null }) },
      status: '',
      failure: false,
    })
  })
}

/**
 * The field was left: a payment that was begun no longer fits. After a refusal the quantity from before stands there
 * again, and is not sold by the tap that left the field.
 */
export function leaveQuantity(id: string, text: string): void {
  typeQuantity(id, text)
  change({ typing: null, payment: till.failure ? { ...till.payment, confirmed: false } : UNPAID })
}

export function submitPayment(event: Event): void {
  event.preventDefault()
  attempt(() => {
    const { cart, typing, payment, branch } = till
    const isKept =
      !typing || cart.some(({ id, quantity }) => id === typing.id && quantity === typing.text.trim())
    if (!isKept || !cart.every(({ id, quantity }) => isInStock(quantity, itemNamed(id))))
      throw new Error('Check the item quantities before completing the sale.')
    if (!cart.length || !payment.confirmed) throw new Error('Add items and confirm you received payment.')
    const due = total(cart)
    void checkout({
      p_branch: branch || null,
      p_request: crypto.randomUUID(),
      p_items: cart.map(({ id, quantity, price_kobo }) => ({ id, quantity, price_kobo })),
      p_method: payment.method,
      p_paid: read('pos-paid', () => checkPaid(payment.paid ?? typed(due), payment.method, due)),
      p_customer: payment.customer.trim(),
    })
  })
}

/**
 * Sends a sale. Until somebody has answered, it stays pending and is sent again as it was: the backend stores it once.
 * What the backend has refused goes back into the cart.
 */
async function checkout(request: Checkout): Promise<void> {
  if (till.busy) return
  const { visit } = till
  keepPending(request)
  change({ busy: true, status: '', failure: false })
  try {
    const sale = await sell(request)
    if (visit !== till.visit) return
    showSold(sale)
    say('Sale saved. Your receipt is ready.')
  } catch (error) {
    if (visit !== till.visit) return
    if (isRefused(error as Error)) {
      keepPending(null)
      if (!till.cart.length) takeBack(request)
      say(explain(error as Error), true)
    } else {
      say(`${explain(error as Error)} Retry the same sale to check whether it was saved.`, true)
    }
  }
  change({ busy: false })
}

/** The page was loaded anew since, and the cart went with it. */
function takeBack(request: Checkout): void {
  const { p_customer: customer, p_method: method, p_paid } = request
  const paid = method === 'cash' ? typed(p_paid) : null
  change({
    cart: linesOf(request, till.data?.products ?? []),
    step: 'payment',
    payment: { customer, method, paid, confirmed: false },
  })
}
