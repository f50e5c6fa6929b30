import type { About } from '../../core/features/feature'

export default {
  memberTaps: ['data-member-groups-all', 'data-member-groups-room', 'data-tav-open-groups'],
  links: ['#groups'],
  offers: { TavroMemberGroups: ['manage', 'sync'] },
  load: () => import('./groups'),
  watch: () => import('./alerts'),
} satisfies About
