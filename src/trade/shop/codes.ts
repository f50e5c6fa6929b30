import { html } from 'lit-html'
import { byId } from '../../ui/draw'
import { attempt, change, say, till } from './record'
import { codeOf, isSameCode, withOneMore } from './rules'
import { TavroScanner } from './scanner'
import { openItem, openStock, putCode } from './stock-forms'

/** What a code is looked up for: to sell the item, or to count it. */
export type Mode = 'sale' | 'stock'

const fieldOf = (mode: string) => byId<HTMLInputElement>(`pos-code-${mode}`)

/** Where a code is typed, or sent by a scanner that acts as a keyboard: it ends with Enter. */
export const codeBar = (mode: Mode) => html`<div class="field">
  <label for="pos-code-${mode}">Scan barcode / item code</label>
  <input
    id="pos-code-${mode}"
    maxlength="40"
    autocomplete="off"
    placeholder="Click here and scan, or type the code"
    @keydown=${(event: KeyboardEvent) => {
      if (event.key !== 'Enter') return
      event.preventDefault()
      useTyped(mode)
    }}
  />
  <div class="row-of">
    <button class="btn" type="button" data-pos="use-code" data-mode=${mode}>Use code</button>
    <button class="btn" type="button" data-pos="camera-code" data-mode=${mode}>Scan with camera / photo</button>
  </div>
  <small>Scanner: tap the code field, then scan. Camera: use the button above.</small>
</div>`

export function useTyped(mode: Mode): void {
  if (till.busy || till.loading) return
  const input = fieldOf(mode)!
  useCode(input.value, mode)
  // The next scan types over what is left.
  if (till.failure) input.select()
  else input.value = ''
}

export const scanCode = (mode: Mode) => TavroScanner.open((code) => useCode(code, mode))

function useCode(value: string, mode: Mode): void {
  attempt(() => {
    const code = codeOf(value)
    if (till.form?.kind === 'product') return putCode(code)
    const [item, another] = till.data?.products.filter(({ sku }) => isSameCode(sku, code)) ?? []
    if (another)
      throw new Error(
        'More than one item uses this code. Find the item by name and give each item a different code.',
      )
    if (!item) {
      openItem(null, code)
      return say('New barcode. Add the item name, price and opening stock, then save.')
    }
    if (mode === 'stock') {
      openStock(item.id)
      return say('Item found. Enter the quantity received or the total counted.')
    }
    if (!item.active) throw new Error('This item is hidden from sales. Edit it under My stock first.')
    if (item.stock <= 0)
      throw new Error('This item is out of stock at the selected branch. Receive stock first.')
    change({ cart: withOneMore(till.cart, item), status: '', failure: false })
    fieldOf('sale')?.focus()
  })
}
