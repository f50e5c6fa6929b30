import type { About } from '../../core/features/feature'

export default {
  links: ['#meeting='],
  taps: ['data-tavm'],
  adds: ['live-ways', 'session-people'],
  offers: { TavroMeetingLinks: ['openLink'], TavroMeetingInvite: ['share'] },
  load: () => import('./meeting'),
} satisfies About
