import type { About } from '../../core/features/feature'

export default {
  taps: ['data-push'],
  adds: ['me', 'notice-settings'],
  load: () => import('./settings'),
  watch: () => import('./device'),
} satisfies About
