import { html, nothing } from 'lit-html'
import { keptForm } from '../../core/forms/kept-form'
import { byId } from '../../ui/draw'
import { choice, field, named, tick } from '../../ui/field'
import { changeStock, saveItem } from './data'
import { attempt, change, itemNamed, type OpenForm, read, readStored, save, say, till } from './record'
import { codeOf, figure, isRefused, LONGEST, money, quantity, typed, UNITS } from './rules'
import { noteOpened, unsavedNote } from './unsaved'

type ItemForm = Extract<OpenForm, { kind: 'product' }>

const MOST_KOBO = 100_000_000_000

// What is typed outlives a reload, and so do the ids: what was stored without an answer is not stored twice.

const newItem = (code: string) => `new ${code}`
const itemFields = (id: string) =>
  keptForm(`shop item ${id}`, () => {
    const item = itemNamed(id)
    return {
      id: '',
      name: item?.name ?? '',
      price: item ? typed(item.price_kobo, 0) : '',
      unit: item?.unit ?? 'piece',
      stock: '0',
      low_stock: String(item?.low_stock ?? 5),
      sku: item?.sku ?? '',
      active: item?.active ?? true,
    }
  })
const stockFields = (id: string) =>
  keptForm(`shop stock ${till.branch} ${id}`, () => ({
    change: '',
    mode: 'add',
    quantity: '',
    /** The stock that the member saw when they typed the quantity. */
    expected: '',
    reason: '',
  }))

const openFields = () => {
  const form = till.form!
  if (form.kind === 'stock') return stockFields(form.id)
  return fieldsOf(form)
}

const fieldsOf = ({ id, isNew, code }: ItemForm) => itemFields(isNew ? newItem(code) : id)

/** The form of an item, or of a new one, perhaps with the code that led to it. */
export function openItem(id: string | null, code = ''): void {
  const fields = itemFields(id ?? newItem(code))
  if (!id) {
    // Stored after all, though nobody heard the answer.
    if (itemNamed(fields.values.id)) fields.forget()
    if (!fields.values.id) fields.put({ id: crypto.randomUUID() })
    if (code) fields.put({ sku: code })
  }
  noteOpened('item', { isTouched: Boolean(id) && fields.isTouched })
  change({ tab: 'stock', form: { kind: 'product', id: id ?? fields.values.id, isNew: !id, code } })
  byId('pos-name')?.focus()
}

/** The member comes back to the till, where they had left the form open. */
export function seeItemAgain(): void {
  const { form } = till
  if (form?.kind === 'product' && !form.isNew) noteOpened('item', fieldsOf(form))
}

export function openStock(id: string): void {
  const fields = stockFields(id)
  // Stored after all, as above.
  if (till.data?.movements.some((one) => one.id === fields.values.change)) fields.forget()
  if (!fields.values.change) fields.put({ change: crypto.randomUUID() })
  change({ tab: 'stock', form: { kind: 'stock', id, expected: itemNamed(id)?.stock ?? 0 } })
  byId('pos-quantity')?.focus()
}

export function closeForm(): void {
  openFields().forget()
  change({ form: null })
}

/** A code that was scanned while the form of an item is open. */
export function putCode(code: string): void {
  openFields().put({ sku: code })
  say('')
}

function take(event: Event): void {
  openFields().take(event)
  const { form } = till
  const { name } = event.target as HTMLInputElement
  if (form?.kind === 'stock' && name === 'quantity') {
    stockFields(form.id).put({ expected: String(form.expected) })
  }
}

export const formView = () => (till.form?.kind === 'stock' ? stockForm() : itemForm())

function itemForm() {
  const form = till.form as ItemForm
  const { isNew } = form
  const fields = fieldsOf(form)
  const { name, price, unit, stock, low_stock, sku, active } = fields.values
  return html`<form id="posProductForm" class="card stack" @input=${take} @submit=${submitItem}>
    <h2>${isNew ? 'Add item' : 'Edit item'}</h2>
    ${unsavedNote('item', fields)}
    ${field({
      name: 'name',
      id: 'pos-name',
      label: 'Item name',
      value: name,
      most: LONGEST.item.name,
      required: true,
      placeholder: 'For example: Cocoa beans',
    })}
    <div class="pair">
      ${amount('price', 'Selling price (₦)', price, '0.00')}
      ${choice({ name: 'unit', id: 'pos-unit', label: 'Sell by', value: unit, options: named(UNITS) })}
    </div>
    <div class="pair">
      ${isNew ? amount('stock', 'Opening stock', stock) : nothing}${amount('low_stock', 'Low stock alert at', low_stock)}
    </div>
    <div @keydown=${tidyCode}>
      ${field({
        name: 'sku',
        id: 'pos-sku',
        label: 'Barcode / item code (optional)',
        value: sku,
        most: LONGEST.item.sku,
        placeholder: 'Click here, then scan or type the code',
        below: html`<div>
          <button class="btn" type="button" data-pos="camera-code">Scan with camera / photo</button>
        </div>`,
      })}
    </div>
    ${
      isNew
        ? nothing
        : html`<div class="field">
            ${tick('active', 'Available for new sales', active)}
            <small>Use Stock in / count to change quantities. Past receipts keep their original prices.</small>
          </div>`
    }
    ${buttons('Save item')}
  </form>`
}

