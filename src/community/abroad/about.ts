import type { About } from '../../core/features/feature'

export default {
  places: {
    'home-abroad': {
      address: '#home-abroad',
      showsPosts: true,
      search: [
        '🌍',
        'Home & Abroad',
        'Connect members at home and abroad',
        'abroad diaspora connect mentor skills meet people travel emigrants overseas london school groups',
        70,
      ],
    },
  },
  load: () => import('./abroad'),
} satisfies About
