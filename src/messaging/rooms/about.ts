import type { About } from '../../core/features/feature'

// The rooms are drawn under the chats, which hide them: what members see of them is the alerts, the search and the moderators'
// pauses. A room in sight reads its messages, a hidden one asks for nothing.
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
