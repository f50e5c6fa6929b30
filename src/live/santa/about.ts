import type { About } from '../../core/features/feature'

export default {
  watch: () => import('./watch'),
  watchFor: 'everybody',
  taps: ['data-santa-preview', 'data-santa-broadcast'],
  offers: { TavroSanta: ['play'] },
  load: () => import('./panel'),
} satisfies About
