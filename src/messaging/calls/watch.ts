import type { Feature } from '../../core/features/feature'
import { whenTold } from '../../core/news/told'
import { profileComplete } from '../../core/people/rights'
import { invitations } from './data'
import { now } from './now'
import { isAlone } from './rules'

// Awake on every page: a call rings wherever the member is.

let ending: (() => void) | null = null

/** A call has the member to itself, until nobody else is left in it. */
export const isTaken = ({ call } = now) => Boolean(call && !(call.info && isAlone(call.info)))

/** Shows who calls, or takes the card away when they have given up. */
export async function lookForCalls(): Promise<void> {
  if (!profileComplete()) return
  if (now.call) return void now.follow?.()
  await ringIfCalled()
}

export async function ringIfCalled(): Promise<void> {
  const [first = null] = await invitations()
  if (isTaken() || (!first && !now.card)) return
  const { showCard } = await import('./incoming')
  showCard(first)
}

/** After a call. Whoever could not answer for want of a line still can, as long as it rings. */
export const lookAgain = (since = Date.now()): Promise<unknown> =>
  lookForCalls().catch(() => Date.now() - since < RINGS && setTimeout(lookAgain, 2500, since))
const RINGS = 45_000

export default {
  everywhere() {
    // A page in the background rings as well.
    if (!ending && profileComplete()) ending = whenTold('call', lookForCalls, 2500, { inBackground: true })
  },
  signedOut() {
    ending?.()
    ending = null
  },
} satisfies Feature
