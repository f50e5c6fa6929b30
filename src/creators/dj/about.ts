import type { About } from '../../core/features/feature'

export default {
  entries: {
    dj: {
      who: 'moderators',
      menu: [70, 'Tavro DJ Booth'],
      search: [
        '🎧',
        'Tavro DJ Booth',
        'Live music shows and the Music Studio',
        'dj music radio show studio beat',
      ],
    },
  },
  owner: { dj: ['community', 30, 'DJ Booth', '', 'TavroDJs.open'] },
  taps: ['dj'],
  offers: { TavroDJs: ['open'] },
  load: () => import('./dj'),
} satisfies About
