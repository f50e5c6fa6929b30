import type { Feature } from '../../core/feature'
import { render } from '../../core/frame'
import { loadMe } from '../../core/me'
import { uid } from '../../core/people'
import { state } from '../../core/state'
import { whenTold } from '../../core/told'
import { MINUTE, ms } from '../../lib/time'

// Duties that are given, changed or ended reach the open page of their member.

let ending: ReturnType<typeof setTimeout> | undefined
/** What the page has read when this member came is not read twice. */
let known: string | null = null

async function ask(): Promise<void> {
  if (known === uid()) {
    await loadMe()
    render()
  }
  known = uid()
  clearTimeout(ending)
  const left = ms(state.staff.expires_at) - Date.now()
  // Timers hold 24 days at most; whose access lasts longer will have opened the page anew.
  if (left > 0 && left < 2 ** 31) ending = setTimeout(ask, left + 1000)
}
whenTold('staff', ask, MINUTE)

export default {} satisfies Feature
