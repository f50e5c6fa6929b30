import type { About } from '../../core/features/feature'

// The directory is ready and not open yet: no menu, address or control leads here, and `artisans` still leads to the
// market. `npm run dev` shows it at /test/artisans.html.
export default {
  places: {
    artisans: { who: 'everybody', section: 'artisanView', opener: 'openArtisans' },
  },
  load: () => import('./artisans'),
} satisfies About

declare module '../../core/features/feature' {
  interface Community {
    openArtisans(): void
  }
}
