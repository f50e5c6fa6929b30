import type { About } from '../../core/features/feature'

export default {
  places: {
    'site-page': {
      who: 'everybody',
      item: '#page-',
      itemForm: /^[\w-]{1,80}$/,
      narrow: true,
      opener: 'openSitePage',
    },
  },
  // The editors' own page shows at once what they have published.
  events: ['tavro-site-published'],
  answers: { sitePageId: '' },
  watch: () => import('./pages'),
  watchFor: 'everybody',
  hears: { challenges: ['tav_site_edition'] },
} satisfies About

declare module '../../core/features/feature' {
  interface Community {
    openSitePage(id: string): void
    /** The page that is open, or empty. */
    readonly sitePageId: string
  }
}
