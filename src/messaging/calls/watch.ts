import type { Feature } from '../../core/features/feature'
import { wasTold, whenTold } from '../../core/news/told'
import { profileComplete } from '../../core/people/rights'
import { SECOND } from '../../lib/time'
import { prepareRoom } from '../../ui/room/prepare'
import { keep, recall } from '../../ui/storage'
import { invitations } from './data'
import { showCard } from './incoming'
import { now } from './now'
import { isAlone } from './rules'

// Awake on every page: a call rings wherever the member is.

let ending: (() => void) | null = null

/** A call has the member to itself, until nobody else is left in it. */
export const isTaken = ({ call } = now) =>
  Boolean(call && !(call.info && isAlone(call.info, call.isDeserted)))

/** Shows who calls, or takes the card away when they have given up. */
export async function lookForCalls(): Promise<void> {
  if (!profileComplete()) return
  if (now.call) return void now.follow?.()
  await ringIfCalled()
}

export async function ringIfCalled(): Promise<void> {
  const [first = null] = await invitations()
  if (isTaken() || (!first && !now.card)) return
  showCard(first)
}

/** After a call. Whoever could not answer for want of a line still can, as long as it rings. */
export const lookAgain = (since = Date.now()): Promise<unknown> =>
  lookForCalls().catch(() => Date.now() - since < RINGS && setTimeout(lookAgain, 2500, since))
const RINGS = 45_000

/**
 * What speaks once somebody answers is large, and a release may take it off the server while the page is open. Who takes
 * part in calls has it ahead, once for each release; the browser keeps it.
 */
async function fetchAhead(): Promise<void> {
  if (!wasTold('call') || recall(FETCHED) === import.meta.url) return
  const isHere = await import('./calls').then(prepareRoom, () => false)
  if (isHere) keep(FETCHED, import.meta.url)
}
const FETCHED = 'tavro-calls-fetched'

export default {
  everywhere() {
    if (ending || !profileComplete()) return
    // A page in the background rings as well.
    ending = whenTold('call', lookForCalls, 2500, { inBackground: true })
    setTimeout(fetchAhead, 20 * SECOND)
  },
  signedOut() {
    ending?.()
    ending = null
  },
} satisfies Feature
