import type { About } from '../../core/features/feature'

export default {
  places: {
    calendar: {
      address: '#calendar',
      item: '#event-',
      search: [
        '📅',
        'Festivals & events',
        'Dates, countdowns and homecomings',
        'calendar festival events homecoming meeting dates party ceremony wedding burial funeral masquerade tickets',
        50,
      ],
    },
  },
  taps: [
    ...['data-cal-page', 'data-cal-refresh', 'data-cal-new', 'data-cal-cancel', 'data-cal-rsvp'],
    ...['data-cal-buy', 'data-cal-go', 'data-cal-not', 'data-cal-close', 'data-cal-edit'],
    ...['data-cal-publish', 'data-cal-del', 'data-cal-del-yes', 'data-cal-ics', 'data-cal-share'],
  ],
  load: () => import('./calendar'),
  watch: () => import('./next-event'),
  watchFor: 'everybody',
  finds: () => import('./find'),
  hears: { challenges: ['tav_calendar_news'] },
} satisfies About
