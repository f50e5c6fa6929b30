import type { Feature } from '../../core/features/feature'
import { isMine } from '../../core/people/people'
import { expose } from '../../ui/expose'
import { toast } from '../../ui/toast'
import { hostPanel, isReady, shareInvitation, tokenOf } from '../invitation'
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
import { endWaiting } from './waiting'

// Meetings are private: guests come by a link, wait until the host admits them, and get their part there.

const TavroMeetingLinks = { openLink }

export const TavroMeetingRoom = {
  /** What the database says of the session that is open; null until it has answered. */
  get state() {
    return meeting.state
  },
  refresh: refreshPeople,
}

/** The invitation of a session, for its host. */
const TavroPrivateLive = { hostPanel, isReady }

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

export default {
  links: { '#meeting=': takeLink },
  adds: { 'live-ways': joinEntry, 'session-people': peopleButton },
  everywhere() {
    followSession()
    redrawOffer()
  },
  taps: {
    'data-mi': (what) => what === 'share' && TavroMeetingInvite.share(),
    'data-tavm': (what, button) => (what === 'people' ? openPeople() : command(what, button)),
  },
  signedOut() {
    forgetPeople()
    endWaiting()
    forgetLink()
  },
} satisfies Feature
