import type { Feature } from '../../core/features/feature'
import { state } from '../../core/state'
import { MINUTE } from '../../lib/time'
import { expose } from '../../ui/expose'

let askedAt = 0

expose('TavroStaff', {
  async sync(anew = false) {
    // The directory asks for them when it opens.
    if (!state.sb || !window.TavroOpportunities || (!anew && Date.now() - askedAt < 2 * MINUTE)) return
    askedAt = Date.now()
    const { data, error } = await state.sb.rpc('tav_staff_public_opportunities')
    // What it showed last stays when it could not be read, and the next look asks again.
    if (error) askedAt = 0
    else window.TavroOpportunities.setStaffEntries(data as never)
  },
})

/** What staff publish for those who look for training, work or funding; "Learn" shows it, to visitors too. */
export default {} satisfies Feature
