import type { About } from '../../core/feature'

export default {
  offers: { TavroRecorder: ['start', 'stop'] },
  load: () => import('./recorder'),
} satisfies About
