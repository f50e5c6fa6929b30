import type { About } from '../../core/features/feature'

export default {
  places: {
    activity: { who: 'moderators', tool: [40, 'Activity'] },
  },
  load: () => import('./activity'),
} satisfies About
