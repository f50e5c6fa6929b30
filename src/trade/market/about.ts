import type { About } from '../../core/features/feature'

export default {
  places: {
    market: {
      address: '#buy-sell',
      also: ['#artisans', 'artisans'],
      menu: [100, 'Buy&Sell'],
      preview: [
        'Buy&Sell',
        'Buy, sell and discover goods in your community.',
        'Sign in to view listings, contact sellers and list your goods. Check product details and sellers before paying.',
      ],
      search: [
        '🛍️',
        'Buy&Sell',
        'Buy, sell and discover goods in your community.',
        'buy sell market shop trade price goods items cocoa timber food yam goat clothes',
        170,
      ],
    },
  },
  load: () => import('./market'),
} satisfies About