function stockForm() {
  const item = itemNamed(till.form!.id)
  if (!item) return nothing
  const fields = stockFields(item.id).values
  return html`<form id="posStockForm" class="card stack" @input=${take} @submit=${submitStock}>
    <div>
      <h2>${item.name}</h2>
      <p>Currently ${figure(item.stock)} ${item.unit} in stock</p>
    </div>
    ${choice({
      name: 'mode',
      id: 'pos-mode',
      label: 'What are you doing?',
      value: fields.mode,
      options: [
        ['add', 'Stock in — add a delivery'],
        ['count', 'Stock count — enter the actual total'],
      ],
    })}
    ${amount('quantity', `Quantity (${item.unit})`, fields.quantity, '0')}
    ${field({
      name: 'reason',
      id: 'pos-reason',
      label: 'Reason',
      value: fields.reason,
      required: true,
      least: 2,
      most: 160,
      placeholder: 'For example: New delivery or weekly stock count',
    })}
    <p class="notice">
      Stock in adds to your current quantity. Stock count replaces it with the total you counted. If a sale changes this
      stock while you count, you must refresh before saving.
    </p>
    ${buttons('Save stock')}
  </form>`
}

const amount = (name: string, label: string, value: string, placeholder?: string) =>
  field({ name, id: `pos-${name}`, label, value, placeholder, keys: 'decimal', required: true })

const buttons = (label: string) => html`<div class="actions">
  <button class="btn" type="button" data-pos="cancel">Cancel</button>
  <button class="btn primary" type="submit">${label}</button>
</div>`

/** A scanner ends with Enter, which would send the form. */
function tidyCode(event: KeyboardEvent): void {
  const { id, value } = event.target as HTMLInputElement
  if (event.key !== 'Enter' || id !== 'pos-sku') return
  event.preventDefault()
  attempt(() => {
    putCode(codeOf(value))
    byId('pos-name')?.focus()
  })
}

function submitItem(event: Event): void {
  event.preventDefault()
  attempt(() => {
    const form = till.form as ItemForm
    const { id, isNew } = form
    const fields = fieldsOf(form)
    const data = itemIn(form)
    void save(async () => {
      try {
        await saveItem(id, data)
      } catch (error) {
        if (isNew || !isRefused(error as Error)) throw error
        // Another device may have changed the item: what was typed here goes over that, and the rest stays.
        await readStored()
        if (itemNamed(id)?.updated_at === data.version) throw error
        await saveItem(id, itemIn(form))
      }
      fields.forget()
    }, 'Item saved.')
  })
}

function itemIn(form: ItemForm) {
  const { id, isNew } = form
  const { values } = fieldsOf(form)
  const price_kobo = read('pos-price', () => {
    const price = money(values.price)
    if (!price || price > MOST_KOBO) throw new Error('Enter a price above zero, up to ₦1 billion.')
    return price
  })
  return {
    branch_id: till.branch || null,
    name: values.name.trim(),
    unit: values.unit,
    price_kobo,
    low_stock: read('pos-low_stock', () => quantity(values.low_stock)) / 1000,
    stock: isNew ? read('pos-stock', () => quantity(values.stock)) / 1000 : 0,
    sku: values.sku.trim() && read('pos-sku', () => codeOf(values.sku)),
    active: isNew || values.active,
    version: itemNamed(id)?.updated_at ?? null,
  }
}

function submitStock(event: Event): void {
  event.preventDefault()
  attempt(() => {
    const { id, expected } = till.form as { id: string; expected: number }
    const fields = stockFields(id)
    const { values } = fields
    const request = {
      p_branch: till.branch || null,
      p_product: id,
      p_mode: values.mode,
      p_expected: Number(values.expected || expected),
      p_quantity: read('pos-quantity', () => quantity(values.quantity)) / 1000,
      p_reason: values.reason.trim(),
      p_id: values.change,
    }
    void save(async () => {
      try {
        await changeStock(request)
      } catch (error) {
        // The stock is another one than when it was counted: the old count must not replace it with the next tap.
        if (values.mode === 'count' && isRefused(error as Error)) fields.put({ quantity: '', expected: '' })
        throw error
      }
      fields.forget()
    }, 'Stock updated.')
  })
}
