import { html, nothing } from 'lit-html'
import type { Feature } from '../../core/features/feature'
import { whenTold } from '../../core/news/told'
import { render } from '../../core/page/frame'
import { state } from '../../core/state'
import { MINUTE } from '../../lib/time'
import { icon } from '../../ui/icon'
import { keptRoute } from './route'
import { reviewsClasses } from './standing'

/** How many classes wait for a reviewer. */
let waiting = 0

async function countWaiting(): Promise<void> {
  const before = waiting
  waiting = reviewsClasses() ? await readCount() : 0
  if (waiting !== before) render()
}

async function readCount(): Promise<number> {
  const { count, error } = await state
    .sb!.from('dc_classes')
    .select('id', { count: 'exact', head: true })
    .eq('approved', false)
    .eq('archived', false)
  if (error) throw error
  return count ?? 0
}
whenTold('classes', countWaiting, MINUTE, { asksFirst: false })

// The phone has loaded the page anew, or the member comes back from paying: on with the class that was open.
const route = keptRoute()
if (route) void window.TavroDigitalClassroom.open(route.id ?? undefined, route.section)

/** Staff who decide about classes have no moderator tools. */
const staffLine = (className: string) =>
  waiting && !state.isModerator
    ? html`<button class=${className} type="button" data-action="classes-waiting"
        >${icon('classroom')}Classes to approve<span class="push soft">${waiting}</span></button
      >`
    : nothing

export default {
  counts: { 'classes-waiting': () => waiting },
  waits: () => waiting,
  adds: { menu: staffLine },
  refresh: () => countWaiting().catch(() => {}),
} satisfies Feature
