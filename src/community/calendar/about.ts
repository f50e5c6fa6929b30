import type { About } from '../../core/features/feature'

export default {
  places: {
    calendar: {
      address: '#calendar',
      item: '#event-',
      narrow: true,
      search: [
        '📅',
        'Festivals & events',
        'Dates, countdowns and homecomings',
        'calendar festival events homecoming meeting dates',
        50,
      ],
    },
  },
  taps: ['cal-*'],
  load: () => import('./calendar'),
  watch: () => import('./next-event'),
  watchFor: 'everybody',
  finds: () => import('./find'),
  hears: { challenges: ['tav_calendar_news'] },
} satisfies About
