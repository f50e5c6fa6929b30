import type { About } from '../../core/features/feature'

export default {
  watch: () => import('./referrals'),
  watchFor: 'everybody',
} satisfies About
