import type { About } from '../../core/features/feature'

export default {
  links: ['#meeting='],
  taps: ['data-mi', 'data-tavm'],
  adds: ['live-ways', 'session-people'],
  offers: { TavroMeetingLinks: ['openLink'] },
  load: () => import('./meeting'),
} satisfies About
