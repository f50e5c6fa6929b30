import type { About } from '../../core/features/feature'

// The arena is ready and not open yet: of the site's own pages only Community Voice, which waits as well, leads here.
// `npm run dev` shows it at /test/arena.html.
export default {
  places: {
    arena: {
      who: 'everybody',
      address: '#student-arena',
      item: '#arena-',
      closed: true,
      section: 'studentArenaView',
      opener: 'openArena',
      narrow: true,
    },
  },
  memberTaps: ['arena'],
  load: () => import('./arena'),
} satisfies About

declare module '../../core/features/feature' {
  interface Community {
    /** With the id of a competition it shows that one. */
    openArena(competition?: string): void
  }
}
