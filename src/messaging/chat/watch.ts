import type { Feature } from '../../core/features/feature'
import { settle } from '../../ui/settle'
import { chat, forgetChat } from './record'
import { type Thread, unreadTotal } from './rules'
import { followThreads, loadThreads, stopFollowing } from './threads'

/** All who have a chat with somebody hear of the new name in the same moment. */
const readNames = settle(() => setTimeout(loadThreads, Math.random() * 1700), 300)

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
  news: {
    profiles({ new: person }) {
      const isOld = ({ peer_id, name }: Thread) => peer_id === person.id && name !== person.display_name
      if (chat.threads.some(isOld)) readNames()
    },
  },
  signedOut() {
    stopFollowing()
    forgetChat()
  },
} satisfies Feature
