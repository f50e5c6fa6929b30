import { keep, recall } from '../../ui/storage'
import { addressNow, openAddress, placeFor } from '../features/places'

// A visitor who asks for a place for members signs in first, and the way goes on from there: in this tab, or in the one
// that the e-mailed link opens.

const KEY = 'tavro-asked-for'

/** The place of this name, or the one that still stands in `state`. */
export const rememberPlace = (name?: string) =>
  keep(KEY, (name && placeFor(name)?.address) || addressNow(location.hash))
export const forgetPlace = () => keep(KEY, null)

export function leadOn(): void {
  openAddress(recall(KEY) ?? '')
  forgetPlace()
}
