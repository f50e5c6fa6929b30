import type { About } from '../../core/features/feature'

export default {
  places: {
    challenge: { address: '#challenge' },
  },
  taps: ['ch-*'],
  load: () => import('./challenges'),
  watch: () => import('./strip'),
  watchFor: 'everybody',
  hears: { challenges: ['challenges', 'challenge_entries'] },
  hearsAsMember: ['challenge_entries'],
} satisfies About
