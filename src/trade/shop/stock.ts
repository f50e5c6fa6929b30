import { html, nothing } from 'lit-html'
import { codeBar } from './codes'
import { foundItems, searchField } from './items'
import { till } from './record'
import { figure, format, type Item, time } from './rules'

export const branchName = () => till.data!.branch?.name || 'Main shop'

export function stockView() {
  const { products, movements } = till.data!
  return html`<section class="stack">
    <div class="row-of">
      <h2>My stock · ${branchName()}</h2>
      <button class="btn primary push" type="button" data-pos="add-product">+ Add item</button>
    </div>
    ${codeBar('stock')}${searchField('posStockSearch', 'Name or item code')}
    ${foundItems(itemRow, 'No items found. Add your first item to start selling.')}
    <details class="card">
      <summary>Recent stock changes</summary>
      ${
        movements.length
          ? html`<ul class="pos-rows">
              ${movements.map(
                ({ product_id, before_stock, after_stock, reason, created_at }) => html`<li>
                  <div>
                    <span
                      ><b>${products.find(({ id }) => id === product_id)?.name ?? 'Item'}</b> ·
                      ${figure(before_stock)}→${figure(after_stock)}</span
                    >
                    <small>${reason} · ${time(created_at)}</small>
                  </div>
                </li>`,
              )}
            </ul>`
          : html`<p>No stock changes yet.</p>`
      }
    </details>
  </section>`
}

const itemRow = ({ id, name, active, price_kobo, unit, sku, stock, low_stock }: Item) => html`<li>
  <div>
    <b>${name}${active ? '' : ' · Hidden from sales'}</b>
    <small>${format(price_kobo)} per ${unit}${sku ? ` · ${sku}` : ''}</small>
    <span class=${stock <= low_stock ? 'pos-low' : ''}
      >${figure(stock)} ${unit} in stock${stock <= low_stock ? ' · Low stock' : nothing}</span
    >
  </div>
  <div class="row-of">
    <button class="btn" type="button" data-pos="stock-count" data-id=${id} aria-label="Stock in / count ${name}">
      Stock in / count
    </button>
    <button class="btn" type="button" data-pos="edit-product" data-id=${id} aria-label="Edit ${name}">Edit</button>
  </div>
</li>`
