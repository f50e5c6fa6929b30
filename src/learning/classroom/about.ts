import type { About } from '../../core/features/feature'

export default {
  entries: {
    'classes-waiting': { who: 'moderators', icon: 'classroom', tool: [35, 'Classes to approve'] },
  },
  taps: ['data-dc', 'classes-waiting'],
  memberTaps: ['data-dc-open', 'classroom'],
  links: ['#class-'],
  offers: { TavroDigitalClassroom: ['open', 'close'] },
  load: () => import('./classroom'),
  watch: () => import('./awake'),
} satisfies About
