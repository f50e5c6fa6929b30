import { draftsFor } from '../core/forms/drafts'

/** What stands in the message boxes of the chats, by conversation: `group:` and the group's id, or `direct:` and the chat's. */
export const chatDrafts = draftsFor<string>('chat')
