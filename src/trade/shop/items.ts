import { html } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { field } from '../../ui/field'
import { change, till } from './record'
import { type Item, isNamed } from './rules'

export const searchField = (id: string, placeholder: string) =>
  field({
    name: id,
    type: 'search',
    label: 'Find an item',
    placeholder,
    value: till.query,
    typed: (query) => change({ query }),
  })

/** The items that the search finds. A shop has up to thousands: they are drawn again only when they or the search change. */
export const foundItems = (rowOf: (item: Item) => unknown, none: string, isListed = (_: Item) => true) =>
  guard([till.data!.products, till.query], () => {
    const items = till.data!.products.filter((item) => isListed(item) && isNamed(item, till.query))
    return items.length
      ? html`<ul class="pos-rows card">${repeat(items, ({ id }) => id, rowOf)}</ul>`
      : html`<p class="empty small">${none}</p>`
  })
