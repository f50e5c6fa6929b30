export type Kind = 'dj-request' | 'creator-review' | 'chat' | 'host-request' | 'post' | 'prize' | 'follow'

export interface Notice {
  id: string
  kind: Kind
  title: string
  /** What it leads to: a post, a video, a member, or a chat as `direct:<id>`. */
  about: string
  at: number
  unread: boolean
  /** Where it leads, if it says so itself. */
  lead: Lead | null
}

/** These wait for a decision; reading does not end them. */
export const isRequest = ({ kind }: Notice) =>
  kind === 'dj-request' || kind === 'host-request' || kind === 'follow'

interface Lead {
  icon: string
  /** The second line. */
  hint: string
  address: string
  /** The control's attributes, by which the feature that owns the place takes over. */
  action?: string
  open?: string
  chat?: string
}

/** Where a tap on the notice leads. A follow request has buttons of its own. */
export function leadOf({ kind, about, lead }: Notice): Lead {
  if (lead) return lead
  switch (kind) {
    case 'dj-request':
      return {
        icon: 'dj',
        hint: 'Open DJ Booth to approve or decline this show.',
        address: '#viveverove',
        action: 'viveverove',
      }
    case 'host-request':
      return {
        icon: 'live',
        hint: 'Open Tavro Live to review the request.',
        address: '#live',
        action: 'live',
      }
    case 'creator-review':
      return { icon: 'play', hint: 'Review video', address: '#creators', action: 'vantu' }
    case 'chat':
      return {
        icon: 'chat',
        hint: 'Open chat',
        address: `#tav-chat-${about.replace(':', '-')}`,
        chat: about,
      }
    case 'prize':
      return { icon: 'prizes', hint: 'Open My prizes', address: '#my-prizes', action: 'pz-open-me' }
    default:
      return { icon: 'reply', hint: 'Open the conversation', address: `#post-${about}`, open: about }
  }
}

export function titleOf({ kind, title }: Notice): string {
  if (kind === 'follow') return `${title} wants to follow you`
  if (kind === 'host-request') return `${title} requested to go live`
  if (kind === 'dj-request') return `DJ show approval requested: ${title}`
  return title
}
