import { keep, recall } from '../../ui/storage'
import { addressNow, openAddress, placeFor } from '../features/places'

// A visitor who asks for a place for members signs in first, and the way goes on from there: in this tab, or in the one
// that the e-mailed link opens.

const KEY = 'tavro-asked-for'

/** The place of this name, or the one that still stands in `state`. */
export const rememberPlace = (name?: string) =>
  keep(KEY, (name && placeFor(name)?.address) || addressNow(location.hash))

/** Whose session ended here, perhaps in another tab, goes on here: other tabs, and others on this device, asked for nothing. */
export const stayForNow = () => keep(KEY, addressNow(location.hash), 'tab')

export function forgetPlace(): void {
  keep(KEY, null)
  keep(KEY, null, 'tab')
}

export function leadOn(): void {
  openAddress(recall(KEY, 'tab') ?? recall(KEY) ?? '')
  forgetPlace()
}
