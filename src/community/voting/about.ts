import type { About } from '../../core/features/feature'

// Voting is ready and not open yet: no menu, address or control leads here. `npm run dev` shows it at /test/voting.html.
export default {
  places: {
    voting: {
      who: 'everybody',
      address: '#community-voting',
      item: '#vote-',
      closed: true,
      section: 'communityVotingView',
      opener: 'openVoting',
      narrow: true,
    },
  },
  memberTaps: ['voting'],
  load: () => import('./voting'),
} satisfies About

declare module '../../core/features/feature' {
  interface Community {
    /** With the id of a poll it shows that one alone. */
    openVoting(poll?: string): void
  }
}
