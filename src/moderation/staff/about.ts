import type { About } from '../../core/features/feature'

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
  load: () => import('./staff'),
  watch: () => import('./access'),
} satisfies About

declare module '../../core/features/feature' {
  interface Community {
    openStaff(): void
  }
}
