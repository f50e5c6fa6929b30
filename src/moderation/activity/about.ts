import type { About } from '../../core/features/feature'

export default {
  places: {
    activity: { who: 'moderators', tool: [40, 'Activity'] },
  },
  owner: { activity: ['website', 40, 'Website activity'] },
  taps: ['act-*'],
  load: () => import('./activity'),
} satisfies About
