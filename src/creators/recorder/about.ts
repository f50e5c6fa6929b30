import type { About } from '../../core/features/feature'

export default {
  offers: { TavroRecorder: ['start', 'stop'] },
  load: () => import('./recorder'),
} satisfies About
