import type { About } from '../core/features/feature'

export default {
  places: {
    review: { who: 'moderators', tool: [30, 'Reports & review'] },
  },
  taps: ['report-*', 'mod-*', 'rev-*', 'word-*'],
  adds: ['register-tools'],
  load: () => import('./moderation'),
  watch: () => import('./queue'),
  watchFor: 'moderators',
  hears: { safety: ['reports'] },
} satisfies About
