import type { About } from '../../core/features/feature'

export default {
  places: {
    live: {
      address: '#live',
      menu: [10, 'Tavro Live'],
      preview: [
        'Tavro Live',
        'Meet your community in live video meetings.',
        'Sign in to request hosting approval, join a meeting, share your screen or take part in the conversation.',
      ],
      search: [
        '🔴',
        'Tavro Live',
        'Live classes and talks',
        'live class video meeting stream teach lesson',
        30,
      ],
    },
    // A visitor who follows a link to a session stays there, and is asked to sign in.
    session: { who: 'everybody', item: '#live-', opener: 'openLiveMeeting' },
  },
  owner: { live: ['community', 20, 'Open Tavro Live'] },
  taps: [
    'live-*',
    'lc-*',
    'share-live',
    'data-live-review',
    'data-mi',
    'data-private-copy',
    'data-private-retry',
    'data-private-share',
  ],
  // Whoever has been in the Digital Classroom finds the whole view at the first visit.
  events: ['tavro-classroom-opened'],
  adds: ['reported'],
  offers: { TavroCommunity: ['refreshLive', 'refreshLiveAccess'] },
  answers: { isLiveHost: false, canStartNewLive: false, liveStartAccess: null, liveClasses: [] },
  load: () => import('./sessions'),
  finds: () => import('./find'),
  hears: { live: ['live_sessions', 'hosts', 'live_comments', 'live_mutes'] },
} satisfies About

declare module '../../core/features/feature' {
  interface Community {
    openLiveMeeting(id: string): void
  }
}
