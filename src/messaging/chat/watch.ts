import type { Feature } from '../../core/features/feature'
import { chat, forgetChat } from './record'
import { unreadTotal } from './rules'
import { followThreads, stopFollowing } from './threads'

/** Awake on every page: the count in the header, and a card for what is new. */
export default {
  everywhere: followThreads,
  counts: {
    chat: () => {
      const unread = unreadTotal(chat.threads)
      return unread > 99 ? '99+' : unread
    },
  },
  words: {
    chat: () => {
      const unread = unreadTotal(chat.threads)
      const words = `${unread} unread messages`
      return unread
        ? { label: `Chats, ${words}`, title: `Open chats · ${words}` }
        : { label: 'Chats', title: 'Open chats' }
    },
  },
  signedOut() {
    stopFollowing()
    forgetChat()
  },
} satisfies Feature
