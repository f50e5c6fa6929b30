import type { About } from '../../core/features/feature'

export default {
  taps: ['chat-*', 'data-chat-alert'],
  links: ['#chat-'],
  offers: { TavroChatRooms: ['render'] },
  load: () => import('./rooms'),
  watch: () => import('./alerts'),
  finds: () => import('./find'),
} satisfies About
