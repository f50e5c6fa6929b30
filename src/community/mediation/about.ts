import type { About } from '../../core/features/feature'

export default {
  places: {
    ground: {
      address: '#common-ground',
      section: 'commonGroundView',
      opener: 'openGround',
      icon: 'settle',
      search: [
        '🤝',
        'Settle a matter',
        'Talk privately. Hear both sides. Agree on a way forward.',
        'common ground quarrel dispute mediation agreement neighbours fight trouble problem borrowed owe elder',
        180,
      ],
    },
  },
  taps: [
    ...['data-ground', 'data-ground-open', 'data-ground-claim', 'data-ground-review', 'data-ground-jump'],
    ...['data-ref-action', 'data-ref-propose', 'data-ref-manage'],
  ],
  adds: ['me'],
  load: () => import('./mediation'),
  // Only a page that was opened by a reviewer's invitation has something to do here.
  watch: () =>
    location.search.includes('review=') ? import('./invitation') : Promise.resolve({ default: {} }),
  watchFor: 'everybody',
} satisfies About

declare module '../../core/features/feature' {
  interface Community {
    openGround(): void
  }
}
