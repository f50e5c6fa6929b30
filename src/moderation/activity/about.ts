import type { About } from '../../core/feature'

export default {
  places: {
    activity: { who: 'moderators', tool: [40, 'Activity'] },
  },
  load: () => import('./activity'),
} satisfies About
