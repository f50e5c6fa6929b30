import { html } from 'lit-html'
import type { Feature } from '../../core/features/feature'
import { renderPlace } from '../../core/page/frame'
import { isMine } from '../../core/people/people'
import { isId } from '../../lib/ids'
import { SECOND } from '../../lib/time'
import { expose } from '../../ui/expose'
import { toast } from '../../ui/toast'
import {
  backToLive,
  hostCard,
  hostPanel,
  type Invitation,
  invitation,
  invitationFor,
  isReady,
  linkComes,
  privateMeeting,
  refreshInvitation,
  requestSession,
  shareInvitation,
  tokenOf,
} from '../invitation'
import '../live.css'
import { openId, sessionNamed } from '../record'
import { forgetLink, joinEntry, openLink, redrawOffer, takeLink } from './join'
import {
  command,
  followSession,
  forgetPeople,
  meeting,
  openPeople,
  peopleButton,
  refreshPeople,
} from './people'
import { endWaiting, waitFor } from './waiting'

// Meetings are private: guests come by a link, wait until the host admits them, and get their part there.

const REST = 10 * SECOND
let askedAt = 0

/** The member's own invitation, which came with a request to hold a session. */
const TavroMeetingLinks = {
  /** Takes a meeting link; false when it is none of this site. */
  openLink,
  get own(): Invitation | null {
    return invitation.own && { ...invitation.own }
  },
  forSession: invitationFor,
  /** Another text whenever something has become of it. */
  signature: () => JSON.stringify(invitation.own),
  hostCard,
  fields: () => linkComes,
  /** Asks for a session with the topic in the form's field `reason`. */
  request: (form: HTMLFormElement) => requestSession(String(new FormData(form).get('reason') ?? '')),
  /** Reads it anew, at most every ten seconds. What goes wrong is told to whoever insists. */
  async refresh(force = false): Promise<void> {
    if (!force && Date.now() - askedAt < REST) return
    askedAt = Date.now()
    await refreshInvitation().catch((error) => {
      if (force) throw error
    })
  },
  afterConfigure: () => TavroMeetingLinks.refresh(true),
}

export const TavroMeetingRoom = {
  /** What the database says of the session that is open; null until it has answered. */
  get state() {
    return meeting.state
  },
  refresh: refreshPeople,
  /** Lets a guest wait for the host of a session. */
  wait: (session: string) => (isId(session) ? waitFor(session) : undefined),
}

const TavroPrivateLive = {
  /** The invitation of a session, for its host. */
  hostPanel,
  /** Guests can come by it. */
  isReady,
  /** In place of a session that the member may not see. */
  joinView: (_session?: string) => html`${backToLive}${privateMeeting()}`,
  sync: renderPlace,
}

const TavroMeetingInvite = {
  /** Shares the invitation of the open session. */
  async share(): Promise<void> {
    const session = sessionNamed(openId())
    if (!session || !isMine(session.hostId)) return toast('Only the host can share this invitation.')
    const token = tokenOf(session.id)
    if (token) await shareInvitation(token)
    else toast('Open your meeting invitation to share its link.')
  },
}

declare global {
  interface Window {
    TavroMeetingLinks: typeof TavroMeetingLinks
    TavroMeetingRoom: typeof TavroMeetingRoom
    TavroPrivateLive: typeof TavroPrivateLive
    TavroMeetingInvite: typeof TavroMeetingInvite
  }
}
expose('TavroMeetingLinks', TavroMeetingLinks)
expose('TavroMeetingRoom', TavroMeetingRoom)
expose('TavroPrivateLive', TavroPrivateLive)
expose('TavroMeetingInvite', TavroMeetingInvite)

const ENDS = ['close-people', 'cancel-wait']

export default {
  links: { '#meeting=': takeLink },
  adds: { 'live-ways': joinEntry, 'session-people': peopleButton },
  everywhere() {
    followSession()
    redrawOffer()
  },
  taps: {
    'data-tavm'(what, button) {
      if (what === 'people') return openPeople()
      // The dialogs see to their own ends.
      if (!ENDS.includes(what)) return command(what, button)
    },
  },
  signedOut() {
    forgetPeople()
    endWaiting()
    forgetLink()
  },
} satisfies Feature
