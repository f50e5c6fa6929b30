import type { About } from '../../core/features/feature'

export default {
  entries: { alerts: { who: 'everybody', header: [20, 'Alerts'] } },
  taps: ['alerts'],
  load: () => import('./inbox'),
  watch: () => import('./bell'),
} satisfies About
