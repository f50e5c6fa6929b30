import type { About } from '../../core/feature'

export default {
  taps: ['unmute'],
  adds: ['register-status', 'register-tools'],
  load: () => import('./pauses'),
} satisfies About
