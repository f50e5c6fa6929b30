import type { About } from '../../core/features/feature'
import type { StaffAccess } from '../../core/state'

export default {
  places: {
    staff: {
      address: '#staff',
      tool: [10, 'Staff workspace', 'Owner control centre'],
      shownTo: 'staff',
      opener: 'openStaff',
    },
  },
  memberTaps: ['data-staff-tab', 'data-owner-open', 'data-owner-tool'],
  offers: { TavroAdminControl: ['renderPanel', 'renderMyLimits'], TavroStaff: ['refresh'] },
  load: () => import('./staff'),
  watch: () => import('./access'),
} satisfies About

declare global {
  interface StaffOffers {
    /** Reads at once which duties the member holds. */
    refresh(): Promise<void>
    context(): { access: StaffAccess; tab: string }
  }
}

declare module '../../core/features/feature' {
  interface Community {
    openStaff(): void
  }
}
