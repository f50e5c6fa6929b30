import { draftOf, keepDraft } from '../../core/forms/drafts'
import type { SectionId } from './rules'

/** What the room shows: the home, a class, or one of its sections. */
export interface Route {
  id: string | null
  section: SectionId | ''
}
export const HOME: Route = { id: null, section: '' }

// It outlives a reload, which phones do by themselves, and the way to the payment page. Whoever has followed a link to
// another place wants to be there.
const PLACE = 'classroom'
export function keptRoute(): Route | undefined {
  const kept = draftOf<Route & { behind: string }>(PLACE)
  return ['', kept?.behind].includes(location.hash) ? kept : undefined
}
export const keepRoute = (route: Route | null) =>
  keepDraft(PLACE, route && { ...route, behind: location.hash })
