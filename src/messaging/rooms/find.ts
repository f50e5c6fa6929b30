import type { Finder } from '../../core/features/feature'
import { matching } from '../../core/search/find'
import { chat, loadGroups } from './record'

/** The rooms, for the site search. */
export default [
  {
    name: 'Chatrooms',
    order: 30,
    async find(words, most) {
      if (chat.groupsLoaded !== true) await loadGroups()
      const open = chat.groups.filter((room) => !room.archived)
      const found = matching(open, (room) => `${room.name} ${room.blurb}`, words)
      return {
        count: found.length,
        rows: found.slice(0, most).map((room) => ({
          icon: '🗨️',
          title: room.name,
          line: room.blurb || 'Chatroom',
          address: `#chat-${room.slug}`,
        })),
      }
    },
  },
] satisfies Finder[]
