import { renderPlace } from '../../core/page/frame'
import { expose } from '../../ui/expose'
import { OPPORTUNITIES } from './records/all'
import { fromStaff, type Opportunity, type StaffRow, type Wanted } from './rules'

/** What the member looks for stays until the page is loaded anew. */
export const wanted: Wanted = { words: '', section: 'all', region: 'all', mode: 'current' }

export function want(more: Partial<Wanted>): void {
  Object.assign(wanted, more)
  if (more.mode && !['current', 'open'].includes(more.mode)) {
    void window.TavroStaff?.sync(false, true).catch(() => {})
  }
  renderPlace()
}

let listed: Opportunity[] = OPPORTUNITIES
export const programmes = () => listed

const TavroOpportunities = {
  /** Shows what staff publish behind the directory's own entries, in the place of what they had published before. */
  setStaffEntries(rows: StaffRow[] | null): void {
    listed = [...OPPORTUNITIES, ...(rows ?? []).map(fromStaff)]
    renderPlace()
  },
}

declare global {
  interface Window {
    TavroOpportunities?: typeof TavroOpportunities
  }
}
expose('TavroOpportunities', TavroOpportunities)
