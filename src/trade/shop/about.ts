import type { About } from '../../core/features/feature'

// The till is ready and not open yet: no menu, address or control leads here, and `shop-counter` still leads home.
// `npm run dev` shows it at /test/shop.html.
export default {
  places: {
    pos: {
      who: 'everybody',
      address: '#shop-counter',
      closed: true,
      section: 'posView',
      opener: 'openSaleApp',
    },
  },
  memberTaps: ['shop-counter'],
  load: () => import('./shop'),
} satisfies About

declare module '../../core/features/feature' {
  interface Community {
    openSaleApp(): void
  }
}
