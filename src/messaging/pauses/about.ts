import type { About } from '../../core/features/feature'

export default {
  taps: ['unmute'],
  adds: ['register-status', 'register-tools'],
  load: () => import('./pauses'),
  hears: { chat: ['chat_mutes'] },
} satisfies About
