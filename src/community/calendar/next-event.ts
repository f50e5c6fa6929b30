import { html } from 'lit-html'
import type { Feature } from '../../core/features/feature'
import { go, redrawAdditions } from '../../core/page/frame'
import { MINUTE, SECOND } from '../../lib/time'
import { poll } from '../../ui/poll'
import { clock } from './clock'
import { readNext } from './data'
import { dayOf, isOn, isPast, type TownEvent } from './rules'

// The event that is on or comes next, on everybody's home page.

let next: TownEvent | null = null
let wasOn = false

export function holdNext(event: TownEvent | null): void {
  const isSame = JSON.stringify(event) === JSON.stringify(next) && wasOn === Boolean(next && isOn(next))
  next = event
  wasOn = Boolean(event && isOn(event))
  if (!isSame) redrawAdditions()
}

async function look(): Promise<void> {
  const found = await readNext()
  if (found !== undefined) holdNext(found)
}
poll(look, 10 * MINUTE)

/** It begins, or gives way to the one after it. */
setInterval(() => {
  if (!next || document.hidden) return
  if (isPast(next)) {
    holdNext(null)
    void look()
  } else if (isOn(next) !== wasOn) holdNext(next)
}, SECOND)

const card = () =>
  next &&
  html`<div id="calHomeSlot">
    <button class="slim cal-next" type="button" data-action="calendar" data-cal-focus=${next.id}>
      <span class="kicker">${wasOn ? 'HAPPENING NOW' : 'COMING UP IN ARKELO'}</span><b>${next.title}</b>
      <small>${dayOf(next.startsAt)}${next.place ? ` · ${next.place}` : ''}</small>
      <span class="go">See the calendar →</span>
      <span class="end" aria-hidden="true">${clock(next)}</span>
    </button>
  </div>`

export default {
  refresh: look,
  adds: { 'home-top': [10, card] },
  taps: { 'data-cal-focus': (id) => go('calendar', id) },
} satisfies Feature
