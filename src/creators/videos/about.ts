import type { About } from '../../core/features/feature'

export default {
  places: {
    vantu: {
      address: '#creators',
      also: ['#vantu'],
      item: '#vantu=',
      // A link that lost its end on the way leads to the library.
      itemForm: /^/,
      label: 'Arkelo Creators',
      menu: [40, 'Arkelo Creators'],
      preview: [
        'Arkelo Creators',
        'Meet Arkelo content creators and discover their published work.',
        'Sign in to explore the creator feed, follow creators and share your own videos.',
      ],
      search: [
        '🎬',
        'Arkelo Creators',
        'Meet Arkelo content creators and discover their published work.',
        'videos films clips channels watch',
        155,
      ],
    },
  },
  entries: {
    'creators-desk': { who: 'moderators', icon: 'vantu', tool: [35, 'Videos & payouts'] },
  },
  owner: {
    'video-review': ['media', 40, 'Review creator videos', 'vantu', 'TavroVantu.openReviewQueue'],
  },
  taps: ['creators-desk'],
  offers: {
    TavroVantu: ['sync', 'refresh', 'openReviewQueue', 'addLocalVideo'],
    TavroVantuUpload: ['open', 'close'],
    TavroCreatorReview: ['status', 'refresh'],
  },
  load: () => import('./videos'),
  watch: () => import('./waiting'),
  watchFor: 'moderators',
} satisfies About
