import type { About } from '../../core/features/feature'

export default {
  watch: () => import('./watch'),
  watchFor: 'everybody',
  taps: ['data-santa-preview', 'data-santa-broadcast'],
  offers: { TavroSanta: ['play'] },
  load: () => import('./panel'),
  hears: { challenges: ['tav_santa_events'] },
} satisfies About
