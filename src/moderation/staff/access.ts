import type { Feature } from '../../core/features/feature'
import { whenTold } from '../../core/news/told'
import { render } from '../../core/page/frame'
import { loadMe } from '../../core/people/me'
import { MINUTE } from '../../lib/time'
import { forgetLimits, limitsInMe } from './my-limits'

// Duties that are given, changed or ended reach the open page of their member.
whenTold('staff', (isNews) => isNews && loadMe().then(render), MINUTE, { asksFirst: false })

export default { adds: { me: [1, limitsInMe] }, signedOut: forgetLimits } satisfies Feature
