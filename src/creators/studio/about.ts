import type { About } from '../../core/features/feature'

export default {
  memberTaps: ['data-studio-open'],
  load: () => import('./studio'),
} satisfies About
