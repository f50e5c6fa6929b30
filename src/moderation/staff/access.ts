import type { Feature } from '../../core/features/feature'
import { whenTold } from '../../core/news/told'
import { render } from '../../core/page/frame'
import { loadMe } from '../../core/people/me'
import { state } from '../../core/state'
import { MINUTE, ms } from '../../lib/time'
import { forgetLimits, limitsInMe } from './my-limits'

// Duties that are given, changed or ended reach the open page of their member.
whenTold(
  'staff',
  async (isNews) => {
    if (isNews) await readAnew()
    awaitEnd()
  },
  MINUTE,
  { asksFirst: false },
)

const readAnew = () => loadMe().then(render)

let ending: ReturnType<typeof setTimeout> | undefined
function awaitEnd(): void {
  clearTimeout(ending)
  const left = ms(state.staff.expires_at) - Date.now()
  // Timers hold 24 days at most; whose access lasts longer will have opened the page anew.
  if (left > 0 && left < 2 ** 31) ending = setTimeout(readAnew, left + 1000)
}

export default { adds: { me: [1, limitsInMe] }, signedOut: forgetLimits } satisfies Feature
