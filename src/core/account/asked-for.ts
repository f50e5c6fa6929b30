import { keep, recall } from '../../ui/storage'
import { addressNow, openAddress } from '../features/places'

// A visitor who asks for a place for members signs in first, and the way goes on from there: in this tab, or in the one
// that the e-mailed link opens.

const KEY = 'tavro-asked-for'

/** Called while the place still stands in `state`. */
export const rememberPlace = () => keep(KEY, addressNow(location.hash))
export const forgetPlace = () => keep(KEY, null)

export function leadOn(): void {
  openAddress(recall(KEY) ?? '')
  forgetPlace()
}
