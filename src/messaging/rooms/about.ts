import type { About } from '../../core/features/feature'

export default {
  taps: ['chat-*', 'data-chat-alert'],
  links: ['#chat-'],
  offers: { TavroChatRooms: ['render'] },
  answers: { chatContext: { room: null, groups: [] } },
  load: () => import('./rooms'),
  watch: () => import('./alerts'),
  finds: () => import('./find'),
  hears: {
    forum: ['threads'],
    chat: ['chat_messages', 'chat_groups', 'chat_group_members', 'chat_reports', 'chat_mutes'],
  },
} satisfies About
