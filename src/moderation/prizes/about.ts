import type { About } from '../../core/features/feature'

export default {
  places: {
    'prize-rules': {
      address: '#prize-rules',
      search: [
        '🏆',
        'Voice of the Month prizes',
        'How to win the monthly cash prizes',
        'prizes win money points voice of the month rules',
        90,
      ],
    },
    prizes: { who: 'admins', address: '#prizes', tool: [20, 'Prizes'], ids: { me: 'regPrizesBtn' } },
  },
  taps: ['pz-*'],
  links: ['#my-prizes'],
  adds: ['me'],
  answers: { monthlyPrizes: null },
  answersFor: 'everybody',
  load: () => import('./prizes'),
  watch: () => import('./notices'),
  hears: { challenges: ['member_notices', 'prize_settings'] },
} satisfies About
