import type { About } from '../core/features/feature'

export default {
  places: {
    games: {
      cat: 'events',
      also: ['#games'],
      menu: [120, 'Games'],
      stays: true,
      search: ['🎮', 'Games', 'Word search, Ludo and Whot', 'games ludo whot word search play', 80],
    },
  },
  load: () => import('./games'),
  watch: () => import('./shared/access'),
  watchFor: 'everybody',
} satisfies About
