import type { About } from '../../core/features/feature'

export default {
  offers: { TavroStaff: ['sync'] },
  load: () => import('./opportunities'),
} satisfies About

declare global {
  /** The staff workspace adds its own. */
  interface StaffOffers {
    /**
     * Brings the directory of opportunities what staff have published. Asks at most every two minutes, unless `anew`
     * says that something has changed. Those that are over come once somebody has wanted them.
     */
    sync(anew?: boolean, withClosed?: boolean): Promise<void>
  }
  interface Window {
    TavroStaff?: StaffOffers
  }
}
