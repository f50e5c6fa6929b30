import { redraw } from '../held'
import { OPPORTUNITIES } from './records/all'
import { fromStaff, type Opportunity, type StaffRow, type Wanted } from './rules'

/** What the member looks for stays until the page is loaded anew. */
export const wanted: Wanted = { words: '', section: 'all', region: 'all', mode: 'current' }

export function want(more: Partial<Wanted>): void {
  Object.assign(wanted, more)
  if (more.mode && !['current', 'open'].includes(more.mode)) {
    void window.TavroStaff?.sync(false, true).catch(() => {})
  }
  redraw()
}

let listed: Opportunity[] = OPPORTUNITIES
export const programmes = () => listed

/** What staff have published beyond the entries that came: of those that are over the texts come when somebody looks. */
let away = 0
export const total = () => listed.length + away

/** Shows what staff publish behind the directory's own entries, in the place of what they had published before. */
export function setStaffEntries(rows: StaffRow[] | null, published = 0): void {
  const entries = (rows ?? []).map(fromStaff)
  listed = [...OPPORTUNITIES, ...entries]
  away = Math.max(0, published - entries.length)
  redraw()
}
