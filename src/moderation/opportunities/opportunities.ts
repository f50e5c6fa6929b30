import type { Feature } from '../../core/features/feature'
import { state } from '../../core/state'
import { MINUTE } from '../../lib/time'
import { expose } from '../../ui/expose'

let askedAt = 0

expose('TavroStaff', {
  async sync(anew = false) {
    if (!state.sb || (!anew && Date.now() - askedAt < 2 * MINUTE)) return
    askedAt = Date.now()
    const { data, error } = await state.sb.rpc('tav_staff_public_opportunities')
    const directory = (window as { TavroOpportunities?: { setStaffEntries(rows: unknown): void } })
      .TavroOpportunities
    // What it showed last stays when it could not be read.
    if (!error) directory?.setStaffEntries(data ?? [])
  },
})

/** What staff publish for those who look for training, work or funding; "Learn" shows it, to visitors too. */
export default {} satisfies Feature
