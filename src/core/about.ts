import type { About } from './features/feature'

export default {
  ahead: true,
  places: {
    privacy: {
      who: 'everybody',
      address: '#privacy',
      narrow: true,
      menu: [110, 'Privacy & Community Rules'],
      search: [
        '🔒',
        'Privacy & community rules',
        'Your information and our community standards',
        'privacy data policy report complain abuse insult safety children',
        140,
      ],
    },
    rules: { who: 'everybody', address: '#rules', section: 'privacyView', narrow: true },
    members: { who: 'moderators', tool: [50, 'Members'] },
  },
  entries: {
    search: { menu: [130, 'Search'] },
    me: {
      menu: [140, 'Me'],
      search: [
        '👤',
        'Me',
        'Your details, profile photo and prizes',
        'me my profile photo picture account details change name phone number password settings notifications email e-mail alerts delete leave sign in log out register install app',
        120,
      ],
    },
    feedback: { menu: [150, 'Feedback'] },
    'sign-out': { menu: [160, 'Sign out'], ids: { menu: 'signOutBtn' } },
  },
  owner: { members: ['people', 30, 'Member directory'] },
  taps: ['code-back', 'mfa-cancel', 'copy-members', 'install-close', 'sign-out'],
  memberTaps: ['data-cat', 'search', 'feedback', 'data-feedback-open', 'install'],
  links: ['#sign-in='],
  answers: { searchData: { threads: [], replies: [], people: [], sessions: [], rooms: [] } },
  load: () => import('./later'),
} satisfies About
