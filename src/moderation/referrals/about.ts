import type { About } from '../../core/feature'

export default {
  watch: () => import('./referrals'),
  watchFor: 'everybody',
} satisfies About
