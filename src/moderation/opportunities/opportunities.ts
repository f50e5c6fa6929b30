import type { Feature } from '../../core/features/feature'
import { state } from '../../core/state'
import { MINUTE } from '../../lib/time'
import { expose } from '../../ui/expose'

let askedAt = 0
let wantsClosed = false

expose('TavroStaff', {
  async sync(anew = false, withClosed = false) {
    if (withClosed && !wantsClosed) [wantsClosed, askedAt] = [true, 0]
    // The directory asks for them when it opens.
    if (!state.sb || !window.TavroOpportunities || (!anew && Date.now() - askedAt < 2 * MINUTE)) return
    askedAt = Date.now()
    const p_closed = wantsClosed
    const [{ data, error }, published] = await Promise.all([
      state.sb.rpc('tav_staff_public_opportunities', { p_closed }),
      p_closed ? null : state.sb.rpc('tav_staff_opportunities_published'),
    ])
    // Meanwhile the member looked for those that are over: the answer with them may have been faster.
    if (p_closed !== wantsClosed) return
    // What it showed last stays when it could not be read, and the next look asks again.
    if (error) askedAt = 0
    else window.TavroOpportunities.setStaffEntries(data as never, published?.data ?? undefined)
  },
})

/** What staff publish for those who look for training, work or funding; "Learn" shows it, to visitors too. */
export default {} satisfies Feature
