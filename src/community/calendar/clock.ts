import { html } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { SECOND } from '../../lib/time'
import { draw } from '../../ui/draw'
import { countdown, type TownEvent } from './rules'
import './clock.css'

/** What is left until an event; the page's ticker draws it alone, so nothing beside it is touched. */
export const clock = ({ id, startsAt, endsAt }: TownEvent) =>
  html`<span class="countdown" data-cd=${id} data-starts=${startsAt} data-ends=${endsAt ?? ''} ${ref(tick)}></span>`

function tick(element?: Element): void {
  if (!(element instanceof HTMLElement)) return
  const { starts, ends } = element.dataset
  const left = countdown({ startsAt: Number(starts), endsAt: ends ? Number(ends) : null })
  draw(
    element,
    typeof left === 'string'
      ? html`<em>${left}</em>`
      : left.map(([number, unit]) => html`<span><b>${number}</b>${unit}</span>`),
  )
}

setInterval(() => {
  if (!document.hidden) for (const one of document.querySelectorAll('[data-cd]')) tick(one)
}, SECOND)
